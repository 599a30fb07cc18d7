import { $format } from '@/core'
import { monthEnd } from '@/core/text/days'
import { useList, type List } from '@/shell/ui'
import type { OxygenPatientRow } from '../board/patient-row'
import type { MonthChoice } from '../board/picking'
import type { OxygenClaimForm } from '../record'
import { sidesOf } from '../sides'

interface Period {
  label: string
  start: string
  end: string
}

/** The periods of a claim that have a start and an end. */
export function usagePeriods(claim: OxygenClaimForm): Period[] {
  const { receiptType, homeStartDate, homeEndDate, mobileStartDate, mobileEndDate, startDate, endDate } =
    claim
  const own = {
    home: { label: '가정용', start: homeStartDate, end: homeEndDate },
    mobile: { label: '휴대용', start: mobileStartDate, end: mobileEndDate },
  }
  const periods = receiptType
    ? sidesOf(receiptType).map((side) => own[side])
    : [{ label: '사용기간', start: startDate, end: endDate }]
  return periods.filter(({ start, end }) => start && end)
}

/** The first period as text. */
export function periodText(claim: OxygenClaimForm): string {
  const [period] = usagePeriods(claim)
  return period ? $format.period(period.start, period.end) : '-'
}

/** Whether a claim covers a day of the chosen year and month. A month without a year matches every year. */
export function isPatientInFilterRange(row: OxygenPatientRow, { year, month }: MonthChoice): boolean {
  if (!year && !month) return true
  const two = String(month).padStart(2, '0')
  const overlaps = ({ start, end }: Period, ofYear: number) =>
    start <= (month ? monthEnd(`${ofYear}-${two}-01`) : `${ofYear}-12-31`) &&
    end >= `${ofYear}-${month ? two : '01'}-01`
  return usagePeriods(row).some((period) => {
    if (year) return overlaps(period, year)
    const [first, last] = [period.start, period.end].map((day) => Number(day.slice(0, 4)))
    // In a long period, every month occurs in the first two years.
    return [first, first + 1, last].some((ofYear) => ofYear <= last && overlaps(period, ofYear))
  })
}

export type ClaimChoice = List<OxygenPatientRow, MonthChoice & { receiptType: string; kind: string }>

/**
 * A selection of claims for `ClaimPicker`. At first all claims of the initial filter are selected. Hidden claims keep their
 * selection, but `selected` contains only visible ones.
 */
export function useClaimChoice(
  rows: () => readonly OxygenPatientRow[],
  { year, month }: MonthChoice,
  kindOf: (row: OxygenPatientRow) => string,
): ClaimChoice {
  const list = useList({
    key: 'id',
    rows,
    filter: { year, month, receiptType: '', kind: '' },
    where: (row: OxygenPatientRow, filter) =>
      isPatientInFilterRange(row, filter) &&
      (!filter.receiptType || row.receiptType === filter.receiptType) &&
      (!filter.kind || kindOf(row) === filter.kind),
    searchIn: ({ displayName }) => [displayName],
    ticks: 'found',
  })
  list.selected = [...list.found]
  return list
}
