/*
 * Checks how a product number is read from an address and how ordered lines are paired with the
 * shop's delivery rows.
 */
import { expect, test } from 'vitest'
import { extractGoodsNo, matchDeliveriesToOrder } from './delivery-match'
import { purchaseItems } from './purchase-items'

test.each([
  ['https://a.example/goods/goods_view.php?goodsNo=1001&x=2', '1001'],
  ['https://a.example/goods/77?x', '77'],
  ['https://a.example/goods/77b', ''],
])('product number of %s', (url, goodsNo) => expect(extractGoodsNo(url)).toBe(goodsNo))

test('a line finds its delivery by product number or by name', () => {
  const row = (goodsNo: string, productName: string) => ({
    goodsNo,
    productName,
    courier: '',
    invoiceNo: '',
    status: '배송중',
    trackingLink: '',
  })
  const items = purchaseItems([
    { url: 'https://a.example/?goodsNo=1001', name: '다른 이름' },
    { url: 'https://a.example/x', name: '알코올  스왑' },
    { url: 'https://a.example/y' },
  ])
  // The name row comes first, so the first line has to pass over it and can match "센서" only by
  // number 1001. The third line has neither number nor name, and is absent from the result.
  const rows = [row('9', '알코올 스왑 100매'), row('1001', '센서')]
  expect(
    matchDeliveriesToOrder(items, rows).map(({ orderedName, goodsNo }) => [orderedName, goodsNo]),
  ).toEqual([
    ['다른 이름', '1001'],
    ['알코올  스왑', '9'],
  ])
})
