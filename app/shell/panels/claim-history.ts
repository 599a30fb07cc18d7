/** An order's oxygen claim, as the server lists it. */
export interface ClaimRecord {
  num: number
  name?: string
  status?: string
  /** Such as "3차". */
  home_count?: string | null
  mobile_count?: string | null
  start_date?: string | null
  end_date?: string | null
}

export interface ClaimHistoryEntry {
  id: number
  maxCount: number
  statusText: string
  prescriptionPeriod: string
}

const countOf = (text: string | null | undefined) => parseInt(String(text ?? '').replace('차', ''), 10) || 0

const day = (text: string) =>
  new Date(text).toLocaleDateString('ko-KR', {
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    timeZone: 'Asia/Seoul',
  })

/** The claims of an order, the one with the highest count first. */
export function claimHistory(records: readonly ClaimRecord[]): ClaimHistoryEntry[] {
  return records
    .map(({ num, status, home_count, mobile_count, start_date, end_date }) => ({
      id: num,
      maxCount: Math.max(countOf(home_count), countOf(mobile_count)),
      statusText: status || '-',
      prescriptionPeriod: start_date && end_date ? `${day(start_date)} ~ ${day(end_date)}` : '',
    }))
    .sort((one, other) => other.maxCount - one.maxCount)
}
