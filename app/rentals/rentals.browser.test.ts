/*
 * Drives the rental page in a real browser against a test server that `rentOut` has filled. The
 * first test extends, pays, stops and collects, and the second replaces a device. They share the
 * page and the records and must run in this order: the second begins in the management dialog that
 * the first leaves open. Results are checked both on the page and in the stored records.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { registerUnit } from '../../server/effects'
import { dayText, monthsLater } from '../../server/engine'
import { placeOrder } from '../../server/orders/order'
import type { TestServer } from '../../server/testing/server'
import { startPage } from '@/testing/start-page'

const today = dayText()
const orders: Record<string, number> = {}
const { page, server, dialog } = await startPage({ at: '/rental', records: rentOut })

/**
 * The F devices stay in stock as replacements, and the H devices are rented out to one customer
 * each.
 */
function rentOut(server: TestServer) {
  for (const number of ['F-1', 'F-2', 'F-3'])
    registerUnit(server.as(), { number, name: '발생기', kind: '가정용' })
  // The rental began a month ago and ends today, which makes it due for the bulk extension.
  const period = { orderdate: today, rental_start: monthsLater(today, -1), rental_end: today }
  for (const [number, name] of [
    ['H-1', '김하늘'],
    ['H-2', '이바다'],
  ]) {
    registerUnit(server.as(), { number, name: '발생기', kind: '가정용' })
    // Registering a device also creates its stock item. The order line needs the number of that
    // item, which is found by the device number.
    const { num: id } = server.as().records.first('stock_items', { bcode: number })!
    const line = {
      id,
      quantity: 1,
      rentprice: 120_000,
      selected_target: '대여',
      options: { bcode: [number] },
    }
    orders[name] = placeOrder(server.as(), { name, rental_type: 'o', ...period }, [line]).order.num
  }
}

/**
 * Reads the record from the server and not from the page, so it shows what was really saved.
 */
const stored = (name: string) => server.as().records.get('orders', orders[name])!
/**
 * `within` narrows the search to a card, row or dialog, for names such as "일괄 연장" that may occur
 * more than once.
 */
const press = (name: string | RegExp, within: Pick<Page, 'getByRole'> = page) =>
  within.getByRole('button', { name, exact: true }).click()

test('rentals are extended together and singly, stopped, and taken back', async () => {
  const card = page.locator('.RentalCard', { hasText: '산소발생기 청구' })
  const row = (name: string) => card.getByRole('row', { name: new RegExp(name) })

  await press('일괄 연장', card)
  // The rows start out selected, so this click takes 이바다 out. Its end therefore stays at today
  // below, while 김하늘 moves by a month.
  await dialog('산소발생기 일괄 연장')
    .getByRole('row', { name: /이바다/ })
    .getByRole('checkbox')
    .click()
  await press('일괄 연장 실행')
  await press('확인', dialog('일괄 연장 완료'))
  const extended = monthsLater(today, 1)
  expect([stored('김하늘').rental_end, stored('이바다').rental_end]).toEqual([extended, today])
  await row('김하늘').getByText(extended).waitFor()

  await row('김하늘').click()
  const payment = dialog('대여 연장 결제')
  await press('결제 입력')
  await payment.getByLabel('결제 수단 선택').selectOption('현금')
  await payment.getByLabel('결제 금액').fill('30000')
  await press('결제하기')
  await page.locator('.PaymentList li', { hasText: '2회차' }).getByText('30,000원').waitFor()
  // Entering a payment for the extension already made must not move the end a second time.
  expect(stored('김하늘').rental_end).toBe(extended)

  await page.getByPlaceholder('일수').fill('10')
  await press('대여 종료일 연장')
  await payment.getByLabel('결제 수단 선택').selectOption('카드')
  // A negative amount is refused with a message. The dialog stays open, and the same extension
  // goes through with a corrected amount.
  await payment.getByLabel('결제 금액').fill('-40000')
  await press('결제하기')
  await payment.getByText('금액을 입력해주세요. (1원 이상)').waitFor()
  await payment.getByLabel('결제 금액').fill('40000')
  await press('결제하기')
  await press('확인', dialog('결제 및 연장 완료'))
  await page.getByText('40,000원').first().waitFor()
  // The stop is taken back right away, so that 김하늘 still has a rented device for the second test.
  await press('대여중지')
  await press('중지')
  await press('확인', dialog('대여 중지 성공'))
  await press('대여중지취소')
  await page.keyboard.press('Escape')
  await press('닫기', dialog('대여 상세'))
  // The list has followed.
  await row('김하늘').getByText('중지').waitFor()

  await press('중지·교체')
  const management = dialog('대여 관리')
  await management.getByRole('row', { name: /이바다/ }).click()
  await press('일괄 대여 중지 (1건)')
  await page.getByLabel('회수 사유').selectOption('고장')
  await press('일괄 중지 실행')
  await press('확인', dialog('일괄 대여 중지 완료'))
  // Only the selected rental is collected. An unset `return_date` may be undefined or null, and
  // `??` makes both null.
  expect([stored('이바다').return_date, stored('김하늘').return_date ?? null]).toEqual([today, null])
  expect(server.as().records.first('oxygen_devices', { oxy_number: 'H-2' })!.oxy_status).toBe('0')
})

test('a rented device gets another one from stock by the keyboard alone', async () => {
  await page.getByText('일괄 제품 교체').click()
  const device = dialog('대여 관리').getByRole('row', { name: /김하늘/ })
  await press('교체 제품 선택', device)
  await page.getByPlaceholder('관리번호·제품명 검색').fill('F-')
  // Three steps down and one up end on the second match, F-2. This shows that both directions
  // work.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp', 'Enter'])
    await page.keyboard.press(key)
  await press(/^F-2 - /, device)
  await page.keyboard.press('Escape')
  await press('일괄 제품 교체 (1건)')
  await press('일괄 교체 실행')
  await press('확인', dialog('일괄 제품 교체 완료'))
  const stateOf = (oxy_number: string) =>
    server.as().records.first('oxygen_devices', { oxy_number })!.oxy_status
  // The old device H-1 is free again like the untouched F-1, and only the chosen F-2 is marked as
  // rented.
  expect(['H-1', 'F-1', 'F-2'].map(stateOf)).toEqual(['0', '0', '1'])
})
