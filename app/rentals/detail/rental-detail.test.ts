/*
 * Runs the rental page's order editor, history and extension together against a fake server whose
 * state is a few variables. A test opens the page, may then change those variables as a colleague
 * would, and compares what was stored, requested and shown. The variables and mocks are set anew
 * before each test, so tests do not depend on each other. The rental ends on 2026-01-31, from
 * which the expected dates are counted: 10 days give 2026-02-10, 30 days 2026-03-02 and 45 days
 * 2026-03-17.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { RentalHistoryEntry } from '@bridge/server'
import { $dialog, globalMessageSystem } from '@/core'
import { createOrderEditor } from '@/orders/detail'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { storingRental } from './rental-change'
import { changeRental } from './stop-rental'
import { useExtension } from './useExtension'
import { useRentalHistory } from './useRentalHistory'

/** The rental on the server. */
let stored: Record<string, unknown>
/**
 * History rows on the server. The handlers read this variable at each request, so a test may also
 * assign a new array.
 */
let entries: RentalHistoryEntry[]
/** Response time of the history in milliseconds. */
let historyDelay: number
/**
 * What goes wrong with the next request of a kind: moving the end, storing the history entry or
 * stopping the rental. Each setting applies once.
 */
let trouble: { move?: 'lost' | 'refused'; note?: 'lost' | 'refused'; stop?: 'lost' | 'refused' }
/**
 * Requests received so far, each starting with its route.
 */
let asked: ReturnType<typeof fakeServer>

/** The user pays in the form, after `before`. Null: the form stays open until it is cancelled. */
const pay = (before: () => unknown = () => {}, type = '현금', amount = 50_000) =>
  vi.mocked($dialog.form).mockImplementation(async (_form, _props, { store }) => {
    // Runs while the form is open, after the page has read the rental, so it can play a
    // colleague's change at the worst moment.
    before()
    const paid = { type, amount } as never
    return (await store!(paid)) ? paid : null
  })

/** Executes a request and responds, unless `trouble` says otherwise. */
function answer(name: keyof typeof trouble, work: () => void) {
  // "refused" fails before the work and leaves the server unchanged, while "lost" fails after it,
  // so the change is stored though the page gets a network error. The setting is deleted first,
  // which lets a second attempt succeed.
  const how = trouble[name]
  delete trouble[name]
  if (how === 'refused') throw refusal(200, '거절')
  work()
  if (how === 'lost') throw networkError()
  return { message: '되었습니다.' }
}

beforeEach(() => {
  localStorage.clear()
  globalMessageSystem.setUserId('admin')
  // The fake encryption can be reversed, so kept data is readable after a reopening. The text is
  // URI-encoded first because btoa throws on characters such as Hangul.
  window.DesktopBridge = {
    isDesktop: true,
    protectSecrets: async (plain: string[]) => plain.map((text) => btoa(encodeURIComponent(text))),
    revealSecrets: async (kept: string[]) => kept.map((text) => decodeURIComponent(atob(text))),
  } as any
  stored = {
    num: 7,
    name: '김하늘',
    rental_start: '2026-01-01',
    rental_end: '2026-01-31',
    rental_status: 0,
    delivery_status: 1,
  }
  entries = []
  historyDelay = 0
  trouble = {}
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  // By default the user declines each question, so a failed payment entry is left for later. Tests
  // that need consent override this.
  vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  // The spy has to exist before `pay` can give it an implementation.
  vi.spyOn($dialog, 'form')
  pay()
  asked = fakeServer({
    'GET /orderDetail/:id': () => ({ order: { ...stored }, products: [] }),
    'GET /orderType/:id': () => ({}),
    'GET /getRentalHistory/:orderId': async () => {
      // Copied before the delay, so the response shows the history as it was when the request
      // arrived.
      const data = [...entries]
      if (historyDelay) await new Promise((resolve) => setTimeout(resolve, historyDelay))
      return { data }
    },
    'GET /thebill/returnTermination': () => ({
      data: { members: [{ memberName: '김하늘', memberId: 'C-1' }] },
    }),
    'POST /updateRental/:orderId': ({ orderId: _, ...fields }) =>
      answer('move', () => (stored = { ...stored, ...fields })),
    'POST /saveRentalHistory': ({ type, memo, date, paymentStatus, paymentType, paymentAmount }) =>
      answer('note', () => {
        // The request uses camel case, but history rows are read in snake case.
        const payment = {
          payment_status: paymentStatus,
          payment_type: paymentType,
          payment_amount: paymentAmount,
        }
        entries.push({ num: entries.length + 1, type, memo, date, ...payment })
      }),
    'POST /stopRental': () => answer('stop', () => (stored.rental_status = 2)),
  })
})
// Also removes the bridge, which is a plain assignment that restoring the mocks would leave
// behind.
afterEach(() => {
  vi.restoreAllMocks()
  delete window.DesktopBridge
})

/**
 * Opens the page as a component would. The scope owns the watchers, and `close` stops them, so
 * closing and opening again amounts to a restart in which only the server and localStorage
 * survive.
 */
async function open() {
  const scope = effectScope()
  const page = scope.run(() => {
    const order = createOrderEditor(7, {}, { storing: storingRental, isOrder: true })
    const history = useRentalHistory(order)
    return { order, history, extension: useExtension(order, history) }
  })!
  // Loading the order triggers the watcher that reads the history. Flushing lets that read finish
  // before the test goes on.
  await page.order.load()
  await flushPromises()
  return { ...page, close: () => scope.stop() }
}

const sent = (on: string) => asked.filter(([path]) => path === on).length
/**
 * Titles of the alerts shown so far, in order.
 */
const titles = () => vi.mocked($dialog.alert).mock.calls.map(([, title]) => title)

test('an invalid number of days is refused, and only one change runs at a time', async () => {
  const { order, extension } = await open()
  // Far above the limit of 3650 days, so the form must not even open.
  await extension.extend(999_999_999_999)
  expect([titles(), vi.mocked($dialog.form).mock.calls]).toEqual([['입력 오류'], []])
  // Started together, the second extension and the save are dropped while the first runs. If both
  // extensions ran, the end would be 2026-02-20 instead of 2026-02-10.
  await Promise.all([extension.extend(10), extension.extend(10), order.save()])
  expect([sent('POST /updateRental/:orderId'), stored.rental_end]).toEqual([1, '2026-02-10'])
})

// The expected pair is the stored end and the number of history entries. A lost response still
// counts as stored, and a refused payment leaves the new end without its entry.
test.each<[string, typeof trouble, [end: string, notes: number]]>([
  ['all goes well', {}, ['2026-03-02', 1]],
  ['both responses are lost', { move: 'lost', note: 'lost' }, ['2026-03-02', 1]],
  ['the new end is refused', { move: 'refused' }, ['2026-01-31', 0]],
  ['the payment is refused', { note: 'refused' }, ['2026-03-02', 0]],
])('a rental is extended with its payment: %s', async (_, how, expected) => {
  const { extension, order } = await open()
  // Chosen on the page, but not stored by an extension.
  order.fields.delivery_status = '4'
  // By a colleague, since the page was read.
  stored.delivery_date = '2026-02-14'
  trouble = how
  const isStored = await extension.extend(null)
  expect([stored.rental_end, entries.length]).toEqual(expected)
  // Success is reported only if the entry was stored too. The unsaved status 4 must not reach the
  // server, nor may the colleague's date be overwritten.
  expect([isStored, stored.delivery_status, stored.delivery_date]).toEqual([
    expected[1] === 1,
    1,
    '2026-02-14',
  ])
})

test('after a refused payment entry, the next attempt stores only that entry, also after a restart', async () => {
  const first = await open()
  trouble = { note: 'refused' }
  // The end moves to 2026-03-17, the entry is refused and the offer to store it again is declined,
  // so the payment stays pending.
  await first.extension.extend(45)
  expect($dialog.confirm).toHaveBeenCalledWith(expect.objectContaining({ ok: '결제 이력 다시 저장' }))
  first.close()

  const { extension } = await open()
  // The pending payment is read without being awaited when the page opens, hence the wait.
  await vi.waitFor(() => expect(extension.missing).not.toBeNull())
  await extension.extend(45)
  // One date change over both attempts: the second call adds the entry and does not extend by
  // another 45 days.
  expect([sent('POST /updateRental/:orderId'), stored.rental_end, entries.length]).toEqual([
    1,
    '2026-03-17',
    1,
  ])
  // Once the entry is stored, nothing of the pending extension may stay behind in localStorage.
  expect(Object.keys(localStorage).filter((key) => key.startsWith('act_'))).toEqual([])
  expect(titles()).toEqual(['이번에는 연장하지 않았습니다'])
})

test('a rental that a colleague has extended meanwhile is not extended again', async () => {
  const { extension, order } = await open()
  // The stored end no longer matches the one the page has seen, so no request is sent and the page
  // takes over the colleague's end.
  pay(() => (stored.rental_end = '2026-03-02'), 'CMS')
  await extension.extend(null)
  expect([sent('POST /updateRental/:orderId'), order.fields.rental_end]).toEqual([0, '2026-03-02'])
  // The form is still open.
  expect(vi.mocked($dialog.form).mock.lastCall![1]).toMatchObject({ end: '2026-04-01' })
  // Now counted from 2026-03-02, 30 days lead to 2026-04-01. A CMS payment is recorded as pending.
  await extension.extend(null)
  expect([stored.rental_end, entries[0]?.payment_status]).toEqual(['2026-04-01', '대기'])
})

test.each([
  ['collected', { rental_status: 2, return_date: '2026-01-20' }],
  ['cancelled', { rental_status: 3, is_canceled: 1 }],
])('a rental that was %s is not extended, even if that happened a moment ago', async (_, end) => {
  const { extension } = await open()
  pay(() => Object.assign(stored, end))
  // The first attempt fails while the form is open and reloads the rental. The second therefore
  // stops at the check before the form, which is why the form opened only once.
  await extension.extend(null)
  await extension.extend(null)
  expect([stored.rental_end, entries, extension.missing]).toEqual(['2026-01-31', [], null])
  expect([titles(), vi.mocked($dialog.form).mock.calls.length]).toEqual([['결제 오류', '연장 불가'], 1])
})

// The three extensions start from 2026-01-31. The last is a bulk extension by a calendar month,
// expected to end on 2026-03-03 where 30 days end on 2026-03-02. It carries no payment, so the
// title speaks of a double extension, not a double payment.
test.each([
  ['1개월(30일)', '2026-03-02', '카드', '같은 기간의 결제가 두 번 저장되었습니다'],
  ['10일', '2026-02-10', '카드', '같은 기간의 결제가 두 번 저장되었습니다'],
  ['1개월', '2026-03-03', null, '같은 기간이 두 번 연장되었습니다'],
])('a user is told that a colleague extended by %s at the same moment', async (period, end, paid, title) => {
  const { extension } = await open()
  // Slows the history down, so the duplicate is found only if the report waits for the reloaded
  // entries.
  historyDelay = 20
  const [notes, memo] = [entries, `대여 종료일이 ${period} 연장되어 ${end}로 변경되었습니다.`]
  pay(() => notes.push({ num: 90, type: '연장', memo, payment_type: paid, payment_amount: 50_000 }))
  await extension.extend(null)
  expect(titles()).toEqual(['결제 및 연장 완료', title])
  const { html } = vi.mocked($dialog.alert).mock.lastCall![3]!
  const text = paid ? '카드 50,000원' : '결제 없음'
  // The colleague's entry is listed with its own end, but the stored end is the one this user
  // saved last.
  expect(html).toMatch(new RegExp(`${text}.*\\(${end}까지\\).*저장된 대여 종료일: <b>2026-03-02`))
})

test('a bulk extension takes a payment, which moves no date and is stored once', async () => {
  const date = '2026-01-29 09:30:00'
  entries.push({
    num: 1,
    type: '연장',
    date,
    memo: '대여 종료일이 1개월 연장되어 2026-01-31로 변경되었습니다.',
  })
  // Both pages are opened before the payment, so the colleague's page still shows the period as
  // unpaid.
  const [{ history }, colleague] = [await open(), await open()]
  await history.pay(2)
  // The first period is the rental itself, so the extension is number 2. The payment takes the
  // extension's moment: 09:30 in Korea is 00:30 UTC.
  expect(history.periods[0]).toMatchObject({
    number: 2,
    status: '납부',
    payment: { type: '결제', date: '2026-01-29T00:30:00.000Z' },
  })
  // The history is read again before storing, which reveals the payment and refuses a second one.
  await colleague.history.pay(2)
  expect([entries.length, stored.rental_end, titles()]).toEqual([2, '2026-01-31', ['결제 오류']])

  // A wrong payment is deleted without its extension.
  await history.remove(2)
  expect(vi.mocked($dialog.confirm).mock.lastCall![0].text).toContain('결제 현금 50,000원')
  expect(vi.mocked($dialog.confirm).mock.lastCall![0].text).not.toContain('대여 종료일')
})

test('a virtual account is for the newest period, and a further one for a new period', async () => {
  const memo = '대여 종료일이 1개월 연장되어 2026-01-31로 변경되었습니다.'
  entries.push({ num: 1, type: '연장', date: '2026-01-29 09:30:00', memo })
  const { history } = await open()
  const account = { paymentAmount: 50_000, vano: '7901', bank: '농협', row: Promise.resolve(undefined) }
  // The first account pays the open period 2. By the second round that period has a payment, so
  // the entry opens period 3.
  for (const _ of [1, 2]) {
    await history.recordAccount(account)
    await history.load()
  }
  const types = history.periods.map(({ number, payment }) => [number, payment?.type])
  expect(types).toEqual([
    [3, '연장'],
    [2, '결제'],
    [1, undefined],
  ])
})

test('before an extension is deleted, the user reads which payment goes and which end stays', async () => {
  const { extension, history } = await open()
  pay(undefined, '카드', 70_000)
  await extension.extend(10)
  // The question is declined by the default mock, so only its text is checked and the entry stays.
  await history.remove(history.periods[0].number)
  const { text } = vi.mocked($dialog.confirm).mock.lastCall![0]
  expect(text).toContain('결제 카드 70,000원도 함께 삭제됩니다.')
  expect(text).toContain('대여 종료일은 2026-02-10로 남습니다.')
  const memo = '가상계좌 발송: 7901 (농협)'
  // A sent virtual account has the type of an extension but moved no end, so the question must not
  // mention one.
  entries = [{ num: 5, type: '연장', date: '2026-01-05', payment_type: '가상계좌', memo }]
  await history.reload()
  await history.remove(history.periods[0].number)
  expect(vi.mocked($dialog.confirm).mock.lastCall![0].text).not.toContain('대여 종료일')
})

test('an extension does not overwrite a date changed by a colleague, and the next save asks about it', async () => {
  const { extension, order } = await open()
  order.fields.delivery_date = '2026-02-20'
  stored.delivery_date = '2026-02-14'
  await extension.extend(null)
  expect([stored.delivery_date, stored.rental_end]).toEqual(['2026-02-14', '2026-03-02'])
  // The typed date stays on the page as an unsaved change, although the order was reloaded.
  expect([order.fields.delivery_date, order.isChanged]).toEqual(['2026-02-20', true])
  await order.save()
  const question = { title: '다른 곳에서 먼저 수정된 항목이 있습니다' }
  expect($dialog.confirm).toHaveBeenCalledWith(expect.objectContaining(question))
})

// With a lost response the rental is stopped on the server, and the user is expected to read
// success, not an error.
test.each([
  ['', 2, '대여 중지 성공'],
  ['lost', 2, '대여 중지 성공'],
  ['refused', 0, '대여 중지 불가'],
] as const)('a rental is stopped (%s)', async (how, status, title) => {
  const { order } = await open()
  vi.mocked($dialog.confirm).mockResolvedValue('ok')
  if (how) trouble.stop = how
  await changeRental(order, 'stop')
  expect([order.stored.rental_status, titles()]).toEqual([status, [title]])
  // The user is told whose bank transfers continue.
  const named = () => globalMessageSystem.messages.some(({ text }) => text?.includes('김하늘님'))
  // The message about transfers is sent without being awaited, so it may arrive after
  // `changeRental` returns. A refused stop leads to no such message.
  if (status) await vi.waitFor(() => expect(named()).toBe(true))
})

test('typed dates are stored, but not before the order was read', async () => {
  const { order } = await open()
  order.fields.oxygen_end = '2026-12-31'
  await order.save()
  expect(stored).toMatchObject({ oxygen_end: '2026-12-31', rental_end: '2026-01-31' })
  // An editor that never loaded holds no server values, and saving it would overwrite the rental
  // with blanks. The single request counted below is the save above.
  const unread = createOrderEditor(7, {}, { storing: storingRental, isOrder: true })
  expect(await unread.save()).toBe(false)
  expect(sent('POST /updateRental/:orderId')).toBe(1)
})
