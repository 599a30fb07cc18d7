import { addDays, daysBetween } from '@/core/text/days'
import { groupBy } from '@/core/group-by'
import { keepIfEqual, memoize } from '@/core/memoize'
import { getClaimStatusText, type OxygenPatientRow } from '../board/patient-row'
import { claimsToContinue, closestTo, patientKey, patientOrderKey } from '../board/picking'
import { nextClaim } from '../next-claim'
import { countOf, KIND_OF, sidesOf, type Side } from '../sides'

interface Period {
  label: string
  start: string
  end: string
}

/** A due claim, a future claim or an expiring prescription. */
export interface ClaimEvent {
  id: string
  type: 'oxygen' | 'expired'
  /** "YYYY-MM-DD" */
  date: string
  /** The claim; for a future claim, the one before it. */
  row: OxygenPatientRow
  periods: Period[]
  /** "가정용 3차", "동시접수 3차/5차"; "" for a prescription. */
  countLabel: string
  /** The claim does not exist yet. */
  isFuture: boolean
  isCompleted: boolean
}

const lastEnd = (periods: readonly Period[]) =>
  periods.reduce((last, { end }) => (end > last ? end : last), '')

/** A claim is due on the day after its period, or on the day of the devices' return. */
const dueEvent = memoize((row: OxygenPatientRow): ClaimEvent | null => {
  const { receiptType, isReturned, returnDate } = row
  const period = (label: string, start: string, end: string): Period => ({
    label,
    start,
    end: isReturned && returnDate && returnDate < end ? returnDate : end,
  })
  const sides = sidesOf(receiptType).filter((side) => row[`${side}EndDate`])
  const periods = sides.map((side) => period(KIND_OF[side], row[`${side}StartDate`], row[`${side}EndDate`]))
  if (!periods.length && row.endDate && receiptType !== '동시접수')
    periods.push(period('사용기간', row.startDate, row.endDate))
  const end = lastEnd(periods)
  if (!end) return null
  const counts = { home: row.homeCount || '-', mobile: row.mobileCount || '-' }
  const count = sides.length
    ? sidesOf(receiptType).map((side) => counts[side])
    : [row.homeCount || row.mobileCount || '-']
  return {
    id: `due-${row.id}`,
    type: 'oxygen',
    row,
    periods,
    isFuture: false,
    date: isReturned && returnDate === end ? end : addDays(end, 1),
    countLabel: `${receiptType || '기본'} ${count.join('/')}`,
    isCompleted: row.status === '청구완료',
  }
})

/**
 * The claim that follows `base`; null if it exists already. The board does not know which device of two was returned: a claim for one
 * of them is taken as the next one of both.
 */
function futureEvent(base: OxygenPatientRow, claims: readonly OxygenPatientRow[]): ClaimEvent | null {
  const returned = base.isReturned ? base.returnDate : ''
  const { claim: next, existing } = nextClaim(
    base,
    claims.filter((row) => row !== base),
    { returnedOn: { home: returned, mobile: returned }, patientType: '' },
  )
  if (!next || existing) return null

  const sides = sidesOf(base.receiptType)
  const countAfter = (side: Side) => countOf(base[`${side}Count`]) + 1
  const periods = sidesOf(next.receiptType)
    .map((side) => ({ label: KIND_OF[side], start: next[`${side}StartDate`], end: next[`${side}EndDate`] }))
    .filter(({ end }) => end)
  return {
    id: `next-${base.id}`,
    type: 'oxygen',
    row: base,
    periods,
    isFuture: true,
    isCompleted: false,
    date: addDays(lastEnd(periods), 1),
    countLabel: `${base.receiptType} ${sides.map((side) => `${countAfter(side)}차`).join('/')}`,
  }
}

/** The end of the newest prescription. */
function expiryEvent(claims: readonly OxygenPatientRow[], today: string): ClaimEvent | null {
  const prescribed = claims.filter(({ endDate, isReturned }) => endDate && !isReturned)
  if (!prescribed.length) return null
  const [{ startDate: start, endDate: end }] = prescribed
  const row = closestTo(today)(prescribed)
  return {
    id: `expired-${row.id}`,
    type: 'expired',
    date: end,
    row,
    countLabel: '',
    periods: [{ label: '처방전 기간', start, end }],
    isFuture: false,
    isCompleted: false,
  }
}

/** Events computed from all claims of a patient and order. */
interface Outlook {
  claims: readonly OxygenPatientRow[]
  today: string
  expiry: ClaimEvent | null
  future: (ClaimEvent | null)[]
}
/** Cache: a change of one claim must not recompute thousands of others. */
let outlooks = new Map<string, Outlook>()

function outlookOf(key: string, claims: readonly OxygenPatientRow[], today: string): Outlook {
  const known = outlooks.get(key)
  if (known?.today === today && keepIfEqual(known.claims, claims) === known.claims) return known
  const future = claimsToContinue(claims, today).map((base) => futureEvent(base, claims))
  return { claims, today, expiry: expiryEvent(claims, today), future }
}

/** All events by date; prescriptions come first on their day. */
export function claimEvents(rows: readonly OxygenPatientRow[], today: string): ClaimEvent[] {
  const patients = groupBy(rows, patientOrderKey)
  outlooks = new Map([...patients].map(([key, claims]) => [key, outlookOf(key, claims, today)]))
  const groups = [...outlooks.values()]
  // A person with two orders has one prescription.
  const expiries = new Map<string, ClaimEvent>()
  for (const { expiry } of groups) {
    const key = expiry && `${expiry.date} ${patientKey(expiry.row)}`
    if (key && !expiries.has(key)) expiries.set(key, expiry)
  }
  return [...expiries.values(), ...rows.map(dueEvent), ...groups.flatMap(({ future }) => future)]
    .filter((event) => event !== null)
    .sort((one, other) => (one.date < other.date ? -1 : Number(one.date > other.date)))
}

export const SCHEDULE_FILTERS = [
  { value: 'all', label: '전체' },
  { value: 'oxygen', label: '산소발생기' },
  { value: 'basic', label: '기초수급자' },
  { value: 'future', label: '청구 예정' },
  { value: 'basicFuture', label: '기초수급자 청구 예정' },
  { value: 'expired', label: '처방전 만료일' },
  { value: 'suspended', label: '중지' },
] as const
export type ScheduleFilter = (typeof SCHEDULE_FILTERS)[number]['value']

const isBasic = ({ row }: ClaimEvent) => row.patientType === '기초'
const filters: Record<ScheduleFilter, (event: ClaimEvent) => boolean> = {
  all: () => true,
  oxygen: (event) => event.type === 'oxygen' && !event.isFuture && !isBasic(event),
  basic: isBasic,
  future: ({ isFuture }) => isFuture,
  basicFuture: (event) => event.isFuture && isBasic(event),
  expired: ({ type }) => type === 'expired',
  suspended: ({ row }) => row.isSuspended,
}
export const matchesScheduleFilter = (event: ClaimEvent, filter: ScheduleFilter): boolean =>
  filters[filter](event)

/** Days since an event; 0 for future ones. */
export const scheduleRowPastDays = ({ date }: ClaimEvent, today: string): number =>
  Math.max(0, daysBetween(date, today))

/** "가정용 3차 · 회수" */
export const scheduleRowKind = ({ type, countLabel, row }: ClaimEvent): string =>
  [type === 'expired' ? '처방전 만료' : countLabel, row.isReturned && '회수', row.isSuspended && '중지']
    .filter(Boolean)
    .join(' · ')

/** `tone` is the stage whose colour the label gets. */
export function scheduleRowStatus({ type, isFuture, row }: ClaimEvent): { label: string; tone: string } {
  if (type === 'expired') return { label: '처방전 만료', tone: '청구등록' }
  if (isFuture) return { label: '청구예정', tone: '청구정보저장' }
  return { label: getClaimStatusText(row.status), tone: row.status }
}
