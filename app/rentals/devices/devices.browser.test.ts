/*
 * Drives the real pages in a browser and compares what they show with the records of the server
 * behind them. Both tests share one page and one set of records, and their order matters: the
 * first moves H-2 to 김하늘, and the second expects that renter in its question.
 */
import { expect, test } from 'vitest'
import { registerUnit } from '../../../server/effects'
import { placeOrder } from '../../../server/orders/order'
import { startPage } from '@/testing/start-page'

const { page, server, button } = await startPage({
  records(server) {
    for (const [number, name] of [
      ['H-1', '김하늘'],
      ['H-2', '이바다'],
    ]) {
      // The unit has to be registered first, because the order line refers to the stock item found
      // by its number.
      registerUnit(server.as(), { number, name: '발생기', kind: '가정용' })
      const { num: id } = server.as().records.first('stock_items', { bcode: number })!
      const line = { id, quantity: 1, selected_target: '대여', options: { bcode: [number] } }
      const period = { rental_start: '2026-01-01', rental_end: '2026-12-31' }
      placeOrder(server.as(), { name, rental_type: 'o', ...period }, [line])
    }
  },
})

/**
 * Reads the record anew at each call, so a test sees the state after its last click.
 */
const device = (oxy_number: string) => server.as().records.first('oxygen_devices', { oxy_number })!

test('an order gets the device that another patient still has', async () => {
  await page.getByRole('cell', { name: '김하늘' }).click()
  await button('산소 교체').click()
  await page.getByPlaceholder('관리번호·기기명·대여자 검색').fill('H-2')
  await page.keyboard.press('Enter')
  await page.getByLabel('회수 사유').selectOption('계약만료')
  await button('회수 후 교체').click()
  await button('진행').click()
  await page.getByRole('dialog', { name: '교체 완료' }).getByRole('button').click()
  await page.getByRole('dialog', { name: '산소발생기 교체' }).waitFor({ state: 'detached' })
  // H-1 is back in stock, and H-2 has passed from 이바다 to 김하늘.
  expect([device('H-1').oxy_status, device('H-2').oxy_rental_name]).toEqual(['0', '김하늘'])
  await expect.poll(() => page.getByLabel('바코드').first().inputValue()).toBe('H-2')

  await button('산소 내역').click()
  const history = page.getByRole('dialog', { name: '산소발생기 이력 관리' })
  for (const event of ['H-2 · H-1 → H-2', 'H-1 · H-1 → H-2', 'H-1 · 주문 등록'])
    await history.getByText(event).waitFor()
  await page.keyboard.press('Escape')
  await history.waitFor({ state: 'detached' })
})

test('a device card: two days make a stay in hospital, and a rented device is not freed unasked', async () => {
  const opening = `openScreen('oxygen-history', { device: ${JSON.stringify(device('H-2'))} })`
  // The code runs inside the page, so the device travels as JSON in its text. With void, evaluate
  // neither waits for the result of openScreen nor returns it.
  await page.evaluate(`import('/core/index.ts').then(({ openScreen }) => void ${opening})`)
  const card = page.getByRole('dialog', { name: '산소발생기 이력 관리' })
  // Without the days of neighbouring months, index 8 is the 9th and index 5 the 6th.
  const days = card.locator('.CalendarDay:not(.other-month)')
  await days.nth(8).click()
  await days.nth(5).click()
  await page.getByRole('dialog', { name: '일정 추가' }).getByRole('button', { name: '일정 추가' }).click()
  // The later day was clicked first, yet the stay runs from the 6th to the 9th, which makes four
  // marked days.
  await expect.poll(() => card.locator('[title="입원"]').count()).toBe(4)
  const [stay] = server.as().records.list('oxygen_schedules')
  expect([stay.oxy_number, stay.start_date.slice(8), stay.end_date.slice(8)]).toEqual(['H-2', '06', '09'])

  await card.getByLabel('상태').selectOption({ label: '대여가능' })
  await card.getByRole('button', { name: '제품 정보 저장' }).click()
  const question = page.getByRole('dialog', { name: '대여 중인 기기입니다' })
  await question.getByText("'김하늘' 고객이 대여 중입니다").waitFor()
  await question.getByRole('button', { name: '취소' }).click()
  // Cancelling puts the choice back to rented, and the record below was never changed.
  await expect.poll(() => card.getByLabel('상태').inputValue()).toBe('1')
  expect(device('H-2').oxy_status).toBe('1')
})
