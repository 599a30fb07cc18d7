/** Largest price or payment in won. Telephone and account numbers, which are sometimes pasted instead, are larger. */
export const MAX_WON = 999_999_999
export const AMOUNT_TOO_HIGH = '금액이 너무 큽니다. 전화번호나 계좌번호가 아닌지 확인해주세요.'

/** Rounded to whole won, halves up. Computed in integers, because 70 % of 163,845 must be 114,692. */
export function percentOf(amount: number, percent: number): number {
  return Math.floor((Math.round(amount) * percent * 2 + 100) / 200)
}

/** "432,000원" → "432000"; "" if there is no number. */
export function wonDigits(value: unknown): string {
  const amount = Number.parseFloat(String(value ?? '').replace(/[^\d.]/g, ''))
  return Number.isNaN(amount) ? '' : String(Math.round(amount))
}

/** `amount` × `part` ÷ `whole`, rounded down to the won. */
export function proportionOf(amount: number, part: number, whole: number): number {
  return whole === 0
    ? 0
    : Number((BigInt(Math.round(amount)) * BigInt(Math.round(part))) / BigInt(Math.round(whole)))
}
