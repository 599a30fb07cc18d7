/*
 * Sends one line from each of four item sources through a test server and merges price edits with
 * the lines that come back. This covers the whole way from sending to reading, where an item has
 * to stay recognisable.
 */
import { afterAll, expect, test } from 'vitest'
import { startForTest } from '../../../../server/testing/server'
import {
  itemOfInsured,
  itemOfStock,
  lineOfItem,
  lineOfShopItem,
  linesOfSet,
  lineOfStored,
} from '@/core/order/line-sources'
import { toSentLines } from '../../shared/sent-lines'
import { mergeLines } from './merge-lines'

const server = await startForTest()
afterAll(() => server.close())

test('a line edited during the save is matched with its stored line and not ordered twice', async () => {
  const ask = async (on: string, fields?: object) => (await server.ask(on, fields, 'admin')).body
  const { orderId } = await ask('POST /order', { name: '김하늘', products: [] })
  const insured = { id: 700, pitem: '당뇨용품(E)', pname: '채혈침', pcode: 'E1', buy_price: 10 }
  const set_items = [{ id: 1, product_set_id: 5, category: '산소', name: '튜브', quantity: 2 }]
  const shopItem = { canonical_id: 10_000_123, name: '거즈', shop_price: 50 }
  const lines = [
    lineOfItem(itemOfStock({ num: 1_000_005, name3: '마스크', price: 100 }), '대여'),
    lineOfItem(itemOfInsured(insured)),
    ...linesOfSet({ set_name: '세트', set_items }),
    lineOfShopItem(shopItem, '샵', ['대']),
  ]
  // Serves as the request and then as the base of the merge, as in a real save.
  const sent = toSentLines(lines, 'stored')
  await ask(`PUT /order/${orderId}`, { products: sent })
  const { products } = await ask(`GET /orderDetail/${orderId}`)
  // The copies keep the numbers from before the save.
  const edited = lines.map((line) => ({ ...line, price: 70 }))
  const found = mergeLines(sent, edited, products.map(lineOfStored))
  // Four prices of 70 mean that each edit met its stored line; an unmatched one would stand beside
  // it as an additional line.
  expect(found.lines.map(({ price }) => price)).toEqual([70, 70, 70, 70])
  expect(found.conflicts).toEqual([])
})
