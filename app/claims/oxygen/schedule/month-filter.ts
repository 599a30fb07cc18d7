import { sidesOf } from '../sides'

/** The year and the month of a board, as its selects hold them; "" for any. */
export interface MonthFilter {
  year: string | number
  month: string | number
}

interface Starts {
  receiptType: string
  homeStartDate: string
  mobileStartDate: string
  startDate: string
}

function isStartIn(day: string, { year, month }: MonthFilter): boolean {
  if (!day) return false
  const [ownYear, ownMonth] = day.split('-').map(Number)
  return (!year || ownYear === Number(year)) && (!month || ownMonth === Number(month))
}

/** A claim belongs to the month in which a use that it covers begins, however long that lasts. */
export function isPatientInSelectedMonth(claim: Starts, filter: MonthFilter): boolean {
  if (!filter.year && !filter.month) return true
  if (!claim.receiptType) return isStartIn(claim.startDate, filter)
  return sidesOf(claim.receiptType).some((side) => isStartIn(claim[`${side}StartDate`], filter))
}

/** Whether a period is shown while the board is filtered; one without a beginning always is. */
export const isDateRangeInFilteredMonth = (start: string, filter: MonthFilter): boolean =>
  !start || isStartIn(start, filter)
