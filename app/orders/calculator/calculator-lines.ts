import { numberOf, wholeNumber } from '../shared/order-record'

/** A ticked order line as an order screen hands it to the calculator. */
export interface ClaimCalculationLine {
  id: number | string
  name: string
  category: string
  name4?: string
  /** Of a box where the line is sold by the box. */
  price: number
  quantity: number
  type?: string
  pieces_per_box?: number | string
  [field: string]: unknown
}

export const MAX_QUANTITY = 999
/** What was typed, held to what the calculator reckons with. */
export const quantityOf = (typed: unknown): number => Math.min(MAX_QUANTITY, Math.max(1, wholeNumber(typed)))

export const isBoxLine = (line: ClaimCalculationLine): boolean => line.type === '박스'

export const suppliedPieces = (line: ClaimCalculationLine): number =>
  line.quantity * (isBoxLine(line) ? wholeNumber(line.pieces_per_box) || 1 : 1)

export const purchaseTotal = (line: ClaimCalculationLine): number =>
  numberOf(line.price) * numberOf(line.quantity)
