/** How an order travels between the order screens and the central server. */

export { textOf } from '@/core/text/text'

/** Own stock has item numbers from here on; smaller ones belong to the insured product list. */
export const OWN_STOCK_MIN_ID = 1_000_000
/** Items below it have a barcode, a colour, a size and a note for every piece; the others one for the whole line. */
export const PER_UNIT_ID_LIMIT = 100_000

/** "" a general order, "o" oxygen concentrator, "d" diabetes consumables, "a" assistive device. */
export type RentalType = '' | 'o' | 'd' | 'a'
export type Trade = '구입' | '대여'
/** What an item is that can be had both ways; each pick says which. */
export const EITHER_TRADE = '구입 또는 대여'

export interface StockWarning {
  productId: number | string
  productName?: string
  before?: number
  requested: number
  after: number
}

/** A number out of whatever a record holds; 0 when it is none. */
export const numberOf = (value: unknown): number => {
  const number = Number(value ?? 0)
  return Number.isFinite(number) ? number : 0
}

/** The whole number at the beginning of a text, as people type it ("1,2a" is 1); 0 when there is none. */
export const wholeNumber = (value: unknown): number => Number.parseInt(String(value ?? ''), 10) || 0

/** A telephone number without its hyphens, as it is stored. */
export const plainPhone = (phone?: string | null): string => (phone ?? '').replaceAll('-', '')
