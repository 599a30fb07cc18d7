import type { OrderLine } from '@/core/order/line'

/** Names of a line, as displayed. */
export const lineNames = ({ item }: OrderLine) => ({
  name: item.name || '품목명 없음',
  code: item.code,
  category: item.subcategory || item.category,
  /** All categories. */
  categories: [...new Set([item.category, item.subcategory, item.kind])].filter(Boolean).join(' · '),
})

/** Change of the line's amount since it was added. */
export const priceDifference = ({ price, firstPrice, quantity }: OrderLine): number =>
  firstPrice ? (price - firstPrice) * quantity : 0

/** Price of one piece of a box, rounded. */
export const piecePrice = ({ price, item }: OrderLine): number => Math.round(price / item.pieces)

/** Total number of pieces, including loose ones. */
export const totalPieces = ({ quantity, item, loosePieces }: OrderLine): number =>
  quantity * item.pieces + loosePieces

const keys = new WeakMap<OrderLine, number>()
let lastKey = 0
/** Key of a table row. Several lines can have the same product. */
export function lineKey(line: OrderLine): number {
  if (!keys.has(line)) keys.set(line, ++lastKey)
  return keys.get(line)!
}
