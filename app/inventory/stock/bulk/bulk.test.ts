// @vitest-environment happy-dom
import type { ListedItem } from '@bridge/server'
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dialogRequests, settleDialog } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { parseWon } from '../../catalogue/stock-item'
import { priceLines, priceUpdate, pricesOf, setForAll, targetLines, type PriceLine } from './lines'

import PriceEditModal from './PriceEditModal.vue'
import TargetEditModal from './TargetEditModal.vue'

// The editors are mounted into `document.body` and searched through `document`, so one left over
// from an earlier test would be found first by the selectors.
enableAutoUnmount(afterEach)
beforeEach(() => {
  // The list of requests is shared by all tests. It is emptied in place, because `asked` takes the
  // last entry and one test waits for a length of exactly 1.
  dialogRequests.splice(0)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/**
 * The first two items share a name but differ in all three prices, and only the second has a
 * target. Item 3 has no name and item 4 an empty one. Prices come as numbers or as text with
 * commas, and a size stands in `size` or in `options.size`, hence the cast.
 */
const items = [
  { num: 1, name3: '산소발생기', name2: '가정용', price: '12,000', price2: 120_000, price3: 500, size: 'S' },
  {
    num: 2,
    name3: '산소발생기',
    name2: '가정용',
    price: 15_000,
    price2: 130_000,
    price3: 600,
    target: '대여',
  },
  { num: 3, price: 1 },
  { num: 4, name3: '', price: 2, options: { size: ['L'] } },
] as unknown as ListedItem[]

test('items of one name share a line; items without a name have their own', () => {
  // The first item is passed twice but counted once, so its line still has 2 items. The line shows
  // the number, price and size of its first item: 12,000, not 15,000.
  expect(
    priceLines([...items, items[0]]).map(({ num, items, sale, size }) => [num, items.length, sale, size]),
  ).toEqual([
    [1, 2, 12_000, 'S'],
    [3, 1, 1, ''],
    [4, 1, 2, 'L'],
  ])
  // The first item has no target and counts as '구입', although the second item of the same line has
  // '대여'.
  expect(targetLines(items)[0].target).toBe('구입')
})

test.each([
  ['12,000원', 12_000],
  [null, 0],
  ['무료', 0],
  [99.9, 99],
])('the price %j is %i', (value, price) => expect(parseWon(value)).toBe(price))

/** The request for the second item of the name. Its own prices are 15,000, 130,000 and 600. */
test.each<[string, Partial<PriceLine>, object]>([
  ['an unchanged price stays', { supply: 700 }, { buyprice: 15_000, rentprice: 130_000, supplyprice: 700 }],
  ['an emptied price is 0', { sale: null }, { buyprice: 0, rentprice: 130_000, supplyprice: 600 }],
  [
    'a new kind sets the rent',
    { kind: '휴대용', rent: 200_000 },
    { buyprice: 15_000, rentprice: 200_000, supplyprice: 600, name2: '휴대용' },
  ],
])('%s', (_, typed, sent) => {
  // The line carries the prices of item 1: 12,000, 120,000 and 500. Only a field that differs
  // between the edited line and the line before editing may reach item 2. Sending the whole line
  // would overwrite its 15,000 with 12,000.
  const [line] = priceLines(items)
  expect(priceUpdate(items[1], { ...line, ...typed }, line)).toEqual({ b_product_id: 2, ...sent })
})

test('a value for all items also changes those that differ from the first', () => {
  const [line, alone] = priceLines(items)
  // 12,000 is already the price the line shows, so comparing values alone would find no change and
  // leave item 2 at 15,000. The result of `setForAll` must therefore carry more than the price.
  // For a line with a single item the plain field is enough.
  const fields = setForAll(line, { sale: 12_000 }, pricesOf)
  expect(priceUpdate(items[1], { ...line, ...fields }, line)).toMatchObject({
    buyprice: 12_000,
    supplyprice: 600,
  })
  expect(setForAll(alone, { sale: 1 }, pricesOf)).toEqual({ sale: 1 })
})

/** Mounts an editor. `asked` answers the open dialog and returns its texts. */
function open(editor: typeof PriceEditModal | typeof TargetEditModal) {
  const wrapper = mount(editor as typeof PriceEditModal, { props: { items }, attachTo: document.body })
  const all = <Kind extends Element>(selector: string) => [...document.querySelectorAll<Kind>(selector)]
  const type = async (selector: string, at: number, text: string) => {
    const field = all<HTMLInputElement>(selector)[at]
    field.value = text
    field.dispatchEvent(new Event('input', { bubbles: true }))
    await flushPromises()
  }
  const press = async (text: string) => {
    all<HTMLElement>('.DialogCard button')
      .find((button) => button.textContent?.trim() === text)!
      .click()
    await flushPromises()
  }
  // Answers the newest dialog, by default with null, which declines a question and closes a
  // notice. The texts are read before settling, from `options` if the title is there, otherwise
  // from the request itself.
  const asked = async (answer: unknown = null) => {
    const request = dialogRequests.at(-1) as any
    const { title, text } = request.options?.title ? request.options : request
    settleDialog(request.id, answer as never)
    await flushPromises()
    return [title, text]
  }
  return { wrapper, all, type, press, asked }
}

/** Selects "대여" above the table. */
function chooseTarget(all: ReturnType<typeof open>['all']) {
  const target = all<HTMLSelectElement>('.fields select')[0]
  target.value = '1'
  target.dispatchEvent(new Event('change'))
}

test('a price is stored for all items of a name; a refused one stays and can be saved again', async () => {
  let isTaken = false
  const sent = fakeServer({
    // A colleague has just raised a price.
    'POST /getProducts': () => ({ contentsList: [items[0], { ...items[1], price: 16_000 }] }),
    'POST /productPriceUpdate': ({ b_product_id }) => {
      // Item 1 is stored while item 2 is refused, so the first save succeeds only in part.
      if (b_product_id === 2 && !isTaken) throw refusal(400, '수정할 수 없는 품목입니다.')
    },
  })
  const { wrapper, all, type, press, asked } = open(PriceEditModal)
  await type('[data-typed=supply] input', 0, '900')
  await press('저장')
  expect(await asked('ok')).toEqual(['가격 수정 확인', '1개 품목(총 2개 재고)의 가격을 수정하시겠습니까?'])
  expect(await asked()).toEqual(['오류 발생', '수정할 수 없는 품목입니다.'])
  // `updated` is emitted because item 1 was stored. There is no `close`, so the editor stays open
  // with the refused row marked.
  expect([all('tr.refused').length, Object.keys(wrapper.emitted())]).toEqual([1, ['updated']])

  isTaken = true
  await press('저장')
  await asked('ok')
  expect(await asked()).toEqual(['저장 완료', '1개 품목(총 2개 재고)의 가격이 업데이트되었습니다.'])
  expect(wrapper.emitted('close')).toHaveLength(1)
  const stored = sent.filter(([on]) => on === 'POST /productPriceUpdate').map(([, update]) => update)
  // The first save has sent updates too, so only the last two are compared. Item 2 keeps the
  // colleague's 16,000 rather than the listed 15,000, since only the supply price was typed.
  expect(stored.slice(-2)).toEqual([
    { b_product_id: 1, buyprice: 12_000, rentprice: 120_000, supplyprice: 900 },
    { b_product_id: 2, buyprice: 16_000, rentprice: 130_000, supplyprice: 900 },
  ])
})

test('a price that a colleague has changed for any item of the name needs a confirmation', async () => {
  const sent = fakeServer({
    'POST /getProducts': () => ({ contentsList: [items[0], { ...items[1], price3: 650 }] }),
    'POST /productPriceUpdate': () => undefined,
  })
  const { all, type, press, asked } = open(PriceEditModal)
  await type('[data-typed=supply] input', 0, '900')
  const updates = () => sent.filter(([on]) => on === 'POST /productPriceUpdate').length
  // Declining sends nothing and keeps the row changed, so the second round saves the same 900
  // without typing it again. Accepting sends both updates and leaves no changed row.
  for (const answer of [null, 'ok']) {
    await press('저장')
    await asked('ok')
    // The second question names the price stored meanwhile, 650 instead of the listed 600, and
    // then the typed 900. It appears because the colleague changed the same field that is being
    // edited.
    expect((dialogRequests.at(-1) as any).options.html).toMatch(/산소발생기 공급가.*650.*900/)
    await asked(answer)
    expect([updates(), all('.DialogCard tr.changed').length]).toEqual(answer ? [2, 0] : [0, 1])
  }
})

test.each([
  ['POST /productPriceUpdate', PriceEditModal],
  ['POST /productTargetUpdate', TargetEditModal],
] as const)('%s: after a lost response the items are compared and stored', async (on, editor) => {
  let isLost = true
  const sent = fakeServer({
    'POST /getProducts': () => ({ contentsList: items }),
    // Only the first update fails, without an answer from the server, so the editor can't know
    // whether it was stored.
    [on]: () => {
      if (!isLost) return
      isLost = false
      throw networkError()
    },
  })
  const { wrapper, all, type, press, asked } = open(editor)
  if (editor === PriceEditModal) await type('[data-typed=supply] input', 0, '900')
  else {
    all<HTMLElement>('tbody input[type=checkbox]')[0].click()
    chooseTarget(all)
    await press('선택 항목 적용')
  }
  await press('저장')
  await asked('ok')
  // Flushing promises once may not be enough for the repeated attempt, so the test waits until the
  // closing notice is open.
  await vi.waitFor(() => expect(dialogRequests).toHaveLength(1))
  expect((await asked())[0]).toBe('저장 완료')
  const reads = sent.filter(([path]) => path === 'POST /getProducts').length
  // The items are read twice, since the lost response calls for another comparison. The user sees
  // one success and no error.
  expect([reads, Object.keys(wrapper.emitted())]).toEqual([2, ['updated', 'close']])
})

test('selected names get a target together, in one request', async () => {
  const sent = fakeServer({
    'POST /getProducts': () => ({ contentsList: items }),
    'POST /productTargetUpdate': () => undefined,
  })
  const { all, press, asked } = open(TargetEditModal)
  await press('선택 항목 적용')
  expect(await asked()).toEqual(['알림', '대상을 적용할 품목을 선택해주세요.'])
  // The first attempt had no selection and the next has no target, so each missing part gets its
  // own notice before anything is applied.
  all<HTMLElement>('tbody input[type=checkbox]').forEach((box) => box.click())
  await press('선택 항목 적용')
  expect(await asked()).toEqual(['알림', '적용할 대상을 선택해주세요.'])
  chooseTarget(all)
  await press('선택 항목 적용')
  await press('저장')
  await asked('ok')
  // Leaving out the first request, exactly one remains. It holds the ids of all four items,
  // including both that share a line.
  expect(sent.slice(1)).toEqual([['POST /productTargetUpdate', { productIds: [1, 2, 3, 4], target: '대여' }]])
})
