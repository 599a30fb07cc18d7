/*
 * Offers the diabetes supplies of a client's latest order for a new one. The earlier order only
 * decides which products appear: prices and stock come from the current stock items, and each
 * quantity starts at 1. An unknown client has no orders to draw on.
 */
import type { Call, Row } from '../engine'
import { ordersOf } from '../effects'

/** Consumables of the client's last diabetes order, in the format of the product picker. */
export function earlierDiabetesLines({ records, input }: Call): Row {
  const client = records.get('clients', input.recipient_id)
  const orders = client
    ? ordersOf(records, client, { kind: 'diabetes', deleted_at: null, is_canceled: 0 })
    : []
  // Orders of the same day are ranked by number. Padding is needed because text comparison would
  // put 9 after 10.
  const dayOf = ({ orderdate, num }: Row) => `${orderdate} ${String(num).padStart(12, '0')}`
  const order = orders.sort((one, other) => dayOf(other).localeCompare(dayOf(one)))[0]
  const numbers = order
    ? records
        .list('order_lines', { order_id: order.num, quantity: { from: 1 } })
        .map((line) => line.b_product_id)
    : []
  // Lines without a stock item are dropped, and the prefix leaves out goods that aren't diabetes
  // supplies.
  const items = records
    .list('stock_items', { num: numbers.filter(Boolean) })
    .filter((item) => String(item.name0).startsWith('당뇨용품'))
  const products = items.map((item) => {
    const isRental = item.target === '대여'
    const barcode = item.icode ? `${item.bcode} (${item.icode})` : item.bcode
    return {
      ...item,
      b_product_id: item.num,
      name: item.name0,
      buyprice: item.price,
      rentprice: item.price2,
      supplyprice: item.price3,
      unitprice: isRental ? item.price2 : item.price,
      selected_target: isRental ? '대여' : '구입',
      stock_quantity: item.all_quantity,
      quantity: 1,
      piece_quantity: 0,
      barcodes: [barcode],
      colors: [''],
      sizes: [''],
      notes: [''],
    }
  })
  return { data: { products } }
}
