import { addDays, monthEnd, sameDay } from '@/core/text/days'
import type { OxygenClaimForm } from './record'

/** A claim covers the concentrator at home, the portable one, or both at once. */
export type Side = 'home' | 'mobile'
type DeviceKind = '가정용' | '휴대용'

export const KIND_OF: Record<Side, DeviceKind> = { home: '가정용', mobile: '휴대용' }
/** After so many cycles a side begins with 1차 again. */
export const LAST_COUNT: Record<Side, number> = { home: 12, mobile: 24 }

export const sidesOf = (receiptType: string): Side[] =>
  receiptType === '동시접수'
    ? ['home', 'mobile']
    : receiptType === '가정용'
      ? ['home']
      : receiptType === '휴대용'
        ? ['mobile']
        : []

export const receiptTypeOf = (sides: readonly Side[]): string =>
  sides.length === 2 ? '동시접수' : sides.length === 1 ? KIND_OF[sides[0]] : ''

/** "동시접수" of an order that holds only one kind of device any more is that kind. */
export function narrowReceiptType(receiptType: string, held: readonly string[]): string {
  if (receiptType !== '동시접수' || held.length === 0) return receiptType
  const left = sidesOf(receiptType).filter((side) => held.includes(KIND_OF[side]))
  return left.length === 1 ? KIND_OF[left[0]] : receiptType
}

/** The last day of a first month of use: the day before the next one begins at home, the month's end on the way. */
export const usageEnd = (side: Side, start: string): string =>
  side === 'mobile' ? monthEnd(start) : addDays(sameDay(start, 1), -1)

/** Empties what a claim says of one side. */
export function clearSide(claim: OxygenClaimForm, side: Side): void {
  Object.assign(claim, {
    [`${side}StartDate`]: '',
    [`${side}EndDate`]: '',
    [`${side}Count`]: '',
    [`${side}OxygenNumber`]: '',
    [`${side}ContractStartDate`]: '',
    [`${side}ContractEndDate`]: '',
  })
}

/** The claim without what it says of a device that it does not cover. */
export function withOwnSides(claim: OxygenClaimForm): OxygenClaimForm {
  const own = { ...claim }
  const sides = sidesOf(claim.receiptType)
  for (const side of ['home', 'mobile'] as const)
    if (sides.length && !sides.includes(side)) clearSide(own, side)
  return own
}

/** "3차" is 3; nothing and what cannot be read is 0. */
export const countOf = (text: unknown): number =>
  Number.parseInt(
    String(text ?? '')
      .replaceAll('차', '')
      .trim(),
    10,
  ) || 0

export function nextCount(text: string, side: Side): string {
  const count = countOf(text)
  return count >= LAST_COUNT[side] ? '1차' : `${count + 1}차`
}
