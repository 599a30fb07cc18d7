/*
 * Sends random but repeatable sequences of order requests to a test server and checks the stock
 * after each step. Four devices and one countable item are set up once and shared by all
 * sequences. Each step builds the possible requests for a random order from the current records,
 * sends one and compares where the devices are. Refused requests are part of the test; server
 * errors fail it. At the end of a sequence its orders are deleted, and the countable stock must be
 * back at its start.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { barcodesOf, registerUnit } from '../effects'
import { startForTest, type TestServer } from '../testing/server'

const UNITS = ['H-1', 'H-2', 'M-1', 'M-2']
const STRIPS = 100
let server: TestServer
/** Stock items by the barcode of their unit. */
const items: Record<string, number> = {}

beforeAll(async () => {
  server = await startForTest()
  const scope = server.as()
  for (const number of UNITS) {
    registerUnit(scope, { number, name: '발생기', kind: number[0] === 'M' ? '휴대용' : '가정용' })
    items[number] = scope.records.first('stock_items', { bcode: number })!.num
  }
  items.strips = scope.records.add('stock_items', { name3: '검사지', quantity: STRIPS }).num
})
afterAll(() => server.close())

/** Random choices, the same in every run. */
function createRandom(seed: number) {
  // Each call replaces seed, so the state lives in this closure. The result is at least 0 and
  // below 1, which keeps the index in one inside the list. Seed 7919 gives about 0.29 first.
  const next = () => (seed = (seed * 1_103_515_245 + 12_345) % 2 ** 31) / 2 ** 31
  const some = <One>(list: One[]) => list.filter(() => next() < 0.5)
  const one = <One>(list: One[]) => list[Math.floor(next() * list.length)]
  return { next, some, one }
}

/**
 * A device is a single unit named by its barcode, so the random quantity applies to strips alone.
 */
const lineOf = (name: string, quantity: number) =>
  name === 'strips'
    ? { id: items.strips, quantity }
    : { id: items[name], quantity: 1, selected_target: '대여', options: { bcode: [name] } }

/** Possible requests for an order, whether allowed or not. */
function actions(
  num: number,
  { next, some, one }: ReturnType<typeof createRandom>,
): [on: string, fields: Row][] {
  const { records } = server.as()
  const lines = records.list('order_lines', { order_id: num })
  const open = lines.filter(({ quantity }) => quantity > 0)
  const count = () => 1 + Math.floor(next() * 4)
  const lot = (name: string) => lineOf(name, count())
  // Lines with a negative quantity always stay in the changed order; the others stay with a chance
  // of 70 percent.
  const kept = lines.filter((line) => line.quantity < 0 || next() < 0.7)
  const returned = records.first('sale_returns', { original_order_id: num })?.return_id ?? 0
  const devices = open.flatMap(barcodesOf)
  // One selection feeds both kinds of return request, which name the product and quantity in
  // different fields.
  const wanted = some(open)
  const sent = wanted.map((line) => ({ id: line.b_product_id, quantity: line.quantity }))
  const back = wanted.map((line) => ({ b_product_id: line.b_product_id, return_quantity: line.quantity }))
  const unit = records.first('oxygen_devices', { oxy_number: one(UNITS) })!
  return [
    ['POST /order', { name: '새 주문', rental_type: 'o', products: some(Object.keys(items)).map(lot) }],
    [`PUT /order/${num}`, { products: [...kept, lot(one(Object.keys(items)))] }],
    ['POST /cancelOrder', { order_id: num }],
    ['POST /revokeCancelOrder', { order_id: num }],
    [`DELETE /order/${num}`, {}],
    [`PUT /orderRestore/${num}`, {}],
    ['POST /registerReturn', { orderId: num, products: back }],
    ['POST /cancelReturnRental', { order_id: num }],
    [
      'POST /cancelPartialReturn',
      { return_num: records.first('partial_collections', { order_id: num })?.num },
    ],
    ['POST /stopRental', { order_id: num, return_date: '2026-12-30' }],
    ['POST /replaceOxygenItem', { order_id: num, old_barcode: one(devices), new_barcode: one(UNITS) }],
    ['POST /registerReturnOrders', { original_order_id: num, return_products: sent }],
    ['POST /changeReturnOrderStatus', { return_order_id: returned, return_status: one([1, 3, 4]) }],
    [`DELETE /cancelReturnOrder/${returned}`, {}],
    ['POST /updateOxygen', { num: unit.num, oxy_status: '0' }],
  ]
}

test(
  'after any sequence of requests, every device is in one place and no stock is lost',
  { timeout: 90_000 },
  async () => {
    const { records } = server.as()
    const stock = (name: string) => records.get('stock_items', items[name])!.quantity
    for (let seed = 1; seed <= 30; seed++) {
      const luck = createRandom(seed * 7919)
      // Number 0 stands for no order. It lets the first steps run before an order exists and keeps
      // requests for an unknown order in the mix.
      const orders = [0]
      const done: string[] = []
      for (let step = 0; step < 20; step++) {
        const [on, fields] = luck.one(actions(luck.one(orders), luck))
        const { status, body } = await server.ask(on, fields, 'admin')
        done.push(`${on} ${JSON.stringify(fields)} ${status}`)
        // Changing an order also answers with an orderId, so without the check on the route the
        // same number would be added again.
        if (body.orderId && on === 'POST /order') orders.push(body.orderId)
        // A device counts as with the customer only if its record points to an order and a line of
        // that order with a positive quantity names its barcode.
        const places = UNITS.map((number) => {
          const { order_id } = records.first('oxygen_devices', { oxy_number: number })!
          const lines = records.list('order_lines', { order_id: order_id ?? 0, quantity: { from: 1 } })
          const isNamed = lines.flatMap(barcodesOf).includes(number)
          return { number, inStore: stock(number), withCustomer: order_id && isNamed ? 1 : 0 }
        })
        // A sum of 0 means the device is lost, and 2 means it is in the store and with a customer
        // at once.
        const odd = places.filter(({ inStore, withCustomer }) => inStore + withCustomer !== 1)
        // The history is added to the comparison only on a failure, so the report shows the
        // requests that led there. A status of 500 or more fails through the same list.
        expect([odd, odd.length || status >= 500 ? done : []]).toEqual([[], []])
      }
      for (const num of orders) await server.ask(`DELETE /order/${num}`, {}, 'admin')
      // The history stands on both sides, so it cannot decide the result and only gives context.
      // The strips must be back at 100, which is also where the next seed starts.
      expect([done, stock('strips')]).toEqual([done, STRIPS])
    }
  },
)
