import { isSamePerson } from '@bridge/imports/person'
import type { DiabetesClaim, RentalListRow } from '@bridge/server'
import { $format } from '@/core'
import { dayOf } from '@/core/text/days'
import { DONE, NOT_ENTERED, type BoardRow } from '../../board/board-row'
import { diabetesStageOf, suppliesOf } from '../record'

export interface DiabetesRow extends BoardRow {
  orderedOn: string
  start: string
  end: string
  /** The order's claims, newest first; null until they are read. */
  claims: readonly DiabetesClaim[] | null
  /** The claim that the board shows. */
  claim: DiabetesClaim | null
  /** The claims that a batch run sends. Sent ones are only included if there are no others. */
  waiting: readonly DiabetesClaim[]
  /** Says which open claims were sent, because their stage does not show it; "" for none. */
  sent: string
}

interface OrderClaims {
  claims: readonly DiabetesClaim[]
  patientType: string
}

const isFilledIn = (claim: DiabetesClaim) =>
  Boolean(claim.diabetes_date || claim.diabetes_type || claim.doctor_number)

/** Open claims come before completed ones, unsent before sent ones, and filled in before empty ones. */
export function currentClaim(
  claims: readonly DiabetesClaim[],
  isSent: (claim: DiabetesClaim) => boolean = () => false,
): DiabetesClaim | null {
  const open = claims.filter(({ status }) => status !== DONE)
  const unsent = open.filter((claim) => !isSent(claim))
  const candidates = [unsent, open, claims].find(({ length }) => length) ?? []
  return candidates.find(isFilledIn) ?? candidates[0] ?? null
}

/** Whether a batch run can send the claim. */
export const isWaiting = (claim: DiabetesClaim): boolean =>
  ['위임내역등록', '청구등록'].includes(diabetesStageOf(claim))

/** An order can have two claims, one for sensors and one for other supplies. */
function sentText(claims: readonly DiabetesClaim[], sent: ReadonlySet<number>): string {
  const open = claims.filter(({ status }) => status !== DONE)
  const gone = open.filter(({ num }) => sent.has(num)).length
  if (!gone) return ''
  return gone === open.length ? '공단에 보냄' : `${gone}건 보냄 · ${open.length - gone}건 남음`
}

export function diabetesRow(
  order: RentalListRow,
  known: OrderClaims | undefined,
  accepted: ReadonlySet<number>,
  /** Also contains claims that are being sent, or whose outcome is unknown. */
  attempted = accepted,
): DiabetesRow {
  const isSent = ({ num }: DiabetesClaim) => attempted.has(num)
  const claim = known ? currentClaim(known.claims, isSent) : null
  const waiting = (known?.claims ?? []).filter(isWaiting)
  return {
    id: order.num,
    name: order.name ?? '',
    residentNumber: order.number ?? '',
    products: order.product_name ?? '',
    orderedOn: dayOf(order.orderdate),
    start: dayOf(order.rental_start),
    end: dayOf(order.rental_end),
    claims: known?.claims ?? null,
    claim,
    waiting: waiting.every(isSent) ? waiting : waiting.filter((one) => !isSent(one)),
    patientType: known?.patientType ?? '',
    sent: sentText(known?.claims ?? [], accepted),
    stage: claim ? diabetesStageOf(claim) : known ? NOT_ENTERED : '',
  }
}

/** The row with one of its claims. */
export const withClaim = (row: DiabetesRow, claim: DiabetesClaim): DiabetesRow => ({
  ...row,
  claim,
  waiting: [claim],
  stage: diabetesStageOf(claim),
})

/** Number of the order's claims, and those to send: "2회 · 제1형당뇨 · 연속혈당전극". */
export const claimText = ({ claims, claim, waiting }: DiabetesRow): string =>
  [`${claims?.length ?? 0}회`, claim?.diabetes_type || '구분 없음', waiting.map(suppliesOf).join(', ')]
    .filter(Boolean)
    .join(' · ')

export const periodText = ({ start, end }: Pick<DiabetesRow, 'start' | 'end'>): string =>
  $format.period(start, end)

export const isSamePatient = (one: DiabetesRow, other: DiabetesRow): boolean =>
  one.id === other.id ||
  isSamePerson(
    { name: one.name, number: one.residentNumber },
    { name: other.name, number: other.residentNumber },
  )
