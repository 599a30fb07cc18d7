/*
 * Checks the path from a client record to the parts of an earlier order that can be copied. Most
 * tests call the pure functions with small records and trace one rule each. The reload test runs
 * the composable against a fake server, since its rule depends on the order of replies.
 */
import { describe, expect, test, vi } from 'vitest'
import { fakeServer, refusal } from '@/testing/fake-server'
import { clientKey, toPickedClient, withoutRepeatedPhone } from './client-record'
import { earlierOrdersOf, howLongAgo, loadableItems, optionsOf, orderContent } from './earlier-orders'
import { useEarlierOrders } from './useEarlierOrders'

const record = { id: 7, name: '박가람', number: '651120-1000003', type: '비급여', customer_type: '당뇨' }
const client = toPickedClient(record)

test('a client has one class, or two', () => {
  // The first change keeps customer_type from the base record, yet its label has only the benefit
  // class. The second joins customer_type and sub_type.
  const labels = [
    { type: '급여', target: '감경' },
    { customer_type: '산소', sub_type: '기초' },
  ].map((change) => toPickedClient({ ...record, ...change }).target)
  expect(labels).toEqual(['감경', '산소-기초'])
})

test('people of one name have different keys; a repeated phone number is removed', () => {
  // Name and number are equal in all three, so only the id separates them: 1, 2 and 2 give two
  // keys.
  expect(new Set([1, 2, 2].map((id) => clientKey({ ...client, id }))).size).toBe(2)
  expect(withoutRepeatedPhone({ ...client, phone1: '010', phone2: '010' }).phone2).toBe('')
})

describe('earlier diabetes orders', () => {
  // The number lacks the hyphen of the client's own, so a match also proves that punctuation is
  // ignored. The trailing comma in b_name3 must not count as a third product.
  const order = (num: number, change = {}) => ({
    num,
    name: '박가람',
    number: '6511201000003',
    orderdate: '2026-01-05 10:00:00',
    hasDiabetesProduct: true,
    is_canceled: false,
    b_name3: '검사지, 채혈침, ',
    ...change,
  })

  test('belong to this client, the newest first', () => {
    // Each of these breaks exactly one condition: number, name, not canceled, diabetes product. In
    // the second, order_name takes precedence over the matching name.
    const others = [
      order(1, { number: '651120-1000004' }),
      order(2, { order_name: '박가람A' }),
      order(3, { is_canceled: true }),
      order(4, { hasDiabetesProduct: false }),
    ]
    const found = earlierOrdersOf(client, [
      ...others,
      order(5),
      order(7),
      order(6, { orderdate: '2026-01-31T15:00:00.000Z' }),
    ])
    // Order 6 was placed at 15:00 UTC on the 31st, which is already the 1st in Korea, so it leads.
    // Orders 7 and 5 share a day and fall back to the higher number.
    expect(found.map(({ num }) => num)).toEqual([6, 7, 5])
    expect(found[0].orderdate).toBe('2026-02-01')
    expect(found[1]).toMatchObject({ orderdate: '2026-01-05', summary: '검사지 외 1건' })
    expect(
      earlierOrdersOf(
        client,
        Array.from({ length: 25 }, (_, num) => order(num)),
      ),
    ).toHaveLength(20)
  })

  test('offer what can be ordered again', () => {
    const line = { id: 1, b_product_id: 1_000_001, name3: '검사지', quantity: 2, buyprice: 100, rentprice: 9 }
    // Only the first two can be copied: one at the purchase price 100, one at the rental price 9.
    // The negative quantity is dropped altogether; the last two remain visible but not loadable.
    const lines = [
      line,
      { ...line, selected_target: '대여' },
      { ...line, quantity: -1 },
      { ...line, isHubProduct: true },
      { ...line, product_set_id: 3 },
    ]
    // Zero payment days count as an entered value, the empty insulin type does not, hence one
    // value for the prescription.
    const content = orderContent(lines, [{ num: 1, payment_days: 0, insulin_type: '' }])
    expect(loadableItems(content).map(({ price, quantity }) => [price, quantity])).toEqual([
      [100, 2],
      [9, 2],
    ])
    expect(optionsOf(content).map(({ description }) => description)).toEqual([
      '지난 수량 · 그 주문서의 단가',
      '1개 값',
      '입력된 값 없음',
    ])
    // Without loadable lines and without a claim all three options are disabled.
    expect(optionsOf(orderContent(lines.slice(2), [])).some(({ enabled }) => enabled)).toBe(false)
  })

  test('use sensors if one of their claims is for sensors', () => {
    // The first claim supplies the values, and the sensor mark of the second is added to it.
    const claims = [{ num: 2 }, { num: 1, continuous_glucose: true }]
    expect(orderContent([], claims).claim?.raw).toEqual({ num: 2, continuous_glucose: true })
  })

  test('show an error if the claim could not be read, and can be loaded again', async () => {
    let isDown = true
    fakeServer({
      'GET /orders': () => ({ orders: [order(5)], total: 1 }),
      'GET /orderDetail/:id': () => ({ order: { num: 5 }, products: [] }),
      'GET /diabetesClaimData/:orderId': () => {
        if (isDown) throw refusal(500)
        return { data: [{ num: 1 }] }
      },
    })
    const history = useEarlierOrders()
    expect(await history.open(client)).toBe(true)
    await vi.waitFor(() => expect(history.preview.value?.error).not.toBe(''))
    isDown = false
    // Selecting the same order again is the way to retry, because a preview with an error is not
    // reused.
    history.select(5)
    await vi.waitFor(() => expect(history.preview.value?.content?.claim).toBeTruthy())
  })

  // The boundaries count: a future day is shown as today, 30 days become a month, 364 days are
  // still 12 months and 365 are a year.
  test.each([
    ['2026-03-02', '오늘'],
    ['2026-03-01', '오늘'],
    ['2026-01-31', '29일 전'],
    ['2026-01-30', '1개월 전'],
    ['2025-03-02', '12개월 전'],
    ['2025-03-01', '1년 전'],
    ['', ''],
  ])('%s was %s', (day, text) => expect(howLongAgo(day, '2026-03-01')).toBe(text))
})
