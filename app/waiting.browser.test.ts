/*
 * Drives the page in a real browser against the mock server and checks what becomes of work that
 * the user stops waiting for. The tests hold a path back with `silence`, start the work, make sure
 * with `isSent` that the request has left, and move the page's clock on until the waiting notice
 * shows. Where a late outcome matters, `respond` is called only after the user has left. Page,
 * server and records are shared by all tests, so changes to records outlast the test that made
 * them.
 */
import { beforeEach, expect, test } from 'vitest'
import { dayText } from '../server/engine'
import { placeOrder } from '../server/orders/order'
import { startPage } from '@/testing/start-page'

/** The server is silent, then executes or refuses what the user no longer waits for. */
const { page, server, origin, open, button, field, dialog, notice, row, signIn } = await startPage()
const { records } = server.as()
const period = { rental_start: '2026-01-01', rental_end: '2026-12-31' }
const rented = { name: '침대', quantity: 1, selected_target: '대여', rentprice: 50_000 }
const place = (name: string) =>
  placeOrder(server.as(), { orderdate: dayText(), name, phone1: '01012340001', ...period }, [rented]).order
    .num

records.change('clients', records.first('clients', { name: '박가람' })!.id, { manager: '한지우' })

const waiting = page.locator('.WaitingNotice')
/**
 * Only the page's timers jump ahead; the test and the mock server stay in real time.
 */
const pass = (seconds: number) => page.clock.fastForward(seconds * 1000)
const escape = () => page.keyboard.press('Escape')

/** Requests to `path` get no response until `respond` is called, with the text of a refusal or without. */
async function silence(path: string) {
  let respond!: (refusal?: string) => void
  let sent = 0
  // One promise serves every request to the path, so a single `respond` releases them all, and
  // later ones pass without a wait.
  const response = new Promise<string | undefined>((resolve) => (respond = resolve))
  await page.route(path, async (route) => {
    sent++
    const message = await response
    // A released request goes on to the mock server, which then really executes it. The catch
    // covers requests that the page has given up in the meantime.
    await (message ? route.fulfill({ status: 409, json: { message } }) : route.continue()).catch(() => {})
  })
  const isSent = (count = 1) => expect.poll(() => sent).toBe(count)
  return { respond, isSent }
}

beforeEach(async () => {
  // Handlers of the previous test may still be waiting for a response that never comes, so their
  // errors are ignored. The settings route lies on the context and survives this.
  await page.unrouteAll({ behavior: 'ignoreErrors' })
  await page.goto(origin)
  await page.waitForURL('**/order')
})
// Runs before the first `beforeEach`, so the page that each test loads already has the
// controllable clock.
await page.clock.install()

test('a payment stays typed until it is sent, and can then be left; its outcome is notified', async () => {
  const order = place('김하늘')
  await open('rental-detail', { orderId: order })
  await button('대여 종료일 연장').click()
  const payment = dialog('대여 연장 결제')
  await payment.getByLabel(/^결제 수단/).selectOption('현금')
  await payment.getByLabel(/^결제 금액/).fill('50000')
  // While this read of the order is held, the payment itself has not been sent, so Escape still
  // asks about the typed input.
  const reading = await silence(`**/orderDetail/${order}*`)
  await button('결제하기').click()
  await reading.isSent()
  await escape()
  await dialog('저장하지 않고 닫을까요?').getByRole('button', { name: '계속 작성' }).click()
  reading.respond()

  const { respond, isSent } = await silence(`**/updateRental/${order}`)
  await button('결제하기').click()
  await isSent()
  await escape()
  // Right after sending, Escape must not close the payment. It does so only once the waiting
  // notice is shown.
  await payment.waitFor()
  await pass(11)
  await waiting.getByText('대여 연장 결제 · 결제하기: 서버 응답을 기다리고 있습니다').waitFor()
  await escape()
  await payment.waitFor({ state: 'detached' })
  respond()
  await notice('결제 및 연장 완료').waitFor()
  // Exactly one entry proves that the payment button, though clicked twice, extended the rental
  // once.
  expect(records.list('rental_history', { order_id: order })).toHaveLength(1)
})

test('a save that is refused after its window was closed is notified', async () => {
  const client = records.first('clients', { name: '박가람' })!
  await open('client-form', { show: true, recipient: { id: client.id, name: client.name } })
  await field('보호자명').fill('박보호')
  const { respond, isSent } = await silence('**/updateRecipient')
  await button('수정').click()
  await isSent()
  await pass(11)
  await waiting.getByText('고객 정보 수정 · 수정').waitFor()
  await escape()
  await dialog('처리가 끝나기 전에 닫을까요?').getByRole('button', { name: '닫기' }).click()
  await dialog('고객 정보 수정').waitFor({ state: 'detached' })
  // With a text, `silence` answers 409 itself, so this save never reaches the mock server.
  respond('마감된 고객입니다.')
  await notice('마감된 고객입니다.').waitFor()
})

test('orders whose deletion the user has left are not deleted twice', async () => {
  const names = ['이바다', '박누리']
  const orders = names.map(place)
  await button('날짜조회').click()
  const remove = async () => {
    for (const name of names) await row(name).getByRole('checkbox').check()
    await button('주문서 삭제').click()
    await dialog('정말 삭제하시겠습니까?').getByRole('button', { name: '삭제' }).click()
  }
  const { respond, isSent } = await silence('**/api/order/*')
  await remove()
  // Each order is deleted by its own request, hence two.
  await isSent(2)
  await pass(11)
  await waiting.getByText('주문서 삭제').waitFor()
  await escape()
  await dialog('삭제 중...').waitFor({ state: 'detached' })
  await remove()
  await dialog('삭제 실패').getByText('같은 작업이 아직 처리 중입니다.').first().waitFor()
  // The count is still two, so the second attempt sent nothing.
  await isSent(2)
  await escape()
  respond()
  await notice('휴지통으로 이동').waitFor()
  // Deleted orders stay in the records and only carry a deletion time.
  expect(orders.every((num) => records.get('orders', num)!.deleted_at)).toBe(true)
})

test('Escape ends the wait for a list', async () => {
  // This request is never answered; the wait has to end by Escape alone.
  const { isSent } = await silence('**/orders?*&page=1*')
  await button('전월').click()
  await isSent()
  await pass(11)
  await waiting.getByText('전월').waitFor()
  await escape()
  await waiting.waitFor({ state: 'detached' })
})

test('a sign-out asks first, and the next user is told nothing of the earlier work', async () => {
  const client = records.first('clients', { name: '박가람' })!
  await open('client-form', { show: true, recipient: { id: client.id, name: client.name } })
  await field('보호자명').fill('박나무')
  const { respond, isSent } = await silence('**/updateRecipient')
  await button('수정').click()
  await isSent()
  await pass(11)
  await waiting.waitFor()
  await button('로그아웃').click()
  await dialog('진행 중인 작업이 있습니다.').getByRole('button', { name: '로그아웃' }).click()
  await page.getByPlaceholder('아이디 입력').waitFor()
  expect(await waiting.count()).toBe(0)
  await signIn()
  // Listening starts before `respond`, or a quick response could be missed.
  const late = page.waitForResponse('**/updateRecipient')
  respond()
  await late
  // `count()` does not wait, so a notice first gets two seconds of page time in which it could
  // appear.
  await pass(2)
  expect(await notice('고객').count()).toBe(0)
})
