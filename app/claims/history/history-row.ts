import { amountOf } from '@bridge/imports/numbers'
import type { ClaimTab, CrawledClaimRecord } from '@bridge/index'
import { $format } from '@/core'
import type { DateSpan } from '@/core/text/date-text'
import { dayOf } from '@/core/text/days'

/** The tabs of the claim history; "monthly" shows amounts instead of rows. */
export type HistoryTab = ClaimTab | 'monthly'

export const HISTORY_TABS: readonly { key: HistoryTab; label: string; feature?: string }[] = [
  { key: 'claim-list', label: '청구위임내역' },
  { key: 'oxygen', label: '산소발생기 청구내역' },
  { key: 'prosthetic', label: '보장구 청구내역', feature: 'assistive' },
  { key: 'diabetes', label: '당뇨 청구내역', feature: 'diabetes' },
  { key: 'monthly', label: '월별 청구금액' },
]

/** A row of the claim history. Dates are "YYYY-MM-DD", or the original text if it is no date. */
export interface HistoryRow {
  /** Id on our server; empty for a row that is not stored yet. */
  id: string
  status: string
  claimDate: string
  name: string
  /** Resident number, partly masked by the insurer. */
  number: string
  benefit: string
  start: string
  end: string
  amount: string | number
  reason: string
  paidOn: string
  branch: string
  /** Name of the assistive device. */
  item: string
  bank: string
  account: string
  holder: string
  phone: string
}

/** "2024. 3. 5." or "20240305" → "2024-03-05" */
function dateIn(value: string | number): string {
  const text = String(value).trim()
  return dayOf(text.replace(/([./-]) +/g, '$1')) || text
}

/** Looked-up rows have the portal's column names, stored rows may have ours. */
export function historyRow(record: CrawledClaimRecord): HistoryRow {
  const first = (...keys: string[]) =>
    keys.map((key) => record[key]).find((value) => String(value ?? '').trim()) ?? ''
  const text = (...keys: string[]) => String(first(...keys)).trim()
  const date = (...keys: string[]) => dateIn(first(...keys))
  return {
    id: text('id'),
    status: text('claim_status', '처리상태'),
    claimDate: date('claim_date', '접수일자', '접수입력일자'),
    name: text('patient_name', '수진자명'),
    number: text('patient_number', '수진자주민번호'),
    benefit: text('benefit_type', '요양비종류'),
    start: date('start_date', '위임동의시작일', '사용시작일'),
    end: date('end_date', '위임동의종료일', '사용종료일'),
    amount: first('amount', '지급금액'),
    reason: text('reject_reason', '보류반려사유', '지급취소반송사유'),
    paidOn: date('payment_date', '최종지급일'),
    branch: text('branch_name', '처리지사', 'branch_area'),
    item: text('assistance_device_name'),
    bank: text('financial_institution', '금융기관'),
    account: text('account_number', '계좌번호'),
    holder: text('account_holder', '예금주성명'),
    phone: text('phone', '연락처'),
  }
}

export const isDay = (text: string) => /^\d{4}-\d{2}-\d{2}$/.test(text)

/** "2024-03-05" → "2024. 03. 05."; other text stays as it is. */
export const formatClaimDate = (date: string): string =>
  isDay(date) ? `${date.replaceAll('-', '. ')}.` : date || '-'

const koreanTime = new Intl.DateTimeFormat('ko-KR', {
  timeZone: 'Asia/Seoul',
  hourCycle: 'h23',
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
})

/** "2025. 01. 05. 14:03", in Korean time. Times without a zone are Korean already. */
export function formatKstDateTime(value: string | Date | null | undefined): string {
  if (!value) return '-'
  const isKorean = typeof value === 'string' && /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d(:\d\d)?$/.test(value)
  const time = new Date(isKorean ? `${value.replace(' ', 'T')}+09:00` : value)
  return Number.isNaN(time.getTime()) ? String(value) : koreanTime.format(time)
}

export function formatClaimAmount(value: string | number): string {
  const won = amountOf(value)
  return won === null ? String(value).trim() || '-' : $format.won(won)
}

type StatusFilter = 'all' | 'pending' | 'approved' | 'rejected' | 'unavailable'

export const STATUS_FILTERS: readonly { value: StatusFilter; label: string }[] = [
  { value: 'all', label: '전체' },
  { value: 'pending', label: '대기' },
  { value: 'approved', label: '승인' },
  { value: 'rejected', label: '반려' },
  { value: 'unavailable', label: '지급불가' },
]
const STATUS_WORDS: Record<StatusFilter, RegExp> = {
  all: /^/,
  pending: /대기|접수|처리중|검토중|보류/,
  approved: /승인|완료|지급/,
  rejected: /반려|제한|반송|취소/,
  unavailable: /지급불가/,
}

/** Shared by the four lists. */
export interface HistoryFilter {
  status: StatusFilter
  name: string
  /** Ignored unless both ends are set. */
  days: DateSpan
}

export function passesFilter(
  row: HistoryRow,
  { status, name, days: { start, end } }: HistoryFilter,
): boolean {
  const { claimDate } = row
  const isInTime = !start || !end || (isDay(claimDate) && claimDate >= start && claimDate <= end)
  return (
    isInTime && STATUS_WORDS[status].test(row.status) && row.name.toLowerCase().includes(name.toLowerCase())
  )
}

/** A stored list can also contain claims of other kinds. */
export const isShownIn = (tab: ClaimTab, { benefit }: HistoryRow): boolean =>
  tab === 'oxygen' ? /산소|O2/.test(benefit) : tab === 'diabetes' ? /당뇨|연속혈당/.test(benefit) : true
