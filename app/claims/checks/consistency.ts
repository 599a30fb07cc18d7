/*
 * Finds contradictions in a claim by comparing its dates, amounts and person with each other, with
 * its order, with today and with the order's other claims. `checkClaimConsistency` runs the checks
 * common to all kinds, then the one for the claim's kind; they return nothing and hand each
 * finding to a shared `report`, which drops repeated texts. Missing context silences the
 * comparisons that need it, so an empty result can also mean that little was known. The order of
 * the calls is the order in which findings are shown.
 */
import { amountOf } from '@bridge/imports/numbers'
import type {
  AssistiveClaim,
  DiabetesClaim,
  OxygenClaim,
  ReturnedLine,
  StoredOrder,
  Suspension,
} from '@bridge/server'
import type { OrderLine } from '@/core/order/line'
import { addDays } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import type { AnyClaim, ClaimKind } from '../kinds'
import { checkAssistiveClaimAmount } from '../assistive/claim-amount'
import { isSensorClaim } from '../diabetes/record'
import { KIND_OF, sidesOf, type Side } from '../oxygen/sides'
import { OXYGEN_PATIENT_TYPES } from '../oxygen/stages'
import { patientMismatch, type Named } from '../patient'
import { checkOrder, findUseAfterReturn } from './order-findings'
import {
  dayPart,
  diabetesUsePeriod,
  isAfter,
  isBlankValue,
  isIsoDay,
  latestDay,
  periodsOverlap,
  type Period,
} from './values'

export const CLAIM_REJECT_CATEGORIES = [
  '서류미비',
  '기간오류',
  '차수오류',
  '금액오류',
  '자격오류',
  '기타',
] as const
type RejectCategory = (typeof CLAIM_REJECT_CATEGORIES)[number]

/** What speaks against sending a claim. The order's guide, the last question and the check of every run show the same. */
export interface ClaimFinding {
  text: string
  /**
   * Null if the finding fits none of the categories or its check named none, as for a device
   * number that the order lacks.
   */
  rejectCategory: RejectCategory | null
  /** A run doesn't register the claim. From its order it can be sent after a question. */
  blocksRun?: true
  /** Goods or a device of the order have no claim. That matters even if all claims are complete. */
  isUnclaimed?: true
}
/** What is known of the claim's order. */
export interface ClaimValidationContext {
  order?: Named & Pick<Partial<StoredOrder>, 'is_canceled' | 'oxygen_start' | 'oxygen_end'>
  lines?: readonly OrderLine[]
  /** Refunded or exchanged. */
  returnedGoods?: readonly ReturnedLine[]
  /** Newest first. */
  suspensions?: readonly Suspension[]
  /** "일반", "기초" ..., from the current client record. */
  eligibility?: string
  /** Return dates of the concentrators, unless the patient still has another one of that kind. */
  returnedOn?: { home?: string; mobile?: string }
  /** All claims of the order, this one included. */
  claimHistory?: readonly AnyClaim[]
  /**
   * A day such as "2024-06-15". Without it, no date is reported as lying in the future.
   */
  today?: string
  /** Data that could not be read, such as "주문서". */
  unread?: readonly string[]
}
export type Report = (
  text: string,
  category?: RejectCategory | null,
  more?: Pick<ClaimFinding, 'blocksRun' | 'isUnclaimed'>,
) => void

/**
 * The history includes the claim itself, so it is left out by its number; otherwise every claim
 * would overlap with itself. Empty entries are dropped too.
 */
const others = <Claim extends AnyClaim>(claim: Claim, { claimHistory = [] }: ClaimValidationContext) =>
  (claimHistory as readonly (Claim | null)[]).filter(
    (other): other is Claim => Boolean(other) && other!.num !== claim.num,
  )

function checkNotAfterToday(label: string, day: unknown, today: unknown, report: Report): void {
  if (isAfter(day, today))
    report(`${label}(${dayPart(day)})이 오늘(${dayPart(today)}) 이후입니다`, '기간오류')
}

const periodOf = (claim: OxygenClaim, side: Side): Period => [
  claim[`${side}_start_date`],
  claim[`${side}_end_date`],
]

/** Whether an earlier prescription covers the days from `day` until this one begins. */
const isCoveredBefore = (begins: unknown, day: unknown, earlier: readonly Period[]) =>
  earlier.some(
    ([start, end]) =>
      isIsoDay(start) && isIsoDay(end) && !isAfter(start, day) && !isAfter(addDays(dayPart(begins), -1), end),
  )

/**
 * With both devices on a claim, the later end counts. This day decides which of two claims is the
 * later one.
 */
const lastDayOf = (claim: OxygenClaim) =>
  latestDay(sidesOf(claim.receipt_type ?? '').map((side) => claim[`${side}_end_date`]))

function checkOxygen(claim: OxygenClaim, context: ClaimValidationContext, report: Report): void {
  const { order, lines = [], returnedOn, eligibility, today } = context
  // `||` rather than `??`, so that an empty string also falls back to the period stored with the
  // order.
  const start = claim.start_date || order?.oxygen_start
  const end = claim.end_date || order?.oxygen_end
  const siblings = others(claim, context)
  const prescriptions = siblings.map(({ start_date, end_date }): Period => [start_date, end_date])
  const sides = sidesOf(claim.receipt_type ?? '').map((side) => ({ side, label: KIND_OF[side] }))

  if (isAfter(start, end)) report('처방기간의 시작일이 종료일보다 늦습니다', '기간오류')
  for (const { side, label } of sides) {
    const [from, to] = periodOf(claim, side)
    if (isAfter(from, to)) report(`${label} 사용기간의 시작일이 종료일보다 늦습니다`, '기간오류')
    // Use may begin before this prescription if a single earlier one reaches from that day to the
    // eve of this one. For use from 2024-03-10 and a prescription from 2024-03-20, an earlier one
    // that ends on 2024-03-19 is enough; one that ends on 2024-03-15 leaves a gap and is reported.
    if (isAfter(start, from) && !isCoveredBefore(start, from, prescriptions))
      report(
        `${label} 사용 시작일(${dayPart(from)})이 처방기간 시작(${dayPart(start)})보다 빠릅니다`,
        '기간오류',
      )
    if (isAfter(to, end))
      report(`${label} 사용 종료일(${dayPart(to)})이 처방기간 종료(${dayPart(end)})를 넘습니다`, '기간오류')
  }
  for (const text of findUseAfterReturn(claim, returnedOn)) report(text, '기간오류', { blocksRun: true })
  checkNotAfterToday('처방전 발행일', claim.oxygen_date, today, report)
  for (const { side, label } of sides)
    checkNotAfterToday(`${label} 사용 시작일`, claim[`${side}_start_date`], today, report)

  // Earlier claims rightly keep the device and the type of their time.
  const hasLater = (matches: (other: OxygenClaim) => boolean) =>
    siblings.some((other) => lastDayOf(other) > lastDayOf(claim) && matches(other))
  // Empty barcodes are removed, so that lines without one don't make the order look as if its
  // devices were known.
  const known = lines.flatMap(({ units }) => units.map(({ barcode }) => barcode.trim())).filter(Boolean)
  const isKnown = (number: unknown) => known.includes(String(number).trim())
  for (const { side, label } of sides) {
    const number = claim[`${side}_oxygen_number`]
    // If the order has no barcode at all there is nothing to compare with, and a blank number is a
    // missing field rather than a contradiction.
    if (!known.length || isBlankValue(number) || isKnown(number)) continue
    if (!hasLater((other) => isKnown(other[`${side}_oxygen_number`])))
      report(`${label} 산소번호(${number})가 주문 품목의 바코드에 없습니다`)
  }
  const { patient_type: type } = claim
  // Oxygen claims have no "의료급여", so that difference could never be corrected.
  const isType = OXYGEN_PATIENT_TYPES.some((one) => one === eligibility)
  if (type && isType && type !== eligibility && !hasLater((other) => other.patient_type === eligibility))
    report(`청구의 자격유형(${type})이 고객 정보(${eligibility})와 다릅니다`, '자격오류')

  for (const other of siblings) {
    // The test for a real day matters: two empty dates would otherwise be equal and make unrelated
    // claims share a prescription.
    const sameDay = (one: unknown, two: unknown) => isIsoDay(one) && dayPart(one) === dayPart(two)
    const samePrescription = sameDay(start, other.start_date) && sameDay(end, other.end_date)
    const overlaps = sides.map(({ side }) => periodsOverlap(periodOf(claim, side), periodOf(other, side)))
    // Cycles are reported in a pass of their own, so that for each other claim they come before
    // the overlaps of both devices.
    sides.forEach(({ side, label }, at) => {
      const count = claim[`${side}_count`]
      const isRepeated = !isBlankValue(count) && count === other[`${side}_count`]
      // The same cycle number is a repetition only within one prescription or for overlapping
      // days, since counting can start again under another prescription.
      if (isRepeated && (samePrescription || overlaps[at]))
        report(`${label} 청구차수(${count})가 다른 청구 이력과 중복됩니다`, '차수오류')
    })
    sides.forEach(({ label }, at) => {
      if (overlaps[at]) report(`${label} 사용기간이 다른 청구 이력의 기간과 겹칩니다`, '기간오류')
    })
  }
}

function checkDiabetes(claim: DiabetesClaim, context: ClaimValidationContext, report: Report): void {
  const { diabetes_date: prescribed, purchase_date: bought, use_start_date: used } = claim
  // Sensors are claimed separately from strips and needles, for the same days.
  const siblings = others(claim, context).filter((other) => isSensorClaim(other) === isSensorClaim(claim))
  // An earlier prescription lasts until the last day of its supplies. From 2024-01-02, 90 days end
  // on 2024-03-31 and cover a purchase on 2024-03-28 before a prescription of 2024-04-01; 80 days
  // end on 2024-03-21 and don't. If no period can be computed, the end is undefined and the
  // prescription covers nothing.
  const prescriptions = siblings.map((other): Period => [other.diabetes_date, diabetesUsePeriod(other)?.[1]])
  if (isAfter(prescribed, bought) && !isCoveredBefore(prescribed, bought, prescriptions))
    report(`구입일(${dayPart(bought)})이 처방전 발행일(${dayPart(prescribed)})보다 빠릅니다`, '기간오류')
  if (isAfter(bought, used))
    report(`사용개시일(${dayPart(used)})이 구입일(${dayPart(bought)})보다 빠릅니다`, '기간오류')
  const days = amountOf(claim.payment_days)
  // The test for null is needed because `null <= 0` is true in JavaScript: an unreadable number of
  // days would be reported as zero.
  if (days !== null && days <= 0) report('총 처방일수가 0 이하입니다', '기간오류')
  checkNotAfterToday('처방전 발행일', prescribed, context.today, report)
  checkNotAfterToday('구입일', bought, context.today, report)
  checkNotAfterToday('사용개시일', used, context.today, report)

  const period = diabetesUsePeriod(claim)
  if (!period) return
  for (const other of siblings) {
    const known = diabetesUsePeriod(other)
    // The text names only this claim's period, so overlaps with several claims become one finding.
    if (known && periodsOverlap(period, known))
      report(`사용기간(${period.join('~')})이 다른 청구 이력과 겹칩니다`, '기간오류')
  }
}

function checkAssistance(
  claim: AssistiveClaim,
  { eligibility, today }: ClaimValidationContext,
  report: Report,
): void {
  // Stored amounts may be text such as '1,000,000원', which becomes 1000000. Null stands for an
  // unknown amount, and comparisons that involve one are skipped.
  const paid = amountOf(claim.actual_purchase_amount)
  const own = amountOf(claim.personal_amount)
  const claimed = amountOf(claim.claim_amount)
  const base = amountOf(claim.base_amount)
  const won = (amount: number) => amount.toLocaleString('ko-KR')
  if (claimed !== null && paid !== null && claimed > paid) report('청구액이 실구입액보다 큽니다', '금액오류')
  if (claimed !== null && base !== null && claimed > base) report('청구액이 기준액보다 큽니다', '금액오류')
  // All three amounts must be known. 100,000 + 950,000 = 1,050,000 differs from a price of
  // 1,000,000 and is reported.
  if (claimed !== null && paid !== null && own !== null && own + claimed !== paid)
    report(
      `본인부담금(${won(own)})과 청구액(${won(claimed)})의 합이 실구입액(${won(paid)})과 다릅니다`,
      '금액오류',
    )
  // After a change of the patient type, the claim keeps its amounts.
  const amounts = eligibility ? checkAssistiveClaimAmount({ ...claim }, { patientType: eligibility }) : null
  // Only an explicit `false` counts as a difference. For the type '일반', a device of 2,360,000
  // gives 2,124,000 and 236,000, so a saved claim for the full price is reported.
  if (amounts?.ready && amounts.matchesSaved === false)
    report(
      `저장된 청구액(${won(claimed ?? 0)})·본인부담금(${won(own ?? 0)})이 자격유형(${eligibility})으로 계산한 금액(${won(amounts.insurerAmount)}·${won(amounts.patientAmount)})과 다릅니다`,
      '금액오류',
    )
  const { prescription_date: prescribed, purchase_date: bought } = claim
  if (isAfter(prescribed, bought))
    report(`구입일(${dayPart(bought)})이 처방일(${dayPart(prescribed)})보다 빠릅니다`, '기간오류')
  checkNotAfterToday('처방일', prescribed, today, report)
  checkNotAfterToday('구입일', bought, today, report)
}

function checkResidentBirthDate(number: unknown, report: Report): void {
  const digits = digitsOf(number)
  // Without exactly 13 digits the number is not judged here.
  if (digits.length !== 13) return
  // The digits begin with the year, month and day, two each: '501301' gives month 13 and is
  // reported.
  const [month, day] = [Number(digits.slice(2, 4)), Number(digits.slice(4, 6))]
  if (month < 1 || month > 12 || day < 1 || day > 31) report('주민등록번호의 생년월일이 유효하지 않습니다')
}

/** The customer of an order can change after its claim was entered. */
function checkPatient({ name, number }: AnyClaim, { order }: ClaimValidationContext, report: Report): void {
  // Without an order there is nobody to compare with. Missing values become empty strings before
  // the comparison.
  const mismatch = order && patientMismatch(order, { name: name ?? '', residentNumber: number ?? '' })
  if (mismatch) report(`청구 환자(${mismatch.claim})와 주문서의 고객(${mismatch.order})이 다른 사람입니다`)
}

/**
 * The cast gives up the link between a kind and its claim type, so callers must pass a `kind` that
 * fits the claim.
 */
const CHECKS = { oxygen: checkOxygen, diabetes: checkDiabetes, assistance: checkAssistance } as Record<
  ClaimKind,
  (claim: AnyClaim, context: ClaimValidationContext, report: Report) => void
>

/** Contradictions within a claim, and with its order, today's date and the order's other claims. */
export function checkClaimConsistency(
  kind: ClaimKind,
  claim: AnyClaim | null | undefined,
  context: ClaimValidationContext = {},
): ClaimFinding[] {
  if (!claim) return []
  const findings = new Map<string, ClaimFinding>()
  const report: Report = (text, category = null, more = {}) => {
    // The first report of a text wins, with its category and flags. The map also keeps the order
    // of insertion.
    if (!findings.has(text)) findings.set(text, { text, rejectCategory: category, ...more })
  }
  // This goes first so that data that could not be read and a cancelled order head the list.
  checkOrder(kind, claim, context, report)
  checkResidentBirthDate(claim.number, report)
  checkPatient(claim, context, report)
  CHECKS[kind](claim, context, report)
  return [...findings.values()]
}
