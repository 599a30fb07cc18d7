/*
 * Builds the tiles that show how far the oxygen claims have come, with the patients behind each
 * number. The week and the two month modes read the events of the claim calendar, which include
 * claims still to come; the mode 'all' reads the board's rows instead. Both sources are brought
 * into the same entry shape, so claimProgress can split and rate them alike. Today is passed in,
 * and nothing here reads the clock.
 */
import { addDays, monthEnd, monthStart } from '@/core/text/days'
import { memoize } from '@/core/memoize'
import type { StatTile, TileItem } from '../../board/StatTiles.vue'
import type { ClaimEvent } from '../schedule/claim-events'
import { formatSelectedDate, weekdayOf } from '../schedule/texts'
import { getClaimCountText, type OxygenPatientRow } from './patient-row'

/** Progress of the claims of a week, of a month, and of all claims. */

export const PROGRESS_MODES = [
  { key: 'all', label: '전체', title: '회수 건을 뺀 모든 청구 이력' },
  { key: 'thisMonth', label: '이번달', title: '이번 달 달력의 청구(청구 예정 포함)' },
  { key: 'lastMonth', label: '저번달', title: '지난달 달력의 청구(청구 예정 포함)' },
] as const
export type ProgressMode = (typeof PROGRESS_MODES)[number]['key']

interface PatientItem extends TileItem {
  row: OxygenPatientRow
}
type Tiles = StatTile<PatientItem>[]

/**
 * Both ends count. Dates are compared as text, which works only for the form YYYY-MM-DD with
 * leading zeros.
 */
const claimsBetween = (events: readonly ClaimEvent[], start: string, end: string) =>
  events.filter(({ type, date }) => type === 'oxygen' && date >= start && date <= end)

/** From Sunday to Saturday. */
export function weekTiles(events: readonly ClaimEvent[], today: string): Tiles {
  // Reading the date as UTC keeps the weekday independent of the computer's time zone. For
  // 2026-03-20, a Friday, five days are taken off, and the week runs from 03-15 to 03-21.
  const sunday = addDays(today, -new Date(`${today}T00:00Z`).getUTCDay())
  const claims = claimsBetween(events, sunday, addDays(sunday, 6))
  const itemsOf = (isMeant: (event: ClaimEvent) => boolean) =>
    claims.filter(isMeant).map(({ id, date, row }): PatientItem => {
      // Number drops leading zeros, so 2026-03-05 is shown as 3/5.
      const [, month, day] = date.split('-').map(Number)
      const sub = [`${month}/${day}(${weekdayOf(date)})`, row.receiptType].filter(Boolean).join(' · ')
      return { key: id, name: row.displayName, sub, row }
    })
  return [
    {
      key: 'week-completed',
      tone: 'green',
      label: '완료',
      title: '이번 주 청구완료',
      items: itemsOf(({ isCompleted }) => isCompleted),
    },
    {
      key: 'week-ready',
      tone: 'blue',
      label: '준비',
      title: '이번 주 청구준비',
      items: itemsOf(({ isCompleted, isFuture }) => !isCompleted && !isFuture),
    },
    {
      key: 'week-future',
      tone: 'amber',
      label: '예정',
      title: '이번 주 청구예정',
      items: itemsOf(({ isFuture }) => isFuture),
    },
  ]
}

/**
 * An entry carries its own state because rows and events tell completion differently.
 */
interface Entry extends PatientItem {
  isDone: boolean
}

/**
 * Made from a claim and not from an event, so the key is the claim's number and completion is read
 * from the status. Empty texts and the placeholder '-' are left out of the second line.
 */
const claimEntry = memoize((row: OxygenPatientRow): Entry => ({
  key: row.id,
  name: row.displayName,
  row,
  isDone: row.status === '청구완료',
  sub: [row.receiptType, getClaimCountText(row)].filter((text) => text && text !== '-').join(' '),
}))

function progressEntries(
  mode: ProgressMode,
  rows: readonly OxygenPatientRow[],
  events: readonly ClaimEvent[],
  today: string,
): Entry[] {
  // Returned claims are left out in this mode only; the month modes take the events as they are
  // given.
  if (mode === 'all') return rows.filter(({ isReturned }) => !isReturned).map(claimEntry)
  // The shift in months against today's month, used for both the first and the last day.
  const months = mode === 'lastMonth' ? -1 : 0
  return claimsBetween(events, monthStart(today, months), monthEnd(today, months)).map(
    ({ id, date, row, countLabel, isFuture, isCompleted }) => ({
      key: id,
      name: row.displayName,
      row,
      isDone: isCompleted,
      sub: [formatSelectedDate(date), countLabel, isFuture && '청구예정'].filter(Boolean).join(' · '),
    }),
  )
}

/**
 * Takes its parameters from progressEntries, so a change there reaches the callers through the
 * types.
 */
export function claimProgress(...about: Parameters<typeof progressEntries>): { rate: number; tiles: Tiles } {
  const items = progressEntries(...about)
  const done = items.filter(({ isDone }) => isDone)
  // Two of three claims give 67. Without claims the rate is 0, as the division would give NaN.
  return {
    rate: items.length ? Math.round((done.length / items.length) * 100) : 0,
    tiles: [
      { key: 'progress-done', tone: 'green', label: '완료', title: '청구완료', items: done },
      {
        key: 'progress-pending',
        tone: 'amber',
        label: '미완료',
        title: '미완료',
        items: items.filter(({ isDone }) => !isDone),
      },
      { key: 'progress-total', tone: 'slate', label: '전체', title: '전체', items },
    ],
  }
}
