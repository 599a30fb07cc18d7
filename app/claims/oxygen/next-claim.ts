import { addDays, addMonths, isMonthEnd, monthEnd, monthStart } from '@/core/text/days'
import { blankClaim, type OxygenClaimForm } from './record'
import { countOf, nextCount, receiptTypeOf, SIDES, sidesOf, withOwnSides, type Side } from './sides'

/** Facts about an order, read with its claims. */
export interface OrderFacts {
  /** The day on which all devices were returned; "" before that. */
  collectedOn: string
  /** The day on which the last device of each kind was returned; "" while the patient has one. */
  returnedOn: Record<Side, string>
  /** The patient's type in the client record; "" if unknown. */
  patientType: string
}

/** The devices that a patient has now. */
export type Devices = Record<Side, readonly { number: string; name: string }[]>
export const NO_DEVICES: Devices = { home: [], mobile: [] }

const NO_DOCUMENTS = Object.fromEntries(
  Object.entries(blankClaim()).filter(([name]) => /^(taxInvoice|cashReceipt)/.test(name)),
)

/** Claims without a receipt type are for the devices whose use they state. */
function claimedSides(claim: OxygenClaimForm): Side[] {
  const stated = sidesOf(claim.receiptType)
  if (stated.length) return stated
  const used = SIDES.filter((side) => claim[`${side}StartDate`] || claim[`${side}EndDate`])
  return used.length ? used : ['home']
}

/** A home cycle begins on the day after the last one and ends a month later; a portable cycle is the whole next month. */
function nextPeriod(claim: OxygenClaimForm, side: Side): { start: string; end: string } {
  const [start, end] = [claim[`${side}StartDate`], claim[`${side}EndDate`]]
  if (side === 'home') return { start: addDays(end, 1) || addMonths(start, 1), end: addMonths(end, 1) }
  return { start: monthStart(start || end, 1), end: monthEnd(start || end, 1) }
}

/** Whether `other` is for the same cycle of a device: it shares a day, or has the same count and ends as late. */
function coversCycle(other: OxygenClaimForm, side: Side, next: OxygenClaimForm): boolean {
  if (!claimedSides(other).includes(side)) return false
  const [start, end] = [next[`${side}StartDate`], next[`${side}EndDate`]]
  const [otherStart, otherEnd] = [other[`${side}StartDate`], other[`${side}EndDate`]]
  const sharesDays = Boolean(start && otherStart) && start <= otherEnd && otherStart <= end
  return sharesDays || (countOf(next[`${side}Count`]) === countOf(other[`${side}Count`]) && otherEnd >= end)
}
export const isSameCycle = (next: OxygenClaimForm, other: OxygenClaimForm): boolean =>
  claimedSides(next).some((side) => coversCycle(other, side, next))

/**
 * Finds the claim that follows `source`, for the devices that the patient has now. A returned device is claimed until its return. A
 * device that `source` does not cover is never added, because its first day is unknown.
 *
 * `claim` is null if nothing is left to claim. `existing` is one of the order's `others` that covers the next cycle of a device.
 */
export function nextClaim<Claim extends OxygenClaimForm>(
  source: OxygenClaimForm,
  others: readonly Claim[],
  { returnedOn, patientType: now }: Pick<OrderFacts, 'returnedOn' | 'patientType'>,
  devices: Devices = NO_DEVICES,
): { claim: OxygenClaimForm | null; existing: Claim | undefined } {
  const patientType = now || source.patientType || '일반'
  const claim: OxygenClaimForm = {
    ...source,
    patientType,
    status: patientType === '기초' ? '서류준비' : '청구등록',
    renewalHome: false,
    renewalMobile: false,
    ...NO_DOCUMENTS,
  }
  let existing: Claim | undefined
  const isKnown = SIDES.some((side) => devices[side].length)
  const left = claimedSides(source).filter((side) => {
    const { start, end } = nextPeriod(source, side)
    const last = returnedOn[side]
    if (isKnown && source.receiptType === '동시접수' && !last && !devices[side].length) return false
    if (last && (!end || start > last)) return false
    const [device, ...more] = devices[side]
    const before = source[`${side}OxygenNumber`]
    Object.assign(claim, {
      [`${side}StartDate`]: start,
      [`${side}EndDate`]: last && last < end ? last : end,
      [`${side}Count`]: nextCount(source[`${side}Count`], side),
      // Of several devices, it is not known which one replaced the earlier one.
      [`${side}OxygenNumber`]: (!before || !more.length) && device?.number ? device.number : before,
    })
    const same = others.find((other) => coversCycle(other, side, claim))
    existing ??= same
    return !same
  })
  if (!left.length) return { claim: null, existing }
  if (sidesOf(source.receiptType).length) claim.receiptType = receiptTypeOf(left)
  return { claim: withOwnSides(claim), existing }
}

/** The month in whose group a claim is: that of its end, or the next one if it ends on the last day. */
export function claimMonthOf(claim: OxygenClaimForm): {
  claimMonth: number | null
  claimYear: number | null
} {
  const { receiptType, homeStartDate, homeEndDate, mobileStartDate, mobileEndDate } = claim
  const own = receiptType === '가정용' ? homeEndDate : sidesOf(receiptType).length ? mobileEndDate : ''
  const day = own || mobileEndDate || homeEndDate || mobileStartDate || homeStartDate
  if (!day) return { claimMonth: null, claimYear: null }
  const [claimYear, claimMonth] = monthStart(day, isMonthEnd(day) ? 1 : 0)
    .split('-')
    .map(Number)
  return { claimMonth, claimYear }
}
