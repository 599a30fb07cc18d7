/*
 * Checks the statistics through the routes of a running test server, with orders placed directly
 * by `placeOrder`. All tests share that server and its data. The first one expects exact totals
 * for today, so it has to run before the second, which places more orders for today. The last one
 * uses past years and asks for each separately.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { dayText, type Row } from '../engine'
import { startForTest, type TestServer } from '../testing/server'
import { placeOrder } from './order'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

test('revenue and payments agree on every chart, also after extensions and cancellations', async () => {
  const ask = async (on: string, fields: Row = {}) => (await server.ask(on, fields, 'admin')).body
  const today = dayText()
  const place = (price: number, fields: Row = {}, line: Row = {}) => {
    const order = { name: '가람', orderdate: today, centername: '새솔의원', ...fields }
    return placeOrder(server.as(), order, [{ name: '침대', quantity: 1, buyprice: price, ...line }]).order.num
  }
  const pay = (orderId: number, paymentAmount: number, paymentStatus = '납부') =>
    ask('POST /savePaymentHistory', { orderId, paymentAmount, paymentStatus, paymentDate: today })
  // Bills 100,000 and collects 60,000, because the status of the second payment doesn't count as
  // paid.
  const bed = place(100_000)
  await pay(bed, 60_000)
  await pay(bed, 40_000, '미납')
  const rented = place(0, { rental_id: 1 }, { selected_target: '대여', rentprice: 30_000 })
  // The order itself bills the first 30,000. Both extensions add 30,000 of revenue each, but only
  // the paid one is collected.
  for (const paymentStatus of ['납부', '대기']) {
    const extension = { type: '연장', paymentAmount: 30_000, paymentStatus, date: new Date().toISOString() }
    await ask('POST /saveRentalHistory', { orderId: rented, ...extension })
  }
  // An extension by virtual account, the account that was sent for it, the first month's rent, and an extension that was paid later.
  const account = { type: '연장', paymentType: '가상계좌', paymentAmount: 20_000, paymentStatus: '대기' }
  // The extension bills 20,000 and the sent account collects it, so it isn't billed twice. The
  // 7,000 are only collected, as the order already billed the first month. The 8,000 count as
  // both: 01:00 UTC is 10:00 in Korea, the moment of the extension without an amount. Entries
  // count on the day they were created, so the dates in 2027 don't move them.
  for (const entry of [
    { ...account, memo: '대여 종료일이 1개월(30일) 연장되어 2027-02-01로 변경되었습니다.' },
    { ...account, memo: '가상계좌 발송: 7901 (농협) #1', paymentStatus: '납부' },
    { type: '결제', paymentType: '현금', paymentAmount: 7_000, paymentStatus: '납부' },
    { type: '연장', date: '2027-01-01 10:00:00' },
    { type: '결제', paymentAmount: 8_000, paymentStatus: '납부', date: '2027-01-01T01:00:00.000Z' },
  ])
    await ask('POST /saveRentalHistory', { orderId: rented, ...entry })
  // Reads the number of the new return from the end of the table, so returns must be registered
  // one after another. Status 3 makes the goods count as back.
  const sendBack = async (original_order_id: number, product: Row) => {
    await ask('POST /registerReturnOrders', { original_order_id, return_products: [product] })
    const { return_id } = server.as().records.list('sale_returns').at(-1)!
    await ask('POST /changeReturnOrderStatus', { return_order_id: return_id, return_status: 3 })
  }
  // Three chairs bill 15,000 and two returned ones take off 10,000, which leaves 5,000 and a
  // quantity of 1.
  const chairs = place(5_000, {}, { name: '의자', b_product_id: 77, quantity: 3 })
  await sendBack(chairs, { b_product_id: 77, name: '의자', quantity: 2, buyprice: 5_000 })
  // A rented item also has a sale price.
  const lift = place(800_000, {}, { b_product_id: 79, selected_target: '대여', rentprice: 40_000 })
  // Takes off the rent of 40,000, not the sale price, so this order adds 0.
  await sendBack(lift, { b_product_id: 79, quantity: 1, buyprice: 0, rentprice: 40_000 })
  // After a return, its line is deleted from the order.
  const table = place(9_000, {}, { name: '탁자', b_product_id: 78 })
  await sendBack(table, { b_product_id: 78, name: '탁자', quantity: 1, buyprice: 9_000 })
  // The new lines no longer contain the table, so its 9,000 are gone from the order. The return
  // finds no line to match and must not subtract them again.
  await ask(`PUT /order/${table}`, { products: [{ name: '무료 배송', quantity: 1, buyprice: 0 }] })
  const cancelled = place(500_000)
  await pay(cancelled, 500_000)
  await ask('POST /cancelOrder', { orderId: cancelled })

  const { data } = await ask('GET /statistics/dashboard', { year: today.slice(0, 4) })
  // Revenue is 100,000 for the bed, 118,000 for the rental and 5,000 for the chairs. The cancelled
  // order is missing from the five.
  expect(data.kpi).toMatchObject({ todayRevenue: 223_000, todayOrders: 5 })
  expect(data.revenueTrend).toMatchObject([{ total_amount: 223_000, total_count: 5 }])
  // Collected are 60,000 for the bed and 65,000 for the rental: 30,000 + 20,000 + 7,000 + 8,000.
  expect(data.collectionStatus).toMatchObject([{ billed_amount: 223_000, collected_amount: 125_000 }])
  expect(data.topCompanies).toEqual([{ company_name: '새솔의원', total_amount: 223_000 }])
  expect(data.topProducts).toContainEqual({ product_name: '의자', total_quantity: 1 })
})

test('namesakes without a number are distinguished by phone', async () => {
  const order = (fields: Row) => placeOrder(server.as(), { name: '다온', orderdate: dayText(), ...fields })
  // The first two share a phone and form one customer with two orders. The two without a phone are
  // told apart by order number, so neither counts as a repeat.
  for (const phone1 of ['01011112222', '01011112222', '01033334444', '', '']) order({ phone1 })
  const { data } = (await server.ask('GET /statistics/dashboard', {}, 'admin')).body
  expect(data.repeatCustomers).toContainEqual({ customer_name: '다온', total_order_count: 2 })
  expect(data.repeatCustomers.filter((one: Row) => one.customer_name === '다온')).toHaveLength(1)
})

test('the weeks of a year are counted from one, whatever day it begins on', async () => {
  // 2018 begins on a Monday, so 8 January is in week 2. 2021 begins on a Friday: 3 January, a
  // Sunday, is still in week 1, and the Monday after it opens week 2.
  const days = ['2018-01-01', '2018-01-08', '2020-12-31', '2021-01-01', '2021-01-03', '2021-01-04']
  for (const orderdate of days)
    placeOrder(server.as(), { name: '가람', orderdate }, [{ name: '침대', quantity: 1 }])
  const weeks = async (year: number) => {
    const asked = { year, revenuePeriod: 'weekly' }
    const { data } = (await server.ask('GET /statistics/revenue-trend', asked, 'admin')).body
    return data.map(({ period_label: label, total_count: count }: Row) => [label, count])
  }
  expect(await weeks(2018)).toEqual([
    ['1주', 1],
    ['2주', 1],
  ])
  // 2020 begins on a Wednesday, so SQLite's week 52 for its last day is raised by one.
  expect(await weeks(2020)).toEqual([['53주', 1]])
  expect(await weeks(2021)).toEqual([
    ['1주', 2],
    ['2주', 1],
  ])
})
