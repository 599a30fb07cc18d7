// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, nextTick, ref } from 'vue'
import type { OrderRecord } from '@bridge/server'
import { $globalState, dialogRequests, session, settleDialog } from '@/core'
import * as calendar from '@/core/text/today'
import { fakeServer, refusal } from '@/testing/fake-server'
import { itemOfStock, lineOfItem } from '@/core/order/line-sources'
import type { BulkOrderRow } from './bulk-row'
import { useBulkSubmission, type BulkSubmission } from './useBulkSubmission'
import { useBulkTable, type BulkTable } from './useBulkTable'

// The factory keeps the real exports but swaps `today` for a plain ref, which the midnight test
// can set. The table and this test import the same mocked module, so both see the change.
vi.mock('@/core/text/today', async (original) => {
  const actual = await original<typeof calendar>()
  return { ...actual, today: ref(actual.today.value) }
})

/** The table without its components, with a mock server. */
enableAutoUnmount(afterEach)

/**
 * `open()` assigns both anew, so after a simulated restart the tests work with the new instances.
 */
let table: BulkTable
let submission: BulkSubmission
/**
 * Callbacks of the submission in the order in which they ran.
 */
let events: string[]
/** Orders that the server has stored. */
let stored: StoredOrder[]
/**
 * Continues across the tests, so an order number is never reused.
 */
let lastNumber = 100
/** Responses to the next orders: a failure status, or a lost response after the order was stored. */
let answers: (number | 'silence' | 'page of a proxy' | undefined)[]
/** Runs while the server stores the next order. */
let meanwhile: (() => void) | undefined

type StoredOrder = OrderRecord & { num: number }

/**
 * Plays the server for POST /order and takes one entry of `answers` per request; once the list is
 * empty, orders succeed. A number refuses the order before it is stored, while "silence" and "page
 * of a proxy" store it first and then withhold a usable reply.
 */
function store(order: OrderRecord) {
  // Cleared after the call, so it runs for one order only.
  meanwhile?.()
  meanwhile = undefined
  const answer = answers.shift()
  if (typeof answer === 'number') throw refusal(answer)
  stored.push({ num: ++lastNumber, ...order })
  if (answer === 'silence') {
    // The desktop host reports a lost response like this.
    const lost = refusal(500)
    // The empty body is what makes `stateOf` see silence here: a 500 with a body counts as an
    // answer.
    lost.response!.data = null
    throw lost
  }
  // The request succeeds, but the reply has no order number.
  if (answer === 'page of a proxy') return '<!doctype html>'
  const warning = { productId: 1, productName: '검사지', before: 0, requested: 1, after: -1 }
  return { orderId: lastNumber, stockWarnings: [warning] }
}
/**
 * The id may come as text from the path, so it is compared as a number.
 */
const storedAs = (num: unknown) => stored.find((order) => order.num === Number(num))!

// The draft lives in localStorage, which outlasts a test. The id and the company key set here are
// the parts of the draft's key that `kept` reads.
beforeEach(() => {
  localStorage.clear()
  Object.assign($globalState, { id: 'staff', company_key: 11 })
  window.DesktopBridge = {
    protectSecrets: async (plain: string[]) => plain.map((text) => btoa(encodeURIComponent(text))),
    revealSecrets: async (kept: string[]) => kept.map((text) => decodeURIComponent(atob(text))),
  } as never
  ;[stored, answers, events] = [[], [], []]
  // GET /orders and PUT work on the same `stored` list as POST, so an order whose response was
  // lost can be found and corrected there.
  fakeServer({
    'POST /checkAndRegisterRecipient': () => ({ exists: true }),
    'POST /order': store,
    'GET /orders': () => ({ orders: stored }),
    'GET /orderDetail/:id': ({ id }) => ({ order: storedAs(id), products: storedAs(id).products }),
    'PUT /order/:id': ({ id, ...order }) => void Object.assign(storedAs(id), order),
  })
  // Each order that fails with an error is logged.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/**
 * The composables need a component for their watchers and the unmount hook. Calling this again
 * after an unmount acts as a restart, because localStorage and `stored` remain.
 */
async function open() {
  const page = mount(
    defineComponent(() => {
      table = useBulkTable()
      submission = useBulkSubmission(table.rows, table.draft, {
        changed: () => events.push('fetch-orders'),
        done: () => events.push('close-modal'),
      })
      return () => null
    }),
  )
  await table.open()
  return page
}

/**
 * A new line per call, so that rows don't share one object.
 */
const line = () => lineOfItem(itemOfStock({ num: 1_000_001 }))
/** Fills the table with these customers, each with a product. */
function fill(...names: string[]) {
  // Surplus rows go, since a row without customer or product would stop the run at validation.
  table.rows.splice(names.length)
  names.forEach((name, index) => {
    const row = table.rows[index] ?? table.addRow()
    Object.assign(row, { name, products: [line()] })
  })
}
const states = () => table.rows.map((row) => row._status)
const message = () => dialogRequests.at(-1) as any
/**
 * The title is either on the request itself or in its options.
 */
const title = () => message().title ?? message().options.title

/**
 * Waits until sending is over and the report had time to open. The returned promise also waits for
 * the answer to that report, so tests that expect a dialog call this with `void`. Awaiting it
 * works only where no report appears, as after a 401.
 */
async function submit() {
  const run = submission.submitAll()
  await vi.waitFor(() => expect(submission.isSubmitting.value).toBe(false))
  await flushPromises()
  return run
}
/**
 * Answers the newest dialog and lets the code that waited for it continue; undefined dismisses it.
 */
const press = (answer: unknown) => {
  settleDialog(message().id, answer)
  return flushPromises()
}

/** This user's draft. */
const kept = () => localStorage.getItem(`bulkOrder_11_${$globalState.id}`)

// The second of two simultaneous calls must not send anything. The third row is still sent after
// the 409, and the repeated run counts one order, not three.
test('a refused row shows the reason, and the next run sends only this row', async () => {
  await open()
  fill('가', '나', '다')
  answers = [undefined, 409]
  void submission.submitAll()
  void submit()
  await vi.waitFor(() => expect(title()).toBe('대량 주문 부분 완료'))
  expect([states(), table.rows[1]._errorMsg]).toEqual([['success', 'error', 'success'], '거절'])
  expect(events).toEqual(['fetch-orders'])
  await press(undefined)

  void submit()
  await vi.waitFor(() => expect(title()).toBe('대량 주문 완료'))
  expect(message().options.html).toContain('<b>1건</b>')
  await press('ok')
  // "나" is last because it was stored in the second run.
  expect(stored.map(({ name }) => name)).toEqual(['가', '다', '나'])
  expect(events).toEqual(['fetch-orders', 'fetch-orders', 'close-modal'])
  expect(Object.keys(localStorage)).toEqual([])
})

// The first run stops at the second row, so "page of a proxy" is left for the third. In the next
// run the second row is recognised as stored and only corrected, which is why that answer reaches
// the third row.
test('an order with a lost response is not stored twice, even after a restart, and later corrections are stored', async () => {
  const page = await open()
  fill('가', '나', '나')
  answers = [undefined, 'silence', 'page of a proxy']
  void submit()
  await vi.waitFor(() => expect(title()).toBe('대량 주문 부분 완료'))
  page.unmount()
  await flushPromises()
  // The customer's name must not be readable in the stored draft.
  expect(kept()).not.toContain('가')

  await open()
  // Success survives the restart, while the failed row returns as pending.
  expect(states()).toEqual(['success', 'pending', 'pending'])
  table.rows[1].address = '서울'
  // A lost response ends the run, because the next orders would fail, too.
  void submit()
  await vi.waitFor(() => expect(states()).toEqual(['success', 'success', 'error']))
  await vi.waitFor(() => expect(message().options.html).toContain('서버가 응답하지 않아'))
  void submit()
  await vi.waitFor(() => expect(title()).toBe('대량 주문 완료'))
  expect(stored.map(({ name, address }) => [name, address])).toEqual([
    ['가', ''],
    ['나', '서울'],
    ['나', ''],
  ])
})

// The complete first row isn't sent either and stays pending; only the faulty one is marked.
test('nothing is sent while a row is incomplete', async () => {
  await open()
  fill('가', '')
  void submit()
  await vi.waitFor(() => expect(title()).toBe('입력 오류'))
  expect(message().options.html).toContain('<b>2번 행:</b> 고객명')
  expect([stored, states()]).toEqual([[], ['pending', 'error']])
})

// A 401 marks its own row, leaves the third untouched and opens no dialog.
test('the end of the session ends the run, and a logout deletes the draft', async () => {
  await open()
  fill('가', '나', '다')
  answers = [undefined, 401]
  await submit()
  expect(states()).toEqual(['success', 'error', 'pending'])
  expect(stored).toHaveLength(1)

  localStorage.clear()
  table.rows[2].name = '라'
  // The save is still under way when the session number changes, and must then write nothing.
  const saved = table.draft.saveToStorage()
  session.number++
  await saved
  expect(localStorage.length).toBe(0)
})

// The run counts only the rows it started with, so it reports success. The new row still keeps the
// window open and the draft in place.
test('rows that were added during a run wait for the next one', async () => {
  await open()
  fill('가')
  meanwhile = () => table.addRow()
  void submit()
  await vi.waitFor(() => expect(title()).toBe('대량 주문 완료'))
  await press('ok')
  expect([states(), events]).toEqual([['success', 'pending'], ['fetch-orders']])
  expect(kept()).not.toBeNull()
})

// From the second row on, only that row is free, because the third is sent; "라" and "마" get new
// rows. Without an opener the search starts at the top, where "가" is in the way: "ok" appends "바",
// and "other" replaces "가" with "사".
test('picked clients fill the rows from the opener on; sent rows are skipped, and customers are replaced only with consent', async () => {
  await open()
  fill('가', '', '나')
  table.rows[2]._status = 'success'
  const clients = ['다', '라', '마'].map((name) => ({ name })) as any[]
  const names = () => table.rows.map((row: BulkOrderRow) => row.name)
  await table.handleClientMultiDetail(clients, table.rows[1])
  expect(names()).toEqual(['가', '다', '나', '라', '마'])

  void table.handleClientMultiDetail([{ name: '바' }] as any[], null)
  await nextTick()
  expect(title()).toBe('이미 입력된 고객이 있습니다')
  await press('ok')
  expect(names()).toEqual(['가', '다', '나', '라', '마', '바'])
  void table.handleClientMultiDetail([{ name: '사' }] as any[], null)
  await nextTick()
  await press('other')
  expect(names()[0]).toBe('사')
})

// Both rows are otherwise untouched, so only the comparison with the previous day tells them
// apart.
test('at midnight a blank row gets the new day, but keeps a day that the user has chosen', async () => {
  await open()
  table.rows[0].orderdate = '2026-01-05'
  Object.assign(calendar.today, { value: '2099-01-01' })
  await nextTick()
  expect(table.rows.slice(0, 2).map(({ orderdate }) => orderdate)).toEqual(['2026-01-05', '2099-01-01'])
})
