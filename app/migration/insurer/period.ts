import { monthEnd, periodEnd } from '@/core/text/days'

/** Days are "YYYY-MM-DD". */
export interface Days {
  startDate: string
  endDate: string
}
/** The period to fetch: days, a year month by month, or a month from a row onwards. */
export type MigrationPeriodChoice =
  | ({ mode: 'days' } & Days)
  | { mode: 'year'; year: number; startMonth: number }
  | { mode: 'row'; year: number; month: number; startRowNumber: number }

/** Form fields. Each option uses its own. */
export interface PeriodEntry {
  option: 'custom' | 'month' | 'year' | 'customRow'
  startDate: string
  endDate: string
  /** "YYYY-MM" */
  month: string
  year: string
  /** "" for the whole year. */
  startMonth: string
  rowMonth: string
  startRow: string
}

export const twoDigits = (month: number | string) => String(month).padStart(2, '0')

/** The last possible end date: the insurer's site lists at most one month. */
export const oneMonthLimit = (startDate: string): string => periodEnd(startDate, 1)

export const daysOfMonth = (year: number | string, month: number | string): Days => {
  const startDate = `${year}-${twoDigits(month)}-01`
  return { startDate, endDate: monthEnd(startDate) }
}

/** The chosen period, or an error text. */
export function choiceOf(entry: PeriodEntry): MigrationPeriodChoice | string {
  const { option, startDate, endDate, month, year } = entry
  if (option === 'custom') {
    if (!startDate || !endDate) return '시작일과 종료일을 모두 선택해주세요.'
    if (endDate > oneMonthLimit(startDate))
      return '종료일은 시작일로부터 최대 1개월(하루 전)까지만 선택 가능합니다.'
    if (startDate > endDate) return '시작일이 종료일보다 늦을 수 없습니다.'
    return { mode: 'days', startDate, endDate }
  }
  if (option === 'month') {
    return month
      ? { mode: 'days', ...daysOfMonth(month.slice(0, 4), month.slice(5, 7)) }
      : '년월을 선택해주세요.'
  }
  if (option === 'year') {
    return year
      ? { mode: 'year', year: Number(year), startMonth: Number(entry.startMonth) || 1 }
      : '년도를 선택해주세요.'
  }
  const startRowNumber = parseInt(entry.startRow, 10)
  if (!year || !entry.rowMonth || !entry.startRow) return '년도, 월, 시작 행번호를 모두 입력해주세요.'
  if (!(startRowNumber >= 1)) return '시작 행번호는 1 이상의 숫자여야 합니다.'
  return { mode: 'row', year: Number(year), month: Number(entry.rowMonth), startRowNumber }
}

interface Month extends Days {
  month: number
}
/** The months of a year up to today. */
export function monthsOf(year: number, startMonth: number, today: string): Month[] {
  const last = today.startsWith(`${year}-`) ? Number(today.slice(5, 7)) : 12
  return Array.from({ length: Math.max(0, last - startMonth + 1) }, (_, at) => {
    const month = startMonth + at
    const { startDate, endDate } = daysOfMonth(year, month)
    const isThisMonth = today.slice(0, 7) === startDate.slice(0, 7)
    return { month, startDate, endDate: isThisMonth && today < endDate ? today : endDate }
  })
}

/** "3월, 5월~12월" */
export function monthNames(months: readonly number[]): string {
  const spans: [first: number, last: number][] = []
  for (const month of months) {
    const span = spans.at(-1)
    if (span?.[1] === month - 1) span[1] = month
    else spans.push([month, month])
  }
  return spans.map(([first, last]) => (first === last ? `${first}월` : `${first}월~${last}월`)).join(', ')
}

/** This year and the ten before it. */
export const yearOptions = (today: string) =>
  Array.from({ length: 11 }, (_, ago) => Number(today.slice(0, 4)) - ago).map((year) => ({
    value: String(year),
    label: `${year}년`,
  }))
export const MONTH_OPTIONS = Array.from({ length: 12 }, (_, at) => ({
  value: twoDigits(at + 1),
  label: `${at + 1}월`,
}))

/** Error texts of a closed browser. */
const MIGRATION_BROWSER_CLOSED_MESSAGES: readonly string[] = [
  ...['invalid session id', 'session deleted', 'not connected to DevTools', 'disconnected'],
  ...['chrome not reachable', 'no such window', 'target window already closed', 'web view not found'],
  ...['브라우저 연결이 끊어졌습니다', '브라우저가 닫힘'],
]
export const isClosedBrowser = (text: unknown): boolean =>
  MIGRATION_BROWSER_CLOSED_MESSAGES.some((message) => String(text ?? '').includes(message))
