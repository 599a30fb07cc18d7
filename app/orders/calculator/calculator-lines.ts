import type { OrderLine } from '@/core/order/line'
import { wholeNumber } from '@/core/order/order-record'

/** A line in the calculator. Its quantity may differ from the order's. */
export interface CalculatorLine {
  /** Position among the selected lines. */
  id: number
  name: string
  category: string
  model: string
  /** Per box, if the item is sold by the box. */
  price: number
  quantity: number
  isBox: boolean
  pieces: number
}

export const toCalculatorLine = ({ item, price, quantity }: OrderLine, id: number): CalculatorLine => ({
  id,
  name: item.name,
  category: item.subcategory,
  model: item.model,
  price,
  quantity,
  isBox: item.isBox,
  pieces: item.pieces,
})

export const MAX_QUANTITY = 999
/** The typed quantity, limited to 1 to 999. */
export const quantityOf = (typed: unknown): number => Math.min(MAX_QUANTITY, Math.max(1, wholeNumber(typed)))

export const suppliedPieces = ({ quantity, pieces }: CalculatorLine): number => quantity * pieces

export const purchaseTotal = ({ price, quantity }: CalculatorLine): number => price * quantity
