// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, KeepAlive, nextTick, ref } from 'vue'
import { afterPaint, dialogRequests, settleDialog, startSession } from '@/core'
import { secretStorage } from '@/core/session/secret-storage'
import OrderPage from './OrderPage.vue'
import type { OrderListRow } from './order-row'

/** The page with a server whose responses the test can delay. */
enableAutoUnmount(afterEach)

/** Waits for all responses, including those requested after the rows are painted. */
async function settled() {
  // The first flush lets the row responses arrive and render, `afterPaint` releases the work that
  // waits for painted rows, and the second flush settles the requests which that work has started.
  await flushPromises()
  await afterPaint()
  await flushPromises()
}

/**
 * A held request. The default data of `answer` is computed when it is called, so a change to
 * `orders` made in between shows in the response.
 */
interface Asked {
  path: string
  query: Record<string, string>
  answer: (data?: object) => Promise<unknown>
}
/**
 * Held requests in the order they were made. Answered ones stay in the list, so indexes remain
 * stable and the length counts every request held so far in a test.
 */
let waiting: Asked[]
/**
 * Path prefix of the requests to hold, or null for none. It is checked when a request arrives, so
 * a later null does not release those already waiting. Case matters: 'orders' does not match
 * 'orderStatusCounts'.
 */
let held: string | null
let orders: OrderListRow[]

const kinds = {
  oxygen: 'hasOxygenGenerator',
  diabetes: 'hasDiabetesProduct',
  assistance: 'hasAssistanceProduct',
}
const isOf = (kind: string) => (order: any) => !kind || order[kinds[kind as keyof typeof kinds]]

/**
 * Plays the server. It reads `orders` at each call, so a test changes the stored data by assigning
 * or mutating that variable.
 */
function reply(path: string, query: Record<string, string>): object {
  if (path === 'orders') {
    const { orderType = '', contentsSize, page = 1 } = query
    const found = orders.filter(isOf(orderType))
    const size = Number(contentsSize)
    const totalPages = Math.ceil(found.length / size)
    // With 11 orders and a size of 10 there are two pages, and page 2 is `slice(10, 20)`, which
    // holds one row. A page past the end is empty, not an error.
    const rows = found.slice((Number(page) - 1) * size, Number(page) * size)
    return {
      orders: rows,
      currentPage: Number(page),
      totalPages,
      totalOrders: found.length,
      status_cnt: [orders.length],
    }
  }
  if (path.startsWith('oxygenClaimData')) {
    const record = { receipt_type: '동시접수', home_count: '3차', mobile_count: '5차', patient_type: '기초' }
    return { success: true, data: [record] }
  }
  // Serves the remaining paths: no returns, repairs or diabetes records, and a total for the
  // request that counts orders.
  return { success: true, data: [], status_cnt: [orders.length] }
}

const asked: { path: string; query: Record<string, string> }[] = []
/**
 * Matches by prefix, so 'oxygenClaimData/1' also finds the orders 10 to 19.
 */
const askedFor = (path: string) => asked.filter((one) => one.path.startsWith(path))

beforeEach(async () => {
  // Only `Date` is faked. Real timers keep running, because the waiting in `settled` depends on
  // them.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2025-02-28T23:00:00Z') })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  localStorage.clear()
  secretStorage.forget()
  sessionStorage.clear()
  // This array is shared with the application, so it is emptied in place. Some tests compare its
  // whole content.
  dialogRequests.splice(0)
  asked.length = 0
  waiting = []
  held = null
  // One oxygen order, one diabetes order and one of neither kind, so that the tabs give different
  // rows.
  orders = [
    { num: 1, order_name: '김하늘', hasOxygenGenerator: true, claim_display_status: '청구완료' },
    { num: 2, order_name: '이바다', hasDiabetesProduct: true },
    { num: 3, order_name: '박가람' },
  ]
  window.DesktopBridge = {
    isDesktop: true,
    updateBranchId: () => {},
    protectSecrets: async () => [],
    apiRequest: (_: string, address: string) => {
      const url = new URL(address)
      const path = url.pathname.replace('/api/', '')
      const query = Object.fromEntries(url.searchParams)
      asked.push({ path, query })
      const send = (data: object) => ({ success: true, status: 200, data })
      // Requests that are not held are answered at once with the data of this moment.
      if (!held || !path.startsWith(held)) return Promise.resolve(send(reply(path, query)))
      return new Promise((resolve) => {
        // Resolves the request and then returns the promise of `settled`, so a test that awaits
        // `answer` continues after the page has processed the response.
        const answer = (data = reply(path, query)) => (resolve(send(data)), settled())
        waiting.push({ path, query, answer })
      })
    },
  } as never
  localStorage.setItem('token', 't')
  // The kept page states in later tests carry the same company key, 7.
  await startSession('t', { id: 'kim', company_key: 7 })
})
afterEach(() => vi.useRealTimers())

async function open() {
  const page = mount(OrderPage, { attachTo: document.body })
  await settled()
  return page
}
type Page = Awaited<ReturnType<typeof open>>
/**
 * Compares only the start of the text, so a button may show a number after its label. `press`
 * needs the exact text.
 */
const tab = async (page: Page, label: string) => {
  await page
    .findAll('.OrderTableButtonArea button')
    .find((one) => one.text().startsWith(label))!
    .trigger('click')
  await settled()
}
const names = (page: Page) => page.findAll('tbody tr').map((row) => row.findAll('td')[2].text())
const press = async (page: Page, text: string) => {
  await page
    .findAll('button')
    .find((one) => one.text() === text)!
    .trigger('click')
  await settled()
}

// The clock stands at 23:00 UTC on 28 February, which is 08:00 on 1 March in Korea. A range based
// on the UTC day would cover February.
test('the range starts today in Korean time, also at eight in the morning', async () => {
  await open()
  expect(askedFor('orders')[0].query).toMatchObject({
    sdate: '20250301',
    edate: '20250331',
    contentsSize: '10',
  })
})

test('a late response never replaces a newer one', async () => {
  const page = await open()
  held = 'orders'
  await tab(page, '산소')
  await tab(page, '당뇨')
  // Oxygen was requested first but is answered last, so its rows would win if the page simply
  // showed the latest arrival.
  const [oxygen, diabetes] = waiting
  await diabetes.answer()
  await oxygen.answer()
  expect(names(page)).toEqual(['이바다'])
  expect(page.find('.DetailSearchTagsWrapper').text()).toContain('구분: 당뇨')
})

test('the columns do not change while rows load', async () => {
  held = 'orders'
  const page = await open()
  const heads = () => page.findAll('thead th').map((head) => head.text())
  // The first response is still held here, so these are the headings of a table without rows.
  const before = heads()
  await waiting[0].answer()
  expect([names(page).length, heads()]).toEqual([3, before])
  dispatchEvent(new Event('refresh-order-list'))
  await settled()
  expect(heads()).toEqual(before)
})

test('a reload clears the ticks', async () => {
  const page = await open()
  const boxes = () => page.findAll<HTMLInputElement>('.tick input').map(({ element }) => element.checked)
  await page.find('thead .tick input').setValue(true)
  // Four boxes: the one in the heading, which ticks all, and one for each of the three rows.
  expect(boxes()).toEqual([true, true, true, true])
  dispatchEvent(new Event('refresh-order-list'))
  await settled()
  expect(boxes()).toEqual([false, false, false, false])
  await page.findAll('tbody .tick input')[1].setValue(true)
  // The ticked order vanishes with this reload. The delete button must then ask for a selection
  // instead of using the old tick.
  orders = []
  dispatchEvent(new Event('refresh-order-list'))
  await settled()
  await press(page, '주문서 삭제')
  expect((dialogRequests.at(-1) as any).text).toBe('삭제할 주문서를 선택해주세요.')
})

test('a failed request is reported once, in place of the rows, and can be repeated', async () => {
  const page = await open()
  held = 'orders'
  await tab(page, '당뇨')
  expect(page.text()).toContain('데이터를 불러오는 중입니다...')
  // The request itself succeeds, but `orders` is not an array, so the failure arises while the
  // page reads the response.
  await waiting[0].answer({ orders: 'broken' })
  expect(page.text()).toContain('주문 데이터를 불러오는 중 오류가 발생했습니다.')
  expect([names(page), dialogRequests]).toEqual([[], []])
  held = null
  await press(page, '다시 시도')
  expect(names(page)).toEqual(['이바다'])
})

test('when the last order of a page is gone, the page before is shown', async () => {
  orders = Array.from({ length: 11 }, (_, index) => ({ num: index + 1, order_name: `고객${index + 1}` }))
  const page = await open()
  await page.findAll('.Pager .number')[1].trigger('click')
  await settled()
  expect(names(page)).toEqual(['고객11'])
  // Ten orders are left, so page 2 is now empty and the list has to move to page 1 by itself.
  orders.pop()
  dispatchEvent(new Event('refresh-order-list'))
  await settled()
  expect([names(page).length, page.find('.Pager .active').text()]).toEqual([10, '1'])
})

test('claims show their cycle and benefit type, and a claim screen updates the row in place', async () => {
  const page = await open()
  const row = (index: number) => page.findAll('tbody tr')[index].text()
  expect(row(0)).toMatch(/산소\s*\/\s*기초.*청구완료3차\/5차/)
  expect(row(1)).toContain('미청구')
  const before = asked.length
  // Order 99 is not listed and must be ignored.
  const detail = { orderIds: [2, 99] }
  dispatchEvent(new CustomEvent('claim-display-status-completed', { detail }))
  await settled()
  expect(row(1)).toContain('청구완료')
  // The list is not requested again. Only the claim records of the changed order are.
  expect(asked.slice(before).map(({ path }) => path)).toEqual(['diabetesClaimData/2'])
})

test('claims are requested once, a few at a time, and not while the page is hidden', async () => {
  orders = Array.from({ length: 40 }, (_, index) => ({ num: index + 1, hasOxygenGenerator: true }))
  secretStorage.setItem('orderPageState', JSON.stringify({ companyKey: 7, contentsSize: 20 }))
  held = 'oxygenClaimData'
  const shown = ref(true)
  // `KeepAlive` deactivates the page instead of unmounting it, so its cached claim data survives
  // while it is hidden.
  mount(defineComponent(() => () => h(KeepAlive, () => (shown.value ? h(OrderPage) : null))))
  await settled()
  expect(waiting).toHaveLength(6)
  await waiting[0].answer()
  // Six requests run in parallel, and each answer makes room for one more.
  expect(waiting).toHaveLength(7)
  shown.value = false
  await nextTick()
  for (const one of waiting.slice(1)) await one.answer()
  expect(waiting).toHaveLength(7)
  held = null
  shown.value = true
  await settled()
  // Order 1 was answered before the page was hidden, so its data is reused.
  expect(askedFor('oxygenClaimData/1').filter(({ path }) => path.endsWith('/1'))).toHaveLength(1)
  // Compares distinct paths, because requests interrupted by hiding may be made again.
  expect(new Set(askedFor('oxygenClaimData').map(({ path }) => path)).size).toBe(20)
})

test('at the next start, the rest of a month becomes the new month, but a chosen month stays', async () => {
  vi.setSystemTime('2027-01-03T23:30:00Z')
  const daysAfter = async (startDate: string, lastVisit: string) => {
    const kept = { companyKey: 7, startDate, endDate: '2026-12-31', lastVisit: Date.parse(lastVisit) }
    sessionStorage.clear()
    secretStorage.setItem('orderPageState', JSON.stringify(kept))
    asked.splice(0)
    ;(await open()).unmount()
    const [{ query }] = askedFor('orders')
    return [query.sdate, query.edate]
  }
  // December was the current month at the last visit, so the range moves on to January.
  expect(await daysAfter('2026-12-29', '2026-12-30T09:00:00Z')).toEqual(['20270101', '20270131'])
  // December was still set on a visit in January, so it counts as chosen and stays.
  expect(await daysAfter('2026-12-01', '2027-01-02T09:00:00Z')).toEqual(['20261201', '20261231'])
})

test('the delivery board counts and pages the whole range', async () => {
  orders = Array.from({ length: 250 }, (_, index) => ({
    num: index + 1,
    delivery_method: index < 15 ? 2 : 1,
  }))
  // Inserts order 100 a second time, at the start of the second page of 100. The board must still
  // count 250, not 251.
  orders.splice(100, 0, orders[99])
  const page = await open()
  await tab(page, '배송')
  expect(page.findAll('.DeliveryFilterBar button').map((one) => one.text())).toEqual([
    '전체 250',
    '내방 235',
    '택배 15',
  ])
  expect(page.findAll('.DeliveryCard')).toHaveLength(14)
  const before = asked.length
  await page.findAll('.DeliveryFilterBar button')[2].trigger('click')
  await page.find('[title="끝으로"]').trigger('click')
  // The 15 parcels fill one page of 14 and leave one card on the last page.
  expect(page.findAll('.DeliveryCard')).toHaveLength(1)
  expect(asked).toHaveLength(before)
})

test('a restart restores the list, a reload resets it', async () => {
  const first = await open()
  await press(first, '전체')
  await tab(first, '산소')
  first.unmount()
  const restarted = await open()
  expect(restarted.find('.OrderTableButtonArea .active').text()).toContain('산소')
  // Requests that only count a kind of order use the same path but send no page, so they are
  // skipped here.
  expect(askedFor('orders').findLast(({ query }) => query.page)?.query).toMatchObject({
    sdate: '19990101',
    orderType: 'oxygen',
  })
  // A reload does not unmount the page.
  const reloaded = await open()
  expect(reloaded.find('.OrderTableButtonArea .active').text()).toContain('전체')
})

test('removing the last condition shows all orders', async () => {
  const page = await open()
  await tab(page, '산소')
  await page.find('.DetailSearchTagsWrapper .FilterChip').trigger('click')
  await settled()
  expect(names(page)).toHaveLength(3)
  expect(page.find('.DetailSearchTagsWrapper').exists()).toBe(false)
  orders = []
  await tab(page, '당뇨')
  // Exactly one message: the empty diabetes tab is a search without result, while the return to
  // all orders before it reported nothing.
  expect(dialogRequests.map((one: any) => one.title)).toEqual(['검색 결과 없음'])
  settleDialog(dialogRequests[0].id, null)
})
