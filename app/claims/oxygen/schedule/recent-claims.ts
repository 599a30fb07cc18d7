import { dayOf } from '@/core/days'
import type { OxygenPatientRow } from '../board/patient-row'

export interface RecentDay {
  /** "YYYY-MM-DD" */
  date: string
  items: OxygenPatientRow[]
}
export interface RecentFilter {
  search: string
  receiptType: string
}

/** The claims that were completed in a month ("YYYY-MM"), by Korean days; the last day and the last claim first. */
export function daysWithData(
  rows: readonly OxygenPatientRow[],
  month: string,
  { search, receiptType }: RecentFilter,
): RecentDay[] {
  const days = new Map<string, OxygenPatientRow[]>()
  for (const row of rows) {
    if (row.status !== '청구완료' || (receiptType && row.receiptType !== receiptType)) continue
    if (!row.displayName.includes(search.trim())) continue
    const date = dayOf(row.lastProcessedDate)
    if (date.startsWith(month)) days.set(date, [...(days.get(date) ?? []), row])
  }
  return [...days]
    .sort(([one], [other]) => other.localeCompare(one))
    .map(([date, items]) => ({
      date,
      items: items.sort((one, other) => other.lastProcessedDate.localeCompare(one.lastProcessedDate)),
    }))
}
