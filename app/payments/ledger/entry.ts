/*
 * Carries a ledger entry from an empty or stored state through the form to the server. `newEntry`
 * and `typedEntry` build the form's version, in which no field is undefined; `entryFaults` checks
 * that version field by field; `sentEntry` then turns the amount into a number and trims the memo.
 * Each check gives a message or an empty string, so a caller can test the result for truth.
 * Today's date and the stored amount are passed in, and nothing is remembered between calls.
 */
import type { DepositEntry, DepositFields } from '@bridge/server'
import { $format } from '@/core'
import { isDateText, monthTextFormatter } from '@/core/text/date-text'
import { AMOUNT_TOO_HIGH, MAX_WON } from '@/core/text/money'

/**
 * The order here is also the order in which `totalText` lists its sums.
 */
export const DEPOSIT_TYPES = ['입금', '출금'] as const
const DEPOSIT_STATUSES = ['대기', '완료'] as const
export const DEPOSIT_METHODS = ['무통장', 'CMS', '카드', '현금', '기타'] as const
export const DEPOSIT_MEMO_MAX_LENGTH = 200

/** An entry in a form: method and amount may still be empty. */
export type TypedEntry = Omit<DepositFields, 'method' | 'amount'> & {
  /**
   * The empty string stands for "not chosen yet"; it is not among `DEPOSIT_METHODS`, so
   * `entryFaults` reports it.
   */
  method: DepositFields['method'] | ''
  amount: number | null
}

/** "입금 완료" */
export const depositStatusText = ({ type, status }: Partial<Pick<DepositFields, 'type' | 'status'>>) =>
  [type, status].filter(Boolean).join(' ')

/** "입금 대기" and "입금 완료", or the same for "출금". */
export const statusOptions = (type: DepositFields['type']) =>
  DEPOSIT_STATUSES.map((status) => ({ value: status, label: depositStatusText({ type, status }) }))

/**
 * The billing month starts as the month of `today`: "2026-01-05" gives "2026-01".
 */
export const newEntry = (today: string): TypedEntry => ({
  type: '입금',
  status: '대기',
  paidAt: today,
  method: '',
  billingMonth: today.slice(0, 7),
  amount: null,
  memo: '',
})

/**
 * An empty type or status falls back to the default too, while the other fields replace only null
 * and undefined. An amount of 0 therefore stays 0 and is reported as too small, not as missing.
 */
export const typedEntry = (entry: Partial<DepositEntry>): TypedEntry => ({
  type: entry.type || '입금',
  status: entry.status || '대기',
  paidAt: entry.paidAt ?? '',
  method: entry.method ?? '',
  billingMonth: entry.billingMonth ?? '',
  amount: entry.amount ?? null,
  memo: entry.memo ?? '',
})

const isOneOf = (known: readonly string[], value: unknown) => known.includes(value as string)

/**
 * The amount is checked as text, so null and blank input both count as missing. The order matters:
 * the later comparisons rely on a finite, positive whole number.
 */
function amountFault(amount: number | null, stored: number): string {
  const text = String(amount ?? '').trim()
  if (!text) return '입금액을 입력해주세요.'
  if (!Number.isFinite(Number(text)) || Number(text) <= 0) return '입금액은 0보다 큰 숫자여야 합니다.'
  if (!Number.isInteger(Number(text))) return '입금액은 원 단위 정수로 입력해주세요.'
  // An amount above the limit passes only if it equals `stored`. The default of 0 can never match,
  // because amounts of 0 or less have returned above.
  return Number(text) > MAX_WON && Number(text) !== stored ? AMOUNT_TOO_HIGH : ''
}

/**
 * The days are compared as text, which works because year, month and day come in that order with
 * leading zeros: "2026-01-06" > "2026-01-05". Today itself is allowed.
 */
function dayFault(day: string, today: string): string {
  if (!isDateText(day)) return '입금일자를 선택해주세요.'
  return day > today ? '입금일자는 오늘보다 뒤일 수 없습니다.' : ''
}

/** Errors of the fields, in the order of the form. An amount that is `stored` already can stay. */
export const entryFaults = (entry: TypedEntry, today: string, stored = 0) => ({
  type: isOneOf(DEPOSIT_TYPES, entry.type) ? '' : '구분을 선택해주세요.',
  status: isOneOf(DEPOSIT_STATUSES, entry.status) ? '' : '입출금 상태를 선택해주세요.',
  paidAt: dayFault(entry.paidAt, today),
  method: isOneOf(DEPOSIT_METHODS, entry.method) ? '' : '입금방법을 선택해주세요.',
  billingMonth: isDateText(entry.billingMonth, monthTextFormatter) ? '' : '청구월을 선택해주세요.',
  amount: amountFault(entry.amount, stored),
  memo: entry.memo.trim().length > DEPOSIT_MEMO_MAX_LENGTH ? '메모는 200자 이내로 입력해주세요.' : '',
})

/** The first error, or "". */
export const validateDepositEntry = (entry: TypedEntry, today: string): string =>
  Object.values(entryFaults(entry, today)).find(Boolean) ?? ''

/** Totals of the lines, separately for "입금" and "출금". */
export function totalText(lines: readonly Pick<TypedEntry, 'type' | 'amount'>[]): string {
  // Only types that occur get a sum, so no lines give an empty string. Lines of 입금 5000, 입금 7000
  // and 출금 3000 give "입금 합계 12,000원 · 출금 합계 3,000원".
  const types = DEPOSIT_TYPES.filter((type) => lines.some((line) => line.type === type))
  const sums = types.map((type) => {
    // Lines of the other type and amounts that are empty or unreadable add 0, so one unfinished
    // line cannot turn the sum into NaN.
    const amounts = lines.map((line) => (line.type === type && Number(line.amount)) || 0)
    return `합계 ${$format.won(amounts.reduce((sum, amount) => sum + amount, 0))}`
  })
  return types.length === 1 ? sums[0] : types.map((type, at) => `${type} ${sums[at]}`).join(' · ')
}

/** A valid entry as the server expects it. */
export const sentEntry = ({ type, status, paidAt, method, billingMonth, amount, memo }: TypedEntry) =>
  ({ type, status, paidAt, method, billingMonth, amount: Number(amount), memo: memo.trim() }) as DepositFields

/** Assigns errors of the server, such as "2번째 줄: ...", to their lines. */
export function rowErrorsOf<Row>(
  texts: readonly string[],
  rows: readonly Row[],
): { row: Row; reason: string }[] {
  return texts.flatMap((text) => {
    // Text without a line number leaves `number` undefined; the index becomes NaN, no row is found
    // and the text is dropped from the result. The `s` flag lets a reason run over several lines.
    const [, number, reason] = /^(\d+)번째 줄:\s*(\S.*)$/s.exec(text) ?? []
    // The server counts from 1: "2번째 줄" belongs to `rows[1]`.
    const row = rows[Number(number) - 1]
    return row ? { row, reason } : []
  })
}
