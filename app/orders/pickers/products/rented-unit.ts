/*
 * Builds the HTML that tells who rents an oxygen concentrator, for how long, and what happened to
 * it lately. `rentedHtml` joins the renter's name with the results of `rentalPeriod` and
 * `historyHtml`, each of which is empty if there is nothing to show. Names, kinds and notes pass
 * through `escapeHtml` before they enter the markup.
 */
import type { OxygenDevice, OxygenHistoryEntry } from '@bridge/server'
import { $format, escapeHtml } from '@/core'
import { textOf } from '@/core/order/order-record'
import type { StockRow } from './stock-row'

export const unitNumberOf = (row: StockRow): string => textOf(row.bcode || row.code)

/** Start and end of the rental, "2026. 1. 5. ~ 2027. 1. 4."; empty unless both are known. */
export function rentalPeriod(unit: Omit<OxygenDevice, 'num'>): string {
  // Drops days that are no dates, so two results mean that both ends are known. `T00:00` without a
  // zone is local midnight, which keeps the day from shifting.
  const shown = (days: (string | null | undefined)[]) =>
    days
      .map((day) => new Date(`${$format.dateString(day)}T00:00`))
      .filter((date) => !Number.isNaN(date.getTime()))
      .map((date) => date.toLocaleDateString('ko-KR'))
  const ends = [
    shown([unit.rental_start, unit.rental_end]),
    shown([unit.oxy_rental_start, unit.oxy_rental_end]),
  ]
  // The first complete pair wins; a start from one pair is never joined with an end from the
  // other.
  return ends.find((days) => days.length === 2)?.join(' ~ ') ?? ''
}

const OXYGEN_HISTORY_PREVIEW_LIMIT = 8

const brandBold = (text: unknown) => `<b style="color:var(--brand)">${escapeHtml(text)}</b>`

/** The latest events of the unit; empty without entries. */
export function historyHtml(entries: OxygenHistoryEntry[], unit: OxygenDevice): string {
  if (!entries.length) return ''
  const [name, number] = [textOf(unit.oxy_name), textOf(unit.oxy_number)]
  const title = [name && number ? `${name} (${number})` : name || number, '최근 기기 이력']
  // Takes entries from the front without sorting, so the caller has to pass the newest first.
  const lines = entries.slice(0, OXYGEN_HISTORY_PREVIEW_LIMIT).map((entry) => {
    const kind = [entry.history_type, entry.category].filter(Boolean).join(' · ') || '-'
    const customer = entry.customer_name ? `<b>${escapeHtml(entry.customer_name)}</b>` : ''
    const parts = [$format.dateString(entry.created_at), brandBold(kind), customer, escapeHtml(entry.notes)]
    return `<div style="padding:5px 0;border-top:1px solid var(--border)">${parts.filter(Boolean).join(' ')}</div>`
  })
  // 12 entries leave 4 for the closing note; with eight or fewer the note stays empty.
  const more = entries.length - lines.length
  const rest = more > 0 ? `외 ${more}건은 산소발생기 이력에서 볼 수 있습니다.` : ''
  return (
    '<div style="margin-top:16px;padding:10px 14px;border-radius:8px;background:var(--bg-soft);font-size:var(--font-base);text-align:left">' +
    `<b>${escapeHtml(title.filter(Boolean).join(' '))}</b>` +
    `<div style="max-height:200px;margin-top:6px;overflow-y:auto">${lines.join('')}</div>` +
    `<small style="color:var(--text-sub)">${rest}</small></div>`
  )
}

export function rentedHtml(unit: OxygenDevice, history: OxygenHistoryEntry[]): string {
  const period = rentalPeriod(unit)
  return (
    `<p style="margin:0">해당 산소발생기는 이미 ${brandBold(unit.oxy_rental_name)}님이 대여 중입니다.</p>` +
    (period ? `<p style="margin:4px 0 0;color:var(--text-sub)">(대여기간: ${period})</p>` : '') +
    historyHtml(history, unit)
  )
}
