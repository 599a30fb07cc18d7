import type { OrderLine } from '@/core/order/line'
import { wholeNumber } from '@/core/order/order-record'

/** A line as the calculator tries it out: its quantity is the calculator's own. */
export interface CalculatorLine {
  /** Its place among the lines. */
  id: number
  name: string
  category: string
  model: string
  /** Of a box where the line is sold by the box. */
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
/** What was typed, held to what the calculator reckons with. */
export const quantityOf = (typed: unknown): number => Math.min(MAX_QUANTITY, Math.max(1, wholeNumber(typed)))

export const suppliedPieces = ({ quantity, pieces }: CalculatorLine): number => quantity * pieces

export const purchaseTotal = ({ price, quantity }: CalculatorLine): number => price * quantity
