import type { OrderLine } from '@/core/order/line'

/** How a line is shown, and what can be reckoned of it. */
export const lineNames = ({ item }: OrderLine) => ({
  name: item.name || '품목명 없음',
  code: item.code,
  category: item.subcategory || item.category,
  /** Everything by which it is sorted. */
  categories: [...new Set([item.category, item.subcategory, item.kind])].filter(Boolean).join(' · '),
})

/** By how much the line's amount has changed since it was added. */
export const priceDifference = ({ price, firstPrice, quantity }: OrderLine): number =>
  firstPrice ? (price - firstPrice) * quantity : 0

/** The price of one piece out of a box, halves upwards. */
export const piecePrice = ({ price, item }: OrderLine): number => Math.round(price / item.pieces)

/** Pieces in all, loose ones included. */
export const totalPieces = ({ quantity, item, loosePieces }: OrderLine): number =>
  quantity * item.pieces + loosePieces

const keys = new WeakMap<OrderLine, number>()
let lastKey = 0
/** Tells the rows of a table apart: two lines can be of one product. */
export function lineKey(line: OrderLine): number {
  if (!keys.has(line)) keys.set(line, ++lastKey)
  return keys.get(line)!
}
