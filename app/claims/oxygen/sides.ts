import { addDays, monthEnd, sameDay } from '@/core/text/days'
import type { DeviceKind } from '@/core/order/oxygen-items'
import type { OxygenClaimForm } from './record'

/** A claim covers the home concentrator, the portable one, or both. */
export type Side = 'home' | 'mobile'

export const SIDES = ['home', 'mobile'] as const
export const KIND_OF: Record<Side, DeviceKind> = { home: '가정용', mobile: '휴대용' }
/** After this many cycles the count restarts with "1차". */
export const LAST_COUNT: Record<Side, number> = { home: 12, mobile: 24 }

export const sidesOf = (receiptType: string): Side[] =>
  SIDES.filter((side) => ['동시접수', KIND_OF[side]].includes(receiptType))

export const receiptTypeOf = (sides: readonly Side[]): string =>
  sides.length === 2 ? '동시접수' : sides.length === 1 ? KIND_OF[sides[0]] : ''

/** The last day of a first cycle. A home cycle lasts a month, a portable one ends with the calendar month. */
export const usageEnd = (side: Side, start: string): string =>
  side === 'mobile' ? monthEnd(start) : addDays(sameDay(start, 1), -1)

/** Clears the fields of one device. */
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

/** Copies the claim without the fields of devices that it does not cover. */
export function withOwnSides(claim: OxygenClaimForm): OxygenClaimForm {
  const own = { ...claim }
  const sides = sidesOf(claim.receiptType)
  for (const side of SIDES) if (sides.length && !sides.includes(side)) clearSide(own, side)
  return own
}

/** "3차" → 3; 0 if there is no number. */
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
