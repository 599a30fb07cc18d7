// @vitest-environment happy-dom
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { $dialog, $globalState } from '@/core'
import { linesOfSet } from '@/core/order/line-sources'
import { startForTest, type TestServer } from '../../../server/testing/server'
import { createOrderEditor } from '../detail/record/order-editor'
import { toSentLines } from './sent-lines'
import { newSubmission, storeNewOrder } from './store-new-order'

let server: TestServer
beforeAll(async () => {
  server = await startForTest()
  window.corvantaSettings = { serverOrigin: server.url } as typeof window.corvantaSettings
  localStorage.setItem('token', await server.token('admin'))
  $globalState.company_key = server.as().company
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterAll(() => server.close())

const items = [
  { category: '침구', name: '매트리스', quantity: 1, price: 300_000 },
  { category: '침구', name: '방석', quantity: 1, price: 20_000 },
  { category: '위생', name: '기저귀', quantity: 2, price: 15_000 },
]
/**
 * Replaces the whole item list of the set, which numbers the items again.
 */
const edit = (categories: object[]) =>
  server.ask(`PUT /updateSet/${set()}`, { name: '욕창', categories }, 'staff')
const set = () => server.as().records.first('product_sets', { name: '욕창' })!.id
const ordered = (order_id: unknown) =>
  server
    .as()
    .records.list('order_lines', { order_id })
    .map(({ name2, buyprice }) => [name2, buyprice])
const expected = items.map(({ name, price }) => [name, price])

test('items of a set that a colleague edits meanwhile are stored under their own names, or not at all', async () => {
  await server.ask('POST /createSet', { name: '욕창', categories: items }, 'admin')
  const pick = () => {
    const { id, name, categories } = server.as().records.get('product_sets', set())!
    return linesOfSet({
      set_name: name,
      set_items: categories.map((item: object) => ({ ...item, product_set_id: id })),
    })
  }
  // Picked before the edits below, so these lines carry outdated item numbers. Both calls of
  // `store` use them.
  const lines = pick()
  const store = () => {
    // `products` and `lines` must have the same order, because `storeNewOrder` copies the renewed
    // item numbers over by index.
    const order = { name: '김하늘', orderdate: '2027-01-02', products: toSentLines(lines) }
    return storeNewOrder(order as never, newSubmission(), async () => {}, lines)
  }
  const cover = { category: '침구', name: '커버', quantity: 1, price: 9_000 }
  // The mattress moves from first to fourth place and the cover takes the first. Sending the old
  // numbers would thus store other items' names.
  await edit([cover, ...items.toReversed()])
  const { orderId } = (await store())!
  expect(ordered(orderId)).toEqual(expected)

  // The same in a stored order, which keeps its own lines.
  const order = createOrderEditor(orderId, {}, { isOrder: true })
  await order.load()
  // The cover is the first item of the set at this point, so the slice adds just that line.
  order.lines.push(...pick().slice(0, 1))
  await edit(items)
  const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
  expect(await order.save()).toBe(false)
  expect(alert.mock.lastCall![2]).toContain('커버 (욕창)')
  // The cover exists again, but in fourth place instead of first. The unsaved line is matched by
  // category and name and gets the new number.
  await edit([...items, cover])
  expect(await order.save()).toBe(true)
  expect(ordered(orderId)).toEqual([...expected, ['커버', 9_000]])

  // The cover now has the number of the mattress, which the user deletes.
  await edit([...items, cover])
  await order.load()
  // Saving without the cover leaves the three original lines, with the mattress first.
  order.lines.splice(
    order.lines.findIndex(({ item }) => item.name === '커버'),
    1,
  )
  expect(await order.save()).toBe(true)
  // Replaces the mattress with the cover in one save. The mattress was stored as the fourth item
  // and the cover is fourth now, so the numbers collide and the save is refused.
  order.lines.splice(0, 1, ...pick().slice(3))
  expect(await order.save()).toBe(false)
  expect(alert.mock.lastCall![2]).toContain('커버')
  // Two saves avoid the collision: once the mattress is gone from the stored order, the cover's
  // number is free.
  order.lines.splice(0, 1)
  expect(await order.save()).toBe(true)
  order.lines.push(...pick().slice(3))
  expect(await order.save()).toBe(true)
  expect(ordered(orderId)).toEqual([...expected.slice(1), ['커버', 9_000]])

  // The set loses its third item. The refusal comes before the request, so the order stored at the
  // start remains the only one.
  await edit(items.slice(0, 2))
  await expect(store()).rejects.toThrow('기저귀 (욕창)')
  expect(server.as().records.list('orders', { name: '김하늘' })).toHaveLength(1)
})
