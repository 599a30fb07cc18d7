import type { RentalHistoryEntry } from '@bridge/server'
import { addDays, addMonths, dayOf } from '@/core/text/days'
import { matchAccounts, paymentStatusOf, rentalAccountPayments, type CustomerAccounts } from '@/payments'
import { extendedTo } from './extension'

/** A numbered period of a rental, built from its history, or a payment that belongs to none. */
export interface RentalPeriod {
  number: number
  /** "YYYY-MM-DD" */
  start: string
  /** "" for a payment without a period. */
  end: string
  /** The extension that opened it; the first period has none. */
  extension: RentalHistoryEntry | null
  /** The entry with its payment. */
  payment: RentalHistoryEntry | null
  /** Payment status, or "" without a payment. */
  status: string
  memos: RentalHistoryEntry[]
}

const DAY_MS = 86_400_000
const midnight = (day: string) => Date.parse(`${day}T00:00:00+09:00`)
const dayAt = (moment: number) => dayOf(new Date(moment).toISOString())

/** Times without a zone are Korean. */
export function momentOf({ date, created_at }: RentalHistoryEntry): number {
  const text = String(date || created_at || '')
    .trim()
    .replace(' ', 'T')
  const time = text.length === 10 ? `${text}T00:00:00` : text
  return Date.parse(/(Z|[+-]\d\d:?\d\d)$/i.test(time) ? time : `${time}+09:00`)
}

/** The server may store no milliseconds. */
const secondOf = (entry: RentalHistoryEntry) => Math.floor(momentOf(entry) / 1000)

const DEFAULT_DAYS = 30
/** Days of an extension: from the text of the program itself, else the first number of days in the memo. */
export function extendedDays(memo: string | null | undefined): number {
  const text = /^.*(?=연장되어)/.exec(memo ?? '')?.[0] ?? memo ?? ''
  return Number(/(\d+)일/.exec(text)?.[1]) || DEFAULT_DAYS
}

/** The day from which an extension of the program itself counts, "" for others. */
export function extendedFrom(memo: string | null | undefined): string {
  const end = extendedTo(memo)
  const months = /(\d+)개월 연장되어/.exec(memo ?? '')?.[1]
  return end && (months ? addMonths(end, -Number(months)) : addDays(end, -extendedDays(memo)))
}

export const amountOf = ({ payment_amount }: RentalHistoryEntry): number =>
  Math.trunc(Number(payment_amount)) || 0

const isPaidWith = ({ payment_type, payment_amount }: RentalHistoryEntry) =>
  Boolean(payment_type && payment_amount)

/**
 * The periods of a rental, newest first. Every extension opens one. A payment belongs to one period only: that of an extension with
 * the same date, else the one in which it was made, else the nearest within a week. Further payments follow the periods.
 */
export function rentalPeriods(
  entries: readonly RentalHistoryEntry[],
  rental: { start: string; end: string },
  customer: CustomerAccounts = { rows: [], others: [] },
): RentalPeriod[] {
  if (!entries.length) return []
  const ofType = (type: string) =>
    entries
      .filter((entry) => entry.type === type)
      .sort((one, other) => momentOf(one) - momentOf(other) || one.num - other.num)
  const extensions = ofType('연장')
  const free = new Set(ofType('결제'))
  /** Payments that were added to an extension. */
  const added = new Map<RentalHistoryEntry, RentalHistoryEntry>()
  for (const extension of extensions.filter((entry) => !isPaidWith(entry))) {
    const payment = [...free].find((entry) => secondOf(entry) === secondOf(extension))
    if (payment && free.delete(payment)) added.set(extension, payment)
  }
  const accounts = new Map(
    [...matchAccounts(rentalAccountPayments(entries), customer)].map(([{ id }, row]) => [id, row]),
  )
  const periods: RentalPeriod[] = []

  const add = (period: Omit<RentalPeriod, 'status' | 'number'>) => {
    const { payment } = period
    if (payment) free.delete(payment)
    const stored = payment?.payment_status ?? ''
    // A status set by staff stays.
    const isOpen = payment?.payment_type === '가상계좌' && ['', '대기'].includes(stored)
    const account = isOpen && accounts.get(payment.num)
    const status = account ? paymentStatusOf(account) : isOpen ? '대기' : stored
    periods.push({ ...period, status, number: periods.length + 1 })
  }

  const startOf = ({ memo }: RentalHistoryEntry) => midnight(extendedFrom(memo))
  let end = NaN
  if (rental.start && rental.end) {
    const until = extensions.length ? momentOf(extensions[0]) : Infinity
    const isIn = (entry: RentalHistoryEntry) =>
      momentOf(entry) >= midnight(rental.start) && momentOf(entry) < until
    end = extensions.length ? startOf(extensions[0]) || until : midnight(rental.end)
    add({
      start: rental.start,
      end: dayAt(end),
      extension: null,
      payment: [...free].find(isIn) ?? null,
      memos: entries.filter((entry) => entry.type !== '연장' && isIn(entry) && entry.memo?.trim()),
    })
  }
  for (const extension of extensions) {
    const opened = momentOf(extension)
    const start = startOf(extension) || (Number.isNaN(end) ? opened : end)
    end = midnight(extendedTo(extension.memo)) || start + extendedDays(extension.memo) * DAY_MS
    const distance = (entry: RentalHistoryEntry) => Math.abs(momentOf(entry) - opened)
    const isInside = (entry: RentalHistoryEntry) => momentOf(entry) >= opened && momentOf(entry) <= end
    const near = [...free]
      .filter((entry) => distance(entry) <= 7 * DAY_MS)
      .sort((one, other) => distance(one) - distance(other))
    add({
      start: dayAt(start),
      end: dayAt(end),
      extension,
      payment: isPaidWith(extension)
        ? extension
        : (added.get(extension) ?? [...free].find(isInside) ?? near[0] ?? null),
      memos: extension.memo?.trim() ? [extension] : [],
    })
  }
  periods.reverse()
  for (const payment of [...free].filter(amountOf)) {
    for (const period of periods) period.memos = period.memos.filter((entry) => entry !== payment)
    const memos = payment.memo?.trim() ? [payment] : []
    add({ start: dayAt(momentOf(payment)), end: '', extension: null, payment, memos })
  }
  return periods
}
