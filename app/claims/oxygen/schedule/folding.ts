import { daysBetween } from '@/core/days'
import { countOf, sidesOf } from '../sides'

/** What a row of claims must say of itself, so that those of one patient can be told from each other. Days as texts. */
export interface PatientClaim {
  name: string
  /** Resident number. */
  number: string
  orderId: number
  receiptType: string
  homeEndDate: string
  mobileEndDate: string
  /** End of the prescription. */
  endDate: string
  homeCount: string
  mobileCount: string
}

/** A row that stands for several. */
export type Folded<Row> = Row & { _isGrouped?: true; _groupCount?: number }

type Ends = Pick<PatientClaim, 'receiptType' | 'homeEndDate' | 'mobileEndDate' | 'endDate'>

/** The day that places a claim in time: the later end of the sides that it covers; "" for none. */
export function getClaimRelevantEndDate({ receiptType, homeEndDate, mobileEndDate, endDate }: Ends): string {
  const ends = { home: homeEndDate, mobile: mobileEndDate }
  const [first = '', second = ''] = sidesOf(receiptType).map((side) => ends[side])
  return (first > second ? first : second) || homeEndDate || mobileEndDate || endDate || ''
}

/** The claim whose end lies nearest to today, before or after it; the first one of equals. */
export const closestToToday = <Row extends Ends>(rows: readonly Row[], today: string): Row => {
  const distance = (row: Row) => Math.abs(daysBetween(getClaimRelevantEndDate(row), today))
  return rows.reduce((kept, row) => {
    const least = distance(kept)
    return Number.isNaN(least) || distance(row) < least ? row : kept
  })
}

/** The claims of one patient and order stand together, in the order of their first one. */
export function claimsByPatient<Row extends Pick<PatientClaim, 'name' | 'number' | 'orderId'>>(
  rows: readonly Row[],
): Row[][] {
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const key = `${row.name}|${row.number}|${row.orderId}`
    const known = groups.get(key)
    if (known) known.push(row)
    else groups.set(key, [row])
  }
  return [...groups.values()]
}

const fold = <Row extends PatientClaim>(rows: readonly Row[], choose: (group: Row[]) => Row): Folded<Row>[] =>
  claimsByPatient(rows).map((group) =>
    group.length === 1 ? group[0] : { ...choose(group), _isGrouped: true, _groupCount: group.length },
  )

export const groupPatientsByIdentity = <Row extends PatientClaim>(rows: readonly Row[], today: string) =>
  fold(rows, (group) => closestToToday(group, today))

export const groupPatientsByLatestUsage = <Row extends PatientClaim>(rows: readonly Row[]) =>
  fold(rows, (group) =>
    group.reduce((kept, row) => (getClaimRelevantEndDate(row) > getClaimRelevantEndDate(kept) ? row : kept)),
  )

const highestCount = ({ homeCount, mobileCount }: PatientClaim) =>
  Math.max(countOf(homeCount), countOf(mobileCount))

/** The claim of the highest cycle among those that have something in `field`, such as a tax invoice; else among all. */
export const groupPatientsByField = <Row extends PatientClaim>(rows: readonly Row[], field: keyof Row) =>
  fold(rows, (group) => {
    const filled = group.filter((row) => String(row[field] ?? '').trim())
    return (filled.length ? filled : group).reduce((kept, row) =>
      highestCount(row) > highestCount(kept) ? row : kept,
    )
  })
