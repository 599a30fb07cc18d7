import type { DiabetesClaim, OxygenClaim } from '@bridge/server'
import { isClaimKind, orderKind } from '../shared/order-kind'
import type { OrderListRow } from './order-row'
import { kindOfTab, Tab, type OrderTab } from './order-tabs'

/** States of a claim, in sequence. A rejection can follow each of them. */
export const CLAIM_STEPS = ['미청구', '정보입력중', '서류준비중', '청구진행중', '청구완료']
export const CLAIM_REJECTED = '반려'
export const CLAIM_DONE = '청구완료'

/** Data from the claim records of an order. */
export interface ClaimFacts {
  /** "가정용", "휴대용" or "동시접수" */
  receiptType: string
  /** Cycles, such as "3차". */
  homeCount: string
  mobileCount: string
  /** Number of diabetes claims. */
  claimCount: number
  /** Benefit type of the patient. */
  patientType: string
}

export const claimStateOf = (order: OrderListRow): string => order.claim_display_status || CLAIM_STEPS[0]

export const hasClaim = (order: OrderListRow): boolean => isClaimKind(orderKind(order))

/** The tab of all orders shows claims only if an order can have one. */
export function showsClaims(tab: OrderTab, orders: readonly OrderListRow[]): boolean {
  return kindOfTab(tab) !== null && (tab !== Tab.all || orders.some(hasClaim))
}

/** Uses the newest record, which comes first. */
export function claimFactsOf(
  kind: 'oxygen' | 'diabetes',
  records: (OxygenClaim | DiabetesClaim)[],
): ClaimFacts | null {
  // Diabetes claims lack the fields of oxygen claims.
  const newest: OxygenClaim | undefined = records[0]
  if (!newest) return null
  return {
    receiptType: newest.receipt_type ?? '',
    homeCount: newest.home_count ?? '',
    mobileCount: newest.mobile_count ?? '',
    claimCount: kind === 'diabetes' ? records.length : 0,
    patientType: newest.patient_type ?? '',
  }
}

const cycle = (text: string) => String(text).replaceAll('청구', '').trim()

/** Number of a finished claim: "3차/5차" for oxygen, "4회" for diabetes. */
export function claimCountText(order: OrderListRow, facts: ClaimFacts | null | undefined): string {
  if (!facts || claimStateOf(order) !== CLAIM_DONE) return ''
  const kind = orderKind(order)
  if (kind === 'diabetes') return facts.claimCount > 0 ? `${facts.claimCount}회` : ''
  if (kind !== 'oxygen') return ''
  const home = cycle(facts.homeCount)
  const mobile = cycle(facts.mobileCount)
  const cycles = { 가정용: [home], 휴대용: [mobile], 동시접수: [home, mobile] }[facts.receiptType] ?? []
  return cycles.filter(Boolean).join('/')
}

/** The benefit type of an oxygen patient, or empty for an ordinary one. */
export function specialPatientType(order: OrderListRow, facts: ClaimFacts | null | undefined): string {
  const type = facts?.patientType ?? ''
  return orderKind(order) === 'oxygen' && !['', '일반', '산소'].includes(type) ? type : ''
}

/** Whether the row shows data from its claim records. */
export function needsFacts(order: OrderListRow): boolean {
  const kind = orderKind(order)
  return kind === 'oxygen' || (kind === 'diabetes' && claimStateOf(order) === CLAIM_DONE)
}
