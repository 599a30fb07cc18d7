// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, reactive } from 'vue'
import { dialogRequests, HttpError, settleDialog } from '@/core'
import DataTable from './DataTable.vue'
import type { Column } from './table'
import { useList, type List, type ListOptions } from './useList'

// Tables are attached to document.body, so each one must be removed after its test. Otherwise
// focus and document-wide queries in the next test could hit a leftover table.
enableAutoUnmount(afterEach)
// `void` makes the hook return nothing. Vitest would call a returned function as a cleanup after
// the test, and a spy is a function.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))

interface Item {
  id: number
  name: string
  kind?: string
  price: number | null
  memo?: string | null
}
/**
 * These objects are shared by many tests and must never be modified by an edit. The first test
 * checks that stock[0] keeps its old name after typing.
 */
const stock: Item[] = [
  { id: 1, name: '가', kind: '가정용', price: 100, memo: null },
  { id: 2, name: '나', kind: '휴대용', price: 200, memo: null },
  { id: 3, name: '다', kind: '가정용', price: 300, memo: null },
]
/**
 * The keys are the choices of the `kind` column and the values feed its `also`: choosing 휴대용 also
 * sets `price` to 200000.
 */
const RENTS: Record<string, number> = { 가정용: 120_000, 휴대용: 200_000 }
const columns: Column<Item>[] = [
  { key: 'name', label: '품목명', edit: true, sort: true },
  { key: 'kind', label: '구분', edit: Object.keys(RENTS), also: ({ kind }) => ({ price: RENTS[kind!] }) },
  { key: 'price', label: '대여가', type: 'money', edit: ({ name }) => name !== '다' },
]

/**
 * `options` is spread last, so a test can replace the defaults. Passing `rows: undefined` takes
 * the local rows away, and the list then gets its rows from `read`.
 */
function table(options: ListOptions<Item, object> = {}) {
  let list!: List<Item>
  const host = defineComponent({
    setup() {
      list = useList<Item, object>({ key: 'id', rows: () => stock, ...options })
      return () => h(DataTable as any, { list, columns, markChanged: true })
    },
  })
  const wrapper = mount(host, { attachTo: document.body })
  // Rows are counted in drawn order, not by id, so the same index can mean another row after
  // sorting. A cell holds an input or, for choices, a button.
  const field = (column: string, row: number) =>
    wrapper.findAll(`[data-typed=${column}]`)[row].find<HTMLInputElement>('input, button')
  const names = () =>
    wrapper.findAll<HTMLInputElement>('[data-typed=name] input').map(({ element }) => element.value)
  return { list, wrapper, field, names }
}
/**
 * This error carries a response, so the outcome is known: the row was refused. An HttpError built
 * without a response stands for the opposite case, where nobody knows whether the row was stored.
 */
const refusal = (message: string, status = 400) =>
  new HttpError('refused', { url: '' }, { response: { status, data: { message } } as never })

test('edits do not move rows; restoring the old value leaves nothing unsaved', async () => {
  const { list, field, wrapper } = table()
  await field('name', 0).setValue('라')
  await field('price', 0).setValue('1,500')
  expect([list.changed, list.isChanged, wrapper.findAll('tr.changed').length]).toEqual([
    [{ ...stock[0], name: '라', price: 1500 }],
    true,
    1,
  ])
  // Three views of one row: `stored` gives the row before the edit, the source object is
  // untouched, and `all` holds the typed name.
  expect([list.stored(list.changed[0]), stock[0].name, list.all[0].name]).toEqual([stock[0], '가', '라'])
  await field('name', 0).setValue('가')
  await field('price', 0).setValue('100')
  // The stored memo is null. Setting it to an empty string does not count as a change, so clearing
  // an empty cell leaves nothing unsaved.
  list.edit(stock[0], { memo: '' })
  expect([list.changed, list.isChanged]).toEqual([[], false])
})

test('a choice updates dependent fields; cells can be read-only per row', async () => {
  const { list, field, wrapper } = table()
  await field('kind', 0).trigger('click')
  // The options are looked up in the whole document, not in the wrapper. Index 1 is 휴대용, the
  // second key of RENTS, so the price goes from 100 to 200000.
  document.querySelectorAll<HTMLElement>('.OptionItem')[1].click()
  expect(list.changed).toEqual([{ ...stock[0], kind: '휴대용', price: 200_000 }])
  // Row 2 is 다, for which the price column's `edit` returns false, so its cell has no input.
  expect(wrapper.findAll('[data-typed=price]')[2].find('input').exists()).toBe(false)
})

test('Enter, Down and Up stay in the column and skip read-only cells; Enter that ends a syllable does not move', async () => {
  const { field } = table()
  const at = () => (document.activeElement as HTMLInputElement).value
  field('name', 0).element.focus()
  // While a Korean syllable is being composed, Enter only confirms it. The focus has to stay on
  // row 0.
  await field('name', 0).trigger('keydown', { key: 'Enter', isComposing: true })
  expect(at()).toBe('가')
  // Enter moves from row 0 to row 1 and ArrowDown from row 1 to row 2, which is 다.
  await field('name', 0).trigger('keydown', { key: 'Enter' })
  await field('name', 1).trigger('keydown', { key: 'ArrowDown' })
  expect(at()).toBe('다')
  await field('name', 2).trigger('keydown', { key: 'Enter' })
  await field('name', 2).trigger('keydown', { key: 'ArrowUp' })
  expect(at()).toBe('나')
})

test('search and sorting apply when the focus leaves the table', async () => {
  const { list, field, names } = table({ sort: { key: 'name', dir: 'asc' } })
  field('name', 0).element.focus()
  // 하 sorts after 다, but the row stays first while its cell has the focus. Moving it at once would
  // pull it away from the person typing.
  await field('name', 0).setValue('하')
  expect(names()).toEqual(['하', '나', '다'])
  field('name', 0).element.blur()
  await flushPromises()
  expect(names()).toEqual(['나', '다', '하'])
  list.search = '하'
  await flushPromises()
  expect(names()).toEqual(['하'])
})

test('saving includes hidden rows, and keeps refused rows and edits made meanwhile', async () => {
  // `check` returns false for a valid row and the reason as text for an invalid one.
  const { list, wrapper } = table({ check: ({ price }) => price === null && '금액을 입력해주세요.' })
  for (const row of stock) list.edit(row, { price: row.price! + 1 })
  list.search = '가'
  await flushPromises()
  let answer!: () => void
  // This promise holds the saves of rows 1 and 3 open while row 2 is refused, so the test can act
  // in the middle of a save.
  const late = new Promise<void>((resolve) => (answer = resolve))
  const save = vi.fn(async (row: Item) => {
    if (row.id === 2) throw refusal('재고가 없습니다.')
    await late
  })
  const saving = list.saveEach(save)
  // During a save the list may not close, and a second saveEach ends with done false without
  // sending anything. The three calls counted below all belong to the first save.
  expect([list.isSaving, await list.mayClose(), (await list.saveEach(save)).done]).toEqual([
    true,
    false,
    false,
  ])
  // Row 1 was already sent as 가 with price 101. This later name is not part of that request and
  // must still be unsaved when the request succeeds.
  list.edit(stock[0], { name: '나중' })
  answer()
  expect(await saving).toMatchObject({ done: false, saved: [{ id: 1 }, { id: 3 }], refused: [{ id: 2 }] })
  expect(save).toHaveBeenCalledTimes(3)
  expect(list.changed.map(({ id, name, price }) => [id, name, price])).toEqual([
    [1, '나중', 101],
    [2, '나', 201],
  ])
  // The stored version moves on to what was sent, not to what is in the cell now, so only the
  // later name counts as a change.
  expect(list.stored(stock[0])).toMatchObject({ name: '가', price: 101 })
  // Shown regardless of the search text.
  expect(wrapper.find('.reason').text()).toBe('재고가 없습니다.')

  // Row 1 still has its unsaved name and passes the check, yet the call count stays at 3. One row
  // that fails the check holds back the whole save.
  list.edit(stock[1], { price: null })
  expect((await list.saveEach(save)).refused).toHaveLength(1)
  expect([save.mock.calls.length, list.reasonOf(stock[1])]).toEqual([3, '금액을 입력해주세요.'])
})

// The last number is how many of the 40 rows reach `save`. Without a response sending stops after
// 6, while a refusal, even with status 500, concerns one row and all 40 are tried. Either way all
// 40 edits stay unsaved.
test.each([
  ['after a lost response no other row is sent', new HttpError('silence', { url: '' }), 6],
  ['a refusal stops no other row', refusal('점검 중입니다.', 500), 40],
])('%s', async (_, fault, sent) => {
  const many = Array.from({ length: 40 }, (_, id) => ({ id, name: '', price: 0 }))
  const { list } = table({ rows: () => many })
  for (const row of many) list.edit(row, { price: 1 })
  const save = vi.fn(() => Promise.reject(fault))
  await list.saveEach(save)
  expect([save.mock.calls.length, list.changed.length]).toEqual([sent, 40])
})

test('new rows are saved in one request; refused ones stay, the others are read from the server', async () => {
  let server = [stock[0]]
  // `rows: undefined` overrides the helper's default, so the rows come from `read`.
  const { list, names } = table({
    rows: undefined,
    read: async () => server,
    blank: () => ({ id: 0, name: '', price: 0 }),
  })
  await flushPromises()
  list.add()
  // A blank row that nobody has filled in is listed in `changed`, but isChanged stays false
  // because no input would be lost.
  expect([list.changed.length, list.isChanged]).toEqual([1, false])
  list.remove(list.changed[0])
  // Both new rows have id 0, so the id cannot tell them apart. `keyOf` supplies the key by which
  // the callback below names the refused one.
  list.add([
    { id: 0, name: '새것', price: 1 },
    { id: 0, name: '틀린 것', price: 2 },
  ])
  // The callback gets all rows in one call and returns only the refusals. The first row is stored
  // as id 9 and comes back through `read`; the second stays as an unsaved row.
  const { done } = await list.saveAll(async (rows) => {
    server = [...server, { ...rows[0], id: 9 }]
    return [{ key: list.keyOf(rows[1]), reason: '이미 있습니다.' }]
  })
  await flushPromises()
  expect([done, names(), list.changed.map(({ name }) => name)]).toEqual([
    false,
    ['가', '새것', '틀린 것'],
    ['틀린 것'],
  ])
  list.discard()
  // After the discard, index 1 is the row stored as id 9. Removing it takes it out of the list
  // without leaving anything unsaved, although the server variable still holds it.
  list.remove(list.all[1])
  await flushPromises()
  expect([names(), list.isChanged]).toEqual([['가'], false])
})

test('a colleague changes the same rows: his changes stay, the same cell is asked about, a deleted row is refused', async () => {
  let server = stock
  const { list, wrapper } = table({ rows: undefined, read: async () => server })
  await flushPromises()
  list.edit(stock[0], { name: '라' })
  list.edit(stock[1], { price: 250 })
  list.edit(stock[2], { name: '마' })
  // The colleague changed another cell of row 1, the same cell of row 2, and deleted row 3. Each
  // case has its own outcome below.
  server = [
    { ...stock[0], price: 150 },
    { ...stock[1], price: 1270 },
  ]
  // Shown again, the colleague's price is still not the one that was typed over.
  await list.reload()
  const sent: Item[] = []
  const save = async (row: Item, request: object) => {
    expect(request).toEqual({ silent: true, edit: 'compared' })
    sent.push(row)
  }
  // `sent` is shared by both calls and keeps growing, so the empty list after the first answer
  // proves that cancelling sends nothing, not even row 1, which has no conflict.
  async function answered(answer: string | null) {
    const end = list.saveEach(save)
    await flushPromises()
    const [question] = dialogRequests
    // Tags become spaces and runs of spaces shrink to one, so the cells of the question can be
    // compared as plain words.
    const text =
      question.type === 'confirm' && question.options.html!.replace(/<[^>]+>/g, ' ').replace(/ +/g, ' ')
    settleDialog(question.id, answer)
    return [text, (await end).done, sent.map(({ name, price }) => [name, price])]
  }
  // The order is row name, column label, the colleague's value, then the value typed here.
  const question = expect.stringContaining(' 나 대여가 1,270 250 ')
  expect(await answered(null)).toEqual([question, false, []])
  // Row 1 is sent with the typed name and the colleague's price 150. Row 2 is sent with 250
  // because the question was confirmed. `done` is still false because of the deleted row 3.
  expect(await answered('ok')).toEqual([
    question,
    false,
    [
      ['라', 150],
      ['나', 250],
    ],
  ])
  // The deleted row keeps its edit. Its reason is not drawn in the table but can still be read
  // through `reasonOf`.
  expect([list.changed.map(({ name }) => name), wrapper.find('.reason').exists()]).toEqual([['마'], false])
  expect(list.reasonOf(stock[2])).toBe('다른 사용자가 이미 삭제한 내용입니다.')
})

test('after a lost response the unsaved rows are compared and sent once more, also those of other pages', async () => {
  let server = Array.from({ length: 25 }, (_, index): Item => ({ id: index + 1, name: '', price: 0 }))
  const { list } = table({
    rows: undefined,
    read: async ({ page, size, search }) => {
      const found = server.filter(({ name }) => name.includes(search))
      return { rows: found.slice((page - 1) * size, page * size), total: found.length }
    },
  })
  await flushPromises()
  // Pages 1 and 3 start with ids 1 and 21, so ids 1, 2, 21 and 22 get edits that have to survive
  // the change of page.
  for (const page of [1, 3]) {
    await list.reload(page)
    list.edit(list.rows[0], { price: 5 })
    list.edit(list.rows[1], { price: 6 })
  }
  // Colleagues delete one row and change another one.
  server = server
    .filter(({ id }) => id !== 10)
    .map((row) => (row.id === 21 ? { ...row, name: '새 이름' } : row))
  // With id 10 gone, id 21 moves up to the end of page 2 and is now visible. That is why it is
  // sent first below, while the others belong to pages not shown.
  await list.reload(2)
  let silent = 1
  const sent: number[] = []
  const outcome = await list.saveEach(async (row) => {
    sent.push(row.id)
    // Only row 2 reaches `silent--`. Its first attempt finds 1 and fails without storing anything;
    // the second finds 0 and is stored.
    if (row.id !== 2 || !silent--) server = server.map((one) => (one.id === row.id ? row : one))
    else throw new HttpError('silence', { url: '' })
  })
  // Row 2 appears twice: after the lost response a comparison shows that it was not stored, so it
  // is sent again.
  expect([outcome.done, list.isChanged, sent]).toEqual([true, false, [21, 1, 2, 22, 2]])
  const changed = server.filter(({ price }) => price).map(({ id, name, price }) => [id, name, price])
  expect(changed).toEqual([
    [1, '', 5],
    [2, '', 6],
    [21, '새 이름', 5],
    [22, '', 6],
  ])
})

// `lostAt` is the first read that fails. Read 1 fills the table and read 2 comes before sending,
// so 2 means that nothing is sent. Read 3 follows the lost response of row 2, so by then row 1 is
// saved.
test.each([
  ['before the rows are sent', 2, 0, []],
  ['after a lost response', 3, 2, [1]],
])('the connection is gone %s: unsaved rows stay with their reason', async (_, lostAt, sent, saved) => {
  let reads = 0
  const silence = new HttpError('silence', { url: '' })
  const read = async () => {
    if (++reads >= lostAt) throw silence
    return stock
  }
  const { list } = table({ rows: undefined, read })
  await flushPromises()
  for (const row of stock.slice(0, 2)) list.edit(row, { price: 5 })
  const save = vi.fn(async ({ id }: Item) => {
    if (id === 2) throw silence
  })
  const outcome = await list.saveEach(save)
  expect([save.mock.calls.length, outcome.saved.map(({ id }) => id)]).toEqual([sent, saved])
  expect(outcome.refused.at(-1)!.id).toBe(2)
  expect(list.reasonOf(stock[1])).toContain('서버에 연결')
})

// A new row has no id by which it could be found among the stored ones. Sending it again might
// create it twice, so it is refused after one attempt: one call for row 1, one for the new row.
test('a new row with unknown outcome is not sent twice', async () => {
  const { list } = table({ rows: undefined, read: async () => stock, blank: () => ({ ...stock[0], id: 0 }) })
  await flushPromises()
  list.edit(stock[0], { price: 5 })
  list.add([{ id: 0, name: '새것', price: 1 }])
  const save = vi.fn(async (row: Item) => {
    if (!row.id) throw new HttpError('silence', { url: '' })
  })
  const { saved, refused } = await list.saveEach(save)
  expect([save.mock.calls.length, saved.length, refused.length]).toEqual([2, 1, 1])
})

test('rows of a form are edited in the form', async () => {
  // The form owns these rows. Edits, additions and removals go straight into `form.lines`, and the
  // list itself reports nothing unsaved.
  const form = reactive({ lines: [{ id: 1, name: '가', price: 1 }] as Item[] })
  const { list, field, names } = table({ key: undefined, rows: () => form.lines, inForm: true })
  await field('name', 0).setValue('라')
  list.add([{ id: 0, name: '마', price: 2 }])
  await flushPromises()
  expect([form.lines.map(({ name }) => name), names(), list.isChanged]).toEqual([
    ['라', '마'],
    ['라', '마'],
    false,
  ])
  list.remove(list.rows[0])
  await flushPromises()
  expect([form.lines.map(({ name }) => name), names()]).toEqual([['마'], ['마']])
})
