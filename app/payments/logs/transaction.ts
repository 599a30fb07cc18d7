/*
 * Turns the rows of the bank and card logs into the shapes the lists work with, and handles their
 * times and periods. Missing values become empty text or 0, so later code needs no null checks.
 * Times stay as received in the rows; `minuteOf` brings them into one form whenever they are shown
 * or compared with a period.
 */
import type { BankLogRow, CardLogRow } from '@bridge/server'
import { dateTimeTextFormatter } from '@/core'
import { addDays, monthStart } from '@/core/text/days'

/** A transaction on a bank account of the company. */
export interface BankTransaction {
  /** "YYYYMMDDHHmmss" */
  transactionDate: string
  withdrawalAmount: number
  depositAmount: number
  balance: number
  transType: string
  transRemark1: string
  transOffice: string
  transactionMemo: string
  transRefKey: string
  bankAccountNum: string
}

/**
 * Missing, empty or unreadable values become 0: "12000" gives 12000, but "12,000" gives 0.
 */
const won = (value: unknown) => Number(value) || 0

export const transformBackendData = (rows: readonly BankLogRow[]): BankTransaction[] =>
  rows.map((row) => ({
    transactionDate: row.TransDT ?? '',
    withdrawalAmount: won(row.Withdraw),
    depositAmount: won(row.Deposit),
    balance: won(row.Balance),
    transType: row.TransType ?? '',
    transRemark1: row.TransRemark1 ?? '',
    transOffice: row.TransOffice ?? '',
    transactionMemo: row.Memo ?? '',
    transRefKey: row.TransRefKey ?? '',
    bankAccountNum: row.BankAccountNum ?? '',
  }))

/** A transaction of a company card. */
export interface CardApproval {
  useDate: string
  useAmount: number
  installmentMonths: string
  approvalNumber: string
  /** Identifies the row when its memo is saved. */
  useKey: string
  merchantName: string
  cardType: string
  cardNumber: string
  memo: string
  /**
   * Is 'purchase' when the service names no type.
   */
  transactionType: string
}

/**
 * For 'UseDate' the helper tries `UseDate` first and then `useDate`. It uses `||`, so an empty
 * value under the first name also falls through to the second.
 */
export const transformCardBackendData = (rows: readonly CardLogRow[]): CardApproval[] =>
  rows.map((row) => {
    /** Field names of the service begin with a capital or a small letter. */
    const text = (name: string) => String(row[name] || row[name[0].toLowerCase() + name.slice(1)] || '')
    // `useKey` falls back to the approval number, so the two being equal marks a row that came
    // without a key of its own.
    return {
      useDate: text('UseDate'),
      useAmount: won(text('UseAmount')),
      installmentMonths: text('InstallmentMonths'),
      approvalNumber: text('ApprovalNumber'),
      useKey: text('UseKey') || text('ApprovalNumber'),
      merchantName: text('MerchantName'),
      cardType: text('CardType'),
      cardNumber: text('CardNumber'),
      memo: text('Memo'),
      transactionType: text('TransactionType') || 'purchase',
    }
  })

/** "20240315093000" → "2024-03-15 09:30"; "" for an unreadable time. */
function minuteOf(text: string): string {
  // Only exactly 14 digits match; the seconds must be there but are dropped. Other text is left to
  // the Date parser.
  const digits = /^(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)\d\d$/.exec(text)
  if (digits) return `${digits.slice(1, 4).join('-')} ${digits.slice(4, 6).join(':')}`
  return dateTimeTextFormatter.stringify(new Date(text))
}

/** "2024.03.15 09:30" */
export const formatTransactionDateTime = (text: string): string =>
  minuteOf(text).replaceAll('-', '.') || text || '-'

/** An incomplete period includes every day. */
export const isWithin = (text: string, { start, end }: { start: string; end: string }): boolean => {
  if (!start || !end) return true
  // Only the day is compared, so "2024-03-31 23:59" still lies within a period ending on
  // "2024-03-31". An unreadable time has no day and is outside any complete period.
  const day = minuteOf(text).slice(0, 10)
  return !!day && day >= start && day <= end
}

/** The initial period of a log. */
export const monthUntil = (today: string) => ({ start: monthStart(today), end: today })

/**
 * Returns a function, so the day is worked out from the `today` given at the time of use:
 * `back(7)` turns "2024-03-15" into "2024-03-08".
 */
const back = (days: number) => (today: string) => addDays(today, -days)
/**
 * Months count as 30 days each, not as calendar months.
 */
export const LOG_PERIODS = {
  당일: back(0),
  전일: back(1),
  '3일': back(3),
  '1주': back(7),
  '15일': back(15),
  '1개월': back(30),
  '3개월': back(90),
  '6개월': back(180),
}
