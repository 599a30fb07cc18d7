/** Codes and values of the server's order records. */

export { textOf } from '@/core/text/text'

/** Item numbers of the company's stock start here. Insured products have smaller ones. */
export const OWN_STOCK_MIN_ID = 1_000_000
/** Items below it have a barcode, colour, size and note for each piece, others one for the whole line. */
export const PER_UNIT_ID_LIMIT = 100_000

/** "" a general order, "o" oxygen concentrator, "d" diabetes consumables, "a" assistive device. */
export type RentalType = '' | 'o' | 'd' | 'a'
export type Trade = '구입' | '대여'
/** For sale or rental. The user chooses for each line. */
export const EITHER_TRADE = '구입 또는 대여'

export const PAYMENT_METHODS = ['현금', '카드', '가상계좌', '기타'] as const
export type PaymentMethod = (typeof PAYMENT_METHODS)[number]

/** Any value of a record as a number; 0 if it isn't one. */
export const numberOf = (value: unknown): number => {
  const number = Number(value ?? 0)
  return Number.isFinite(number) ? number : 0
}

/** The integer at the start of a text: "1,2a" → 1. 0 if there is none. */
export const wholeNumber = (value: unknown): number => Number.parseInt(String(value ?? ''), 10) || 0

/** A telephone number without its hyphens, as it is stored. */
export const plainPhone = (phone?: string | null): string => (phone ?? '').replaceAll('-', '')
