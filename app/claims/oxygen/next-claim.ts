import { addDays, addMonths, isMonthEnd, monthEnd, monthStart } from '@/core/text/days'
import type { OxygenClaimForm } from './record'
import { clearSide, KIND_OF, narrowReceiptType, nextCount, receiptTypeOf, sidesOf, type Side } from './sides'

/** Facts about an order, read with its claims. */
export interface OrderFacts {
  /** The day on which all devices were returned; "" before that. */
  collectedOn: string
  /** Kinds of device that are still rented. */
  held: readonly string[]
  /** The day on which the last device of each kind was returned; "" while the patient has one. */
  returnedOn: Record<Side, string>
  /** The patient's type in the client record; "" if unknown. */
  patientType: string
}

const end = (claim: OxygenClaimForm, side: Side) => claim[`${side}EndDate`]

/** Ends a side on the day of the device's return, or clears it if it had not begun by then. */
function cutSide(claim: OxygenClaimForm, side: Side, last: string): void {
  if (claim[`${side}StartDate`] > last) clearSide(claim, side)
  else if (end(claim, side) > last) claim[`${side}EndDate`] = last
}

/** Whether the claims, newest first, reach the returns of all devices, so that nothing is left to claim. */
export function isRetrievalComplete(
  claims: readonly OxygenClaimForm[],
  { collectedOn, returnedOn }: Pick<OrderFacts, 'collectedOn' | 'returnedOn'>,
): boolean {
  if (!collectedOn || !claims.length) return false
  // Home and portable device can have separate claims.
  return (['home', 'mobile'] as const).every((side) => {
    const last = claims.find(({ receiptType }) => sidesOf(receiptType).includes(side))
    return !last || !end(last, side) || end(last, side) >= returnedOn[side]
  })
}

/**
 * The claim of the next cycle; null if the devices have been returned and nothing is left to claim. A home cycle begins on
 * the day after the last one and ends a month later; a portable cycle is the whole next month.
 */
export function nextClaim(
  source: OxygenClaimForm,
  order: Omit<OrderFacts, 'collectedOn'>,
): OxygenClaimForm | null {
  const patientType = order.patientType || source.patientType || '일반'
  const returned = sidesOf(source.receiptType).filter((side) => order.returnedOn[side])
  const claim: OxygenClaimForm = {
    ...source,
    patientType,
    status: patientType === '기초' ? '서류준비' : '청구등록',
    // A returned device still has its last days to claim.
    receiptType: narrowReceiptType(source.receiptType, [
      ...order.held,
      ...returned.map((side) => KIND_OF[side]),
    ]),
    renewalHome: false,
    renewalMobile: false,
    taxInvoice: '',
    taxInvoiceDate: '',
    taxInvoiceAmount: '',
    taxInvoice2: '',
    taxInvoiceDate2: '',
    taxInvoiceAmount2: '',
    cashReceipt: '',
    cashReceiptDate: '',
    cashReceiptAmount: '',
    cashReceipt2: '',
    cashReceiptDate2: '',
    cashReceiptAmount2: '',
  }
  const sides = sidesOf(claim.receiptType)
  for (const side of sidesOf(source.receiptType)) if (!sides.includes(side)) clearSide(claim, side)
  if (sides.includes('home')) {
    const { homeStartDate, homeEndDate } = source
    claim.homeStartDate = addDays(homeEndDate, 1) || addMonths(homeStartDate, 1)
    claim.homeEndDate = addMonths(homeEndDate, 1)
  }
  if (sides.includes('mobile')) {
    const month = source.mobileStartDate || source.mobileEndDate
    claim.mobileStartDate = monthStart(month, 1)
    claim.mobileEndDate = monthEnd(month, 1)
  }
  for (const side of sides) claim[`${side}Count`] = nextCount(source[`${side}Count`], side)

  if (!returned.length) return claim
  for (const side of returned) cutSide(claim, side, order.returnedOn[side])
  const left = sides.filter((side) => claim[`${side}StartDate`] || end(claim, side))
  if (!left.length) return null
  claim.receiptType = receiptTypeOf(left)
  return claim
}

/** The month under which a claim is filed: that of its end, or the next one if it ends on the last day. */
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
