import type { OxygenClaim } from '@bridge/server'

interface ClaimHistoryEntry {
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
export function claimHistory(records: readonly OxygenClaim[]): ClaimHistoryEntry[] {
  return records
    .map(({ num, status, home_count, mobile_count, start_date, end_date }) => ({
      id: num,
      maxCount: Math.max(countOf(home_count), countOf(mobile_count)),
      statusText: status || '-',
      prescriptionPeriod: start_date && end_date ? `${day(start_date)} ~ ${day(end_date)}` : '',
    }))
    .sort((one, other) => other.maxCount - one.maxCount)
}
