/*
 * Turns the claims of an order into sorted entries with display texts. The newest start date
 * splits the claims into current and past ones, and the counts decide only within each group.
 */
import type { OxygenClaim } from '@bridge/server'

interface ClaimHistoryEntry {
  id: number
  maxCount: number
  statusText: string
  prescriptionPeriod: string
}

/**
 * "12차" gives 12; null, an empty text or one without a leading number gives 0.
 */
const countOf = (text: string | null | undefined) => parseInt(String(text ?? '').replace('차', ''), 10) || 0

const day = (text: string) =>
  new Date(text).toLocaleDateString('ko-KR', {
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    timeZone: 'Asia/Seoul',
  })

const highestOf = ({ home_count, mobile_count }: OxygenClaim) =>
  Math.max(countOf(home_count), countOf(mobile_count))

/** The claims of an order, highest count first. Counts can restart with a renewed prescription. */
export function claimHistory(records: readonly OxygenClaim[]): ClaimHistoryEntry[] {
  // Sorting as text finds the latest date only while dates are written year first, as in
  // "2026-11-23".
  const newest = records.map(({ start_date }) => start_date ?? '').sort()[records.length - 1]
  // A claim without a start date counts as current.
  const isPast = ({ start_date }: OxygenClaim) => Number(!!start_date && start_date < newest)
  return [...records]
    .sort((one, other) => isPast(one) - isPast(other) || highestOf(other) - highestOf(one))
    .map((record) => {
      const { num, status, start_date, end_date } = record
      return {
        id: num,
        maxCount: highestOf(record),
        statusText: status || '-',
        prescriptionPeriod: start_date && end_date ? `${day(start_date)} ~ ${day(end_date)}` : '',
      }
    })
}
