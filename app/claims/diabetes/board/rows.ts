import { isSamePerson } from '@bridge/imports/person'
import type { DiabetesClaim, RentalListRow } from '@bridge/server'
import { $format } from '@/core'
import { dayOf } from '@/core/text/days'
import { DONE, NOT_ENTERED, type BoardRow } from '../../board/board-row'
import { diabetesStageOf } from '../record'

/** An order of diabetes consumables on its board. */
export interface DiabetesRow extends BoardRow {
  orderedOn: string
  start: string
  end: string
  /** The order's claims, newest first; null while nobody knows them. */
  claims: readonly DiabetesClaim[] | null
  /** The one that is to be done: the board shows it, the check looks at it, and the run sends it. */
  claim: DiabetesClaim | null
  /** What the insurer has of the open claims, though their stage does not say so; "" for nothing. */
  sent: string
}

/** What the server says of an order's claims. */
interface OrderClaims {
  claims: readonly DiabetesClaim[]
  patientType: string
}

const saysSomething = (claim: DiabetesClaim) =>
  Boolean(claim.diabetes_date || claim.diabetes_type || claim.doctor_number)

/** Never one that is complete while another is open, and none that was sent while another was not. */
export function currentClaim(
  claims: readonly DiabetesClaim[],
  isSent: (claim: DiabetesClaim) => boolean = () => false,
): DiabetesClaim | null {
  const open = claims.filter(({ status }) => status !== DONE)
  const left = open.filter((claim) => !isSent(claim))
  const among = [left, open, claims].find(({ length }) => length) ?? []
  return among.find(saysSomething) ?? among[0] ?? null
}

/** An order has two claims where sensors and strips are claimed apart. */
function sentText(claims: readonly DiabetesClaim[], sent: ReadonlySet<number>): string {
  const open = claims.filter(({ status }) => status !== DONE)
  const gone = open.filter(({ num }) => sent.has(num)).length
  if (!gone) return ''
  return gone === open.length ? '공단에 보냄' : `${gone}건 보냄 · ${open.length - gone}건 남음`
}

export function diabetesRow(
  order: RentalListRow,
  known: OrderClaims | undefined,
  sent: ReadonlySet<number>,
): DiabetesRow {
  const claim = known ? currentClaim(known.claims, ({ num }) => sent.has(num)) : null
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
    patientType: known?.patientType ?? '',
    sent: sentText(known?.claims ?? [], sent),
    stage: claim ? diabetesStageOf(claim) : known ? NOT_ENTERED : '',
  }
}

/** Whether a run may send it. */
export const isWaiting = ({ claim, stage }: Pick<DiabetesRow, 'claim' | 'stage'>): boolean =>
  claim !== null && (stage === '위임내역등록' || stage === '청구등록')

export const periodText = ({ start, end }: Pick<DiabetesRow, 'start' | 'end'>): string =>
  $format.period(start, end)

/** Whether two orders are one patient's. */
export const isSamePatient = (one: DiabetesRow, other: DiabetesRow): boolean =>
  one.id === other.id ||
  isSamePerson(
    { name: one.name, number: one.residentNumber },
    { name: other.name, number: other.residentNumber },
  )
