import { numberOf, OWN_STOCK_MIN_ID, wholeNumber, type OrderLineDraft } from '../shared/order-record'
import { keepsEntriesPerUnit } from '../shared/quantities'

/** How a line is shown: own stock is known by other fields than the insured list. */
export function lineNames(line: OrderLineDraft) {
  const isOwnStock = numberOf(line.b_product_id) >= OWN_STOCK_MIN_ID
  const isCoded = numberOf(line.num) < OWN_STOCK_MIN_ID || Boolean(line.pitem)
  return {
    name: (isOwnStock ? line.name3 : line.name2) || line.name2 || '',
    nameTip: isOwnStock ? line.name3 : line.name,
    categoryTip: isOwnStock ? line.name2 : line.name0,
    code: (isCoded && line.pcode) || line.code || '',
    category: (isCoded && line.pitem) || line.name1 || line.name0 || '',
  }
}

/** How many barcode, size, colour and note fields a line has. */
export const entryCountOf = (line: OrderLineDraft): number =>
  keepsEntriesPerUnit(line) ? Math.max(1, numberOf(line.quantity)) : 1

/** By how much the line's amount has changed since it was added; lines from a scan have nothing to compare with. */
export function getTotalPriceDifference(line: OrderLineDraft): number {
  if (!line.originalBuyPrice && !line.originalRentPrice) return 0
  const isRental = line.selected_target === '대여'
  const now = isRental ? line.rentprice || line.price2 : line.buyprice || line.price
  const before = isRental ? line.originalRentPrice : line.originalBuyPrice
  return (numberOf(now) - numberOf(before)) * numberOf(line.quantity)
}

const isBox = (line: OrderLineDraft) => line.type === '박스'

/** The price of one piece out of a box, halves upwards; 0 for what is not sold in boxes. */
export function calculateUnitPrice(line: OrderLineDraft): number {
  const pieces = wholeNumber(line.pieces_per_box)
  if (!isBox(line) || pieces <= 0) return 0
  return Math.floor((2 * wholeNumber(line.buyprice || line.price) + pieces) / (2 * pieces))
}

/** Pieces in all, loose ones included. */
export const calculateTotalQuantity = (line: OrderLineDraft): number =>
  wholeNumber(line.quantity) * (isBox(line) ? wholeNumber(line.pieces_per_box) : 1) +
  wholeNumber(line.piece_quantity)

const keys = new WeakMap<OrderLineDraft, number>()
let lastKey = 0
/** Tells the rows of the table apart: two lines can be of one product. */
export function lineKey(line: OrderLineDraft): number {
  if (!keys.has(line)) keys.set(line, ++lastKey)
  return keys.get(line)!
}
