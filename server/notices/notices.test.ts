/*
 * Runs the prescription check through a test server and compares the totals it reports with the
 * notices it stores. Orders go straight into the records with expiry dates relative to today, so
 * the expectations hold on whichever day the tests run. The first test covers days without a
 * check, the second the normal schedule, the opt-in and a missing phone number. Each test works
 * under its own account, so the orders and last check day of one don't count in the other.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { dayText, type Row } from '../engine'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

test('a check catches up on missed days, and messages contain the days actually left', async () => {
  const { records } = server.as(2)
  const order = (days: number) =>
    records.add('orders', {
      name: `${days}일`,
      phone1: '010',
      auto_send: 1,
      delivery_status: 1,
      oxygen_end: dayText(new Date(), days),
    })
  const check = async () =>
    (await server.ask('POST /notification/check-prescription', {}, 'staff2')).body.data
  // Creates the row with the last check day, which is then moved into the past.
  await check()
  const [{ id }] = records.list('prescription_checks')
  // Four days back means three days without a check, so the 7 day window covers 4 to 7 and the 14
  // day window 11 to 14. Orders with 3 and 10 days fall just outside, and -1 has expired.
  records.change('prescription_checks', id, { day: dayText(new Date(), -4) })
  for (const days of [-1, 3, 4, 6, 10, 11, 14]) order(days)
  expect([await check(), await check()]).toMatchObject([{ totalTargets: 4 }, { totalTargets: 0 }])
  const { data } = (await server.ask('GET /notification/prescription-logs', { days: 7 }, 'staff2')).body
  // The type names the window, while the text gives the days really left.
  expect(data.map((one: Row) => [one.noti_type, /(\d+)일 전입니다/.exec(one.message)![1]]).sort()).toEqual([
    ['14일 전', '11'],
    ['14일 전', '14'],
    ['7일 전', '4'],
    ['7일 전', '6'],
  ])
})

test('patients get one message each 30, 14, 7 and 1 days before their prescription ends', async () => {
  const { records } = server.as()
  const order = (name: string, days: number, phone1 = '010') =>
    records.add('orders', { name, phone1, rental_type: 'o', oxygen_end: dayText(new Date(), days) })
  const told = order('알림', 14)
  order('꺼짐', 14)
  order('아직', 15)
  const silent = order('번호 없음', 1, '')
  const setting = { auto_send: true, auto_send_message: '{name} {days}일 {company}' }
  const leaving = order('회수 중', 14)
  records.change('orders', leaving.num, { delivery_status: 3 })
  for (const { num } of [told, silent, leaving]) {
    await server.ask('POST /notification/toggle-auto-send', { orderId: num, ...setting }, 'staff')
  }
  const check = async () => (await server.ask('POST /notification/check-prescription', {}, 'staff')).body.data
  expect(await check()).toEqual({ totalTargets: 2, successCount: 1, failCount: 1 })
  expect(await check()).toEqual({ totalTargets: 0, successCount: 0, failCount: 0 })

  const { data } = (await server.ask('GET /notification/prescription-logs', { days: 7 }, 'staff')).body
  // The log is newest first: the 1 day window runs before the 14 day one, so the failed notice is
  // the older.
  expect(data).toMatchObject([
    { patient_name: '알림', status: 'success', message: '알림 14일 한빛메디케어' },
    { patient_name: '번호 없음', status: 'failed' },
  ])
})
