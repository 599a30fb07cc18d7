/*
 * Drives the order, rental and account pages in a browser against a test server, to check that a
 * payment stays tied to its own virtual account. Tests act through the dialogs, change stored
 * records directly to play the bank or a second user, and then poll the records until the page has
 * caught up. Orders of one customer have equal amounts, so neither name, phone nor amount can tell
 * their payments apart. The page and the records are shared by the tests, therefore each test
 * places orders for a new customer and dialogs are closed afterwards.
 */
import { afterEach, expect, test } from 'vitest'
import { OPERATOR, type Row } from '../../../server/engine'
import { placeOrder } from '../../../server/orders/order'
import { todayInKorea } from '@/core/text/format'
import { startPage } from '@/testing/start-page'

/** Only this company sends accounts from its orders. */
const { page, server, origin, open, dialog } = await startPage({ as: 'operator' })
const { records } = server.as(OPERATOR)
// Adds 79001 to 79029. The numbers 79777 and 79999, which tests below insert themselves, lie
// outside this range and cannot collide with it.
for (let number = 1; number < 30; number++)
  records.add('virtual_account_numbers', { acc: `${79_000 + number}` })

/**
 * Gives each call its own name and phone number, such as 고객1 with 01012340001, so that accounts of
 * earlier tests are not found. From the tenth call on, the phone number would have twelve digits.
 */
let customers = 0
/** Orders of one new customer, each for the same amount. */
function placeOrders(count: number, fields: Row = {}, line: Row = {}): number[] {
  const customer = { name: `고객${++customers}`, phone1: `0101234000${customers}`, ...fields }
  const bed = { name: '침대', quantity: 1, buyprice: 50_000, ...line }
  return Array.from(
    { length: count },
    () => placeOrder(server.as(OPERATOR), { orderdate: '2026-01-05', ...customer }, [bed]).order.num,
  )
}
/**
 * Without `exact`, '발송' would also find buttons with a longer label that contains it.
 */
const press = (title: string, name = '확인') =>
  dialog(title).getByRole('button', { name, exact: true }).click()
/**
 * Waits until the dialog is gone, so the next step cannot hit it. Where the same dialog is
 * expected to return, tests use `press` instead.
 */
const close = async (title: string, by?: string) => {
  await press(title, by)
  await dialog(title).waitFor({ state: 'detached' })
}
/**
 * Ready once the button shows a digit in its brackets; `send` does not wait for that itself.
 */
async function openOrder(orderId: number, screen = 'order-detail') {
  await open(screen, { orderId })
  await page.getByRole('button', { name: /^가상계좌 발송\(\d/ }).waitFor()
}
/**
 * Closes the last opened window first and repeats until none is left.
 */
const leave = async () => {
  while (await page.getByTitle('닫기').count()) await page.getByTitle('닫기').last().click()
}
afterEach(leave)

/**
 * An item has to be chosen, since the form starts without one and refuses to be sent like that.
 */
async function send() {
  await page.getByRole('button', { name: /^가상계좌 발송\(/ }).click()
  const window = dialog('가상계좌발송')
  await window.getByLabel(/^항목명/).selectOption('비급여')
  await press('가상계좌발송', '발송')
}
const payments = (order_id: number) =>
  records.list('order_payments', { order_id }, { sort: 'id' }).map((row) => [row.payment_status, row.memo])
/**
 * Searches by phone number, so the result covers all orders of the customer, oldest account first.
 * With two orders, `accounts(first)[1]` is the account of the second.
 */
const accounts = (orderId: number) => {
  const { phone1: MOBILENO } = records.get('orders', orderId)!
  return records.list('virtual_accounts', { MOBILENO }, { sort: 'REGSEQ' })
}
/**
 * The memo of an identified account. Until then it reads '신규생성' in place of the number and has no
 * '#' part.
 */
const memoOf = ({ VANO, REGSEQ }: Row) => `가상계좌: ${VANO} (농협) #${REGSEQ}`
/**
 * `REGDT` is what turns an accepted account from 미납 into 납부.
 */
const pay = ({ REGSEQ }: Row) =>
  records.change('virtual_accounts', REGSEQ, {
    RESULTCD: 'D000',
    REGDT: '20260106',
    PAYDAY: '20260106101112',
  })

test('equal payments of two orders have an account each, although the bank lists it late', async () => {
  const [first, second] = placeOrders(2)
  await openOrder(first)
  await send()
  await close('완료')
  await expect.poll(() => payments(first)).toEqual([['미납', memoOf(accounts(first)[0])]])
  await leave()

  await openOrder(second)
  server.next('POST /virtualaccount/create', { late: 300 })
  await send()
  await press('이미 발송한 가상계좌가 있습니다', '한 번 더 발송')
  // The bank lists only the earlier account so far.
  server.next('POST /virtualaccount/getlist', { reply: { data: accounts(first).slice(0, 1) }, times: 6 })
  await close('완료')
  await expect.poll(() => payments(second)).toMatchObject([['대기', '가상계좌: 신규생성 (농협)']])
  // Saving a memo that was opened earlier keeps the account.
  await close('가상계좌발송', '취소')
  // Opens the memo while it still has the placeholder. The account is identified behind the open
  // editor, and the outdated text typed below must not overwrite it.
  await page.getByRole('button', { name: '가상계좌: 신규생성' }).click()
  await expect
    .poll(() => payments(second), { timeout: 15_000 })
    .toEqual([['미납', memoOf(accounts(first)[1])]])
  await page.getByLabel('결제 메모').fill('가상계좌: 신규생성 (농협) 전화함')
  await page.keyboard.press('Enter')
  await expect.poll(() => payments(second)[0][1]).toBe(`${memoOf(accounts(first)[1])} 전화함`)
  await leave()

  // This is the account of the second order. The first order is opened before it, so it has the
  // chance to claim the money wrongly.
  pay(accounts(first)[1])
  await openOrder(first)
  await leave()
  await openOrder(second)
  await expect.poll(() => payments(second)[0][0]).toBe('납부')
  expect(payments(first)[0][0]).toBe('미납')
})

test('a payment is pending while its account is refused, and takes over the new number', async () => {
  const [order] = placeOrders(1)
  await openOrder(order)
  await send()
  await close('완료')
  await expect.poll(() => payments(order)[0]?.[0]).toBe('미납')
  await leave()
  const [account] = accounts(order)
  // The bank refuses the account afterwards: the payment goes back from 미납 to 대기 but keeps its
  // memo.
  records.change('virtual_accounts', account.REGSEQ, { RESULTCD: 'E211' })
  await openOrder(order)
  await expect.poll(() => payments(order)).toEqual([['대기', memoOf(account)]])
  await leave()

  // A second record with the same number. It has no phone number, so `accounts` does not return
  // it.
  records.add('virtual_accounts', { VANO: account.VANO, RESULTCD: 'D000' })
  const { CUSNM: cusnm, VANO: vano } = account
  await server.ask('POST /virtualaccount/resend_and_recreate', { cusnm, vano }, 'operator')
  // The bank confirms it.
  await server.ask('POST /virtualaccount/getlist', {}, 'operator')
  await openOrder(order)
  await expect.poll(() => payments(order)).toEqual([['미납', memoOf(accounts(order)[0])]])
  // Read anew, because the record now has a different number than `account` from before.
  expect(accounts(order)[0].VANO).not.toBe(vano)
})

test('a payment that could not be stored is stored before another account can be sent', async () => {
  const [order] = placeOrders(1)
  await openOrder(order)
  // Two refusals: one for the first attempt, one for '다시 저장'. The account exists by then, but no
  // payment does.
  server.next('POST /savePaymentHistory', { refused: 409, times: 2 })
  await send()
  await press('결제 이력 저장 실패', '다시 저장')
  await close('결제 이력 저장 실패', '나중에')
  expect([accounts(order).length, payments(order)]).toEqual([1, []])
  await close('가상계좌발송', '취소')
  // This click stores the outstanding payment and must not open the form, or a second account
  // could be sent for it.
  await page.getByRole('button', { name: /^가상계좌 발송\(/ }).click()
  await expect.poll(() => payments(order)).toEqual([['미납', memoOf(accounts(order)[0])]])
  expect(await dialog('가상계좌발송').count()).toBe(0)
})

test('of two accounts sent at the same moment, the later one is deleted with its payment', async () => {
  const [order] = placeOrders(1)
  await openOrder(order)
  // The delay leaves time to store the competing account and its payment before the page goes on.
  server.next('POST /virtualaccount/create', { late: 1500 })
  await send()
  await expect.poll(() => accounts(order).length).toBe(1)
  // Drops the key, so that the copy gets its own and counts as the later account.
  const { REGSEQ: _, ...same } = accounts(order)[0]
  const later = records.add('virtual_accounts', { ...same, VANO: '79999', TRNO: 'T9' })
  const memo = '가상계좌: 신규생성 (농협)'
  const payment = {
    orderId: order,
    paymentType: '가상계좌',
    paymentAmount: 50_000,
    paymentStatus: '대기',
    memo,
  }
  await server.ask('POST /savePaymentHistory', { ...payment, paymentDate: todayInKorea() }, 'operator')
  await dialog('가상계좌가 동시에 두 번 발송되었습니다').getByRole('row', { name: /79999/ }).waitFor()
  await expect.poll(() => payments(order).length).toBe(2)
  await press('가상계좌가 동시에 두 번 발송되었습니다', '나중 계좌 삭제')
  await expect.poll(() => payments(order)).toEqual([['미납', memoOf(accounts(order)[0])]])
  expect(accounts(order).map(({ REGSEQ }) => REGSEQ)).not.toContain(later.REGSEQ)
})

test('accounts for two orders stay with their orders, although the bank lists the first one late', async () => {
  const [first, second] = placeOrders(2)
  // Evaluated for every request: the list lacks the newest account, so it is empty after the first
  // sending and has one row after the second.
  await page.route('**/virtualaccount/getlist', (route) =>
    route.fulfill({ json: { success: true, code: 200, data: accounts(first).slice(0, -1) } }),
  )
  for (const order of [first, second]) {
    await openOrder(order)
    await send()
    await close('완료')
    await expect.poll(() => payments(order).length).toBe(1)
    // The last account is the one just sent; the bank accepts it although the list does not show
    // it yet.
    records.change('virtual_accounts', accounts(order).at(-1)!.REGSEQ, { RESULTCD: 'D000' })
    // The second order stays open, so its page can pick up the full list once the route is
    // removed.
    if (order === first) await leave()
  }
  await page.unroute('**/virtualaccount/getlist')
  // Accounts are sorted by key and were sent in this order, so the first belongs to the first
  // order.
  await expect
    .poll(() => [first, second].map((order) => payments(order)[0][1]), { timeout: 15_000 })
    .toEqual(accounts(first).map(memoOf))
})

test('the account of another customer with the same name is used only after a question', async () => {
  const [order] = placeOrders(1, { name: '한결' })
  records.add('virtual_accounts', { CUSNM: '한결', MOBILENO: '01099990000', VANO: '79777', RESULTCD: 'D000' })
  await openOrder(order)
  await page.getByRole('button', { name: /^가상계좌 발송\(/ }).click()
  const window = dialog('가상계좌발송')
  await press('가상계좌발송', '내역불러오기')
  await dialog('가상계좌 고객 불러오기')
    .getByRole('row', { name: /010-9999-0000/ })
    .click()
  await close('주문 고객과 다른 사람입니다', '취소')
  // The order's own number contains 1234, the other person's does not: cancelling left the form as
  // it was.
  expect(await window.getByLabel(/^연락처/).inputValue()).toContain('1234')
  expect(await window.getByLabel('가상계좌번호').inputValue()).toBe('신규생성')
})

test('of two rentals with the same rent, only the one whose account was paid is marked as paid', async () => {
  const rented = { selected_target: '대여', rentprice: 50_000, buyprice: 0 }
  const period = { rental_start: '2026-01-01', rental_end: '2026-12-31' }
  const [first, second] = placeOrders(2, period, rented)
  const entries = (order_id: number) => records.list('rental_history', { order_id })
  const shown = dialog('대여 상세').locator('.PaymentList li')
  for (const order of [first, second]) {
    await openOrder(order, 'rental-detail')
    await send()
    // The first rental's account has the same customer and amount and is still open, hence the
    // question.
    if (order === second) await press('이미 발송한 가상계좌가 있습니다', '한 번 더 발송')
    await close('완료')
    await expect.poll(() => entries(order)[0]?.memo).toMatch(/^가상계좌 발송: 79\d+ \(농협\) #\d+$/)
    await leave()
  }
  // Again the account of the second order, here a rental. The first is opened before it and must
  // still show 미납.
  pay(accounts(first)[1])
  await openOrder(first, 'rental-detail')
  await shown.getByText('미납').first().waitFor()
  await leave()
  await openOrder(second, 'rental-detail')
  await shown.getByText('납부').first().waitFor()
})

test.each([
  ['with its payment, so that the next account pays the same month', false],
  ['without its payment, if that is recorded as received meanwhile', true],
])('an account is deleted %s', async (_, isReceived) => {
  const rented = { selected_target: '대여', rentprice: 50_000, buyprice: 0 }
  const period = { rental_start: '2026-01-01', rental_end: '2026-12-31' }
  const [rental] = placeOrders(1, period, rented)
  const entries = () => records.list('rental_history', { order_id: rental })
  await openOrder(rental, 'rental-detail')
  await send()
  await close('완료')
  // The memo needs the account's key before the page is left, as the deletion has to find this
  // payment.
  await expect.poll(() => entries()[0]?.memo).toMatch(/#\d+$/)
  await leave()
  const [account] = accounts(rental)
  // The bank has registered it.
  records.change('virtual_accounts', account.REGSEQ, { RESULTCD: 'D000' })
  await page.goto(`${origin}/account`)
  await page.getByRole('row').filter({ hasText: account.CUSNM }).click()
  await dialog('계좌 상세정보').locator('.ModalFooter').getByRole('button', { name: '삭제' }).click()
  await dialog('삭제하시겠습니까?').getByText(`주문번호 ${rental} · ${todayInKorea()} · 50,000원`).waitFor()
  // Changed while the question is already open and has named the payment. The deletion must notice
  // the new state instead of relying on what was shown.
  if (isReceived) records.change('rental_history', entries()[0].num, { payment_status: '납부' })
  await close('삭제하시겠습니까?', '삭제')
  await close('삭제완료')
  // The account is gone in both cases; the entry remains only if its money was received.
  expect([accounts(rental), entries()]).toMatchObject([[], isReceived ? [{ payment_status: '납부' }] : []])
})
