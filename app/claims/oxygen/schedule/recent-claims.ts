/*
 * Builds the list of recently completed claims: rows are filtered, grouped by the day they were
 * last processed, and sorted within each day too.
 */
import { dayOf } from '@/core/text/days'
import { groupBy } from '@/core/group-by'
import type { OxygenPatientRow } from '../board/patient-row'

interface RecentDay {
  /** "YYYY-MM-DD" */
  date: string
  items: OxygenPatientRow[]
}
interface RecentFilter {
  search: string
  receiptType: string
}

/** Claims completed in a month ("YYYY-MM") by Korean date, newest first. */
export function daysWithData(
  rows: readonly OxygenPatientRow[],
  month: string,
  { search, receiptType }: RecentFilter,
): RecentDay[] {
  // An empty search or receipt type lets every row pass. The month is compared as the beginning of
  // the day text, so "2024-03" matches "2024-03-15".
  const shown = rows.filter(
    (row) =>
      row.status === '청구완료' &&
      (!receiptType || row.receiptType === receiptType) &&
      row.displayName.includes(search.trim()) &&
      dayOf(row.lastProcessedDate).startsWith(month),
  )
  return [...groupBy(shown, (row) => dayOf(row.lastProcessedDate))]
    .sort(([one], [other]) => other.localeCompare(one))
    .map(([date, items]) => ({
      date,
      items: items.sort((one, other) => other.lastProcessedDate.localeCompare(one.lastProcessedDate)),
    }))
}
