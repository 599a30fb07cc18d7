import { daysBetween } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import { groupBy } from '@/core/group-by'
import { memoize } from '@/core/memoize'
import { countOf, SIDES, sidesOf } from '../sides'
import type { OxygenPatientRow } from './patient-row'

/** Functions that pick one of a patient's many claims. */

/** The later end of the periods of a claim's devices; "" if there is none. */
export const getClaimRelevantEndDate = memoize((row: OxygenPatientRow): string => {
  const ends = sidesOf(row.receiptType).map((side) => row[`${side}EndDate`])
  const [last = ''] = ends.sort().reverse()
  return last || row.homeEndDate || row.mobileEndDate || row.endDate
})
/** The same as a number of days, for faster computation. */
const endDay = memoize((row: OxygenPatientRow) => daysBetween('1900-01-01', getClaimRelevantEndDate(row)))

type Picking = (group: readonly OxygenPatientRow[]) => OxygenPatientRow

/** Picks the highest score, and the first of equals. NaN loses to every number. */
const highest =
  (score: (row: OxygenPatientRow) => number): Picking =>
  (group) => {
    let [best] = group
    let most = score(best)
    for (const row of group.slice(1)) {
      const own = score(row)
      if (own > most || (Number.isNaN(most) && !Number.isNaN(own))) [best, most] = [row, own]
    }
    return best
  }

export function closestTo(today: string): Picking {
  const day = daysBetween('1900-01-01', today)
  return highest((row) => -Math.abs(endDay(row) - day))
}
export const latestUsage: Picking = highest(endDay)

/** The claims of an order from which the next ones follow: home and portable device can have separate claims. */
export function claimsToContinue(claims: readonly OxygenPatientRow[], today: string): OxygenPatientRow[] {
  const covering = SIDES.map((side) =>
    claims.filter((row) => row[`${side}EndDate`] && sidesOf(row.receiptType).includes(side)),
  )
  return [...new Set(covering.filter(({ length }) => length).map(closestTo(today)))]
}

export const getMaxClaimCount = ({ homeCount, mobileCount }: OxygenPatientRow): number =>
  Math.max(countOf(homeCount), countOf(mobileCount))

/** The highest cycle among those that have the document, else among all. */
export const latestWith = (field: 'taxInvoice' | 'cashReceipt'): Picking => {
  const highestCount = highest(getMaxClaimCount)
  return (group) => {
    const filled = group.filter((row) => row[field])
    return highestCount(filled.length ? filled : group)
  }
}

export const patientKey = memoize(
  ({ name, residentNumber }: OxygenPatientRow): string => `${name}_${digitsOf(residentNumber)}`,
)
export const patientOrderKey = memoize((row: OxygenPatientRow): string => `${patientKey(row)}_${row.orderId}`)

/** One claim for each key, in the order in which the keys first appear. */
export function pickOne(
  rows: readonly OxygenPatientRow[],
  pick: (group: readonly OxygenPatientRow[]) => OxygenPatientRow,
  keyOf = patientOrderKey,
): OxygenPatientRow[] {
  return [...groupBy(rows, keyOf).values()].map(pick)
}

const words = new Intl.Collator('ko-KR')

/** Choices in dialogs about many patients: one claim for each patient and order, sorted by name. */
export function candidatesOf(rows: readonly OxygenPatientRow[], today: string): OxygenPatientRow[] {
  return pickOne(rows, closestTo(today)).sort(
    (one, other) => words.compare(patientKey(one), patientKey(other)) || one.id - other.id,
  )
}

export interface MonthChoice {
  /** "" for any. */
  year: number | ''
  /** 1 to 12, or "". */
  month: number | ''
}

/** Whether a day is in the chosen year and month. A month without a year matches every year. */
export const isInMonth = (day: string, { year, month }: MonthChoice): boolean =>
  (!year || Number(day.slice(0, 4)) === year) && (!month || Number(day.slice(5, 7)) === month)

/** A claim belongs to the months in which its periods begin. */
export function isPatientInSelectedMonth(row: OxygenPatientRow, choice: MonthChoice): boolean {
  if (!choice.year && !choice.month) return true
  const sides = sidesOf(row.receiptType)
  if (!sides.length) return !row.receiptType && isInMonth(row.startDate, choice)
  return sides.some((side) => isInMonth(row[`${side}StartDate`], choice))
}
