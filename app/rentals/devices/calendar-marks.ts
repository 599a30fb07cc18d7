import type { OxygenHistoryEntry, OxygenSchedule } from '@bridge/server'
import { addDays, dayOf } from '@/core/text/days'

/** Marks in the calendar of a device: strips for periods, rings for events. Days are "YYYY-MM-DD". */

export const RENTAL_PERIOD = '대여기간'
export const MARK_COLOURS: Record<string, string> = {
  [RENTAL_PERIOD]: '#0f4c5c',
  입원: '#f472b6',
  기타: '#3b82f6',
  회수: '#ef4444',
  사망: '#8b5cf6',
  재개: '#10b981',
}
const LANES = [RENTAL_PERIOD, '입원', '기타']

/** Both ends are included. */
interface Period {
  kind: string
  start: string
  end: string
}

interface Strip {
  kind: string
  /** 0 is the highest of three. */
  lane: number
  isStart: boolean
  isEnd: boolean
}

type Marked = Pick<OxygenSchedule, 'schedule_type' | 'start_date' | 'end_date'>
const isPoint = ({ schedule_type }: Marked) => schedule_type === '회수' || schedule_type === '사망'

/** An admission without an end lasts until today; anything else without one is a single day. */
function periodOf(schedule: Marked, today: string): Period {
  const { schedule_type: kind, start_date, end_date } = schedule
  const start = dayOf(start_date)
  return { kind, start, end: dayOf(end_date) || (kind === '입원' ? today : start) }
}

/** Joins adjacent and overlapping periods of one kind. */
export function periodsOf(
  rental: Omit<Period, 'kind'>,
  schedules: readonly Marked[],
  today: string,
): Period[] {
  const all = [
    { kind: RENTAL_PERIOD, start: rental.start, end: rental.end || rental.start },
    ...schedules.filter((schedule) => !isPoint(schedule)).map((schedule) => periodOf(schedule, today)),
  ].filter(({ start, end }) => start && start <= end)
  const joined: Period[] = []
  const open = new Map<string, Period>()
  for (const period of all.sort((one, other) => (one.start < other.start ? -1 : 1))) {
    const last = open.get(period.kind)
    if (last && period.start <= addDays(last.end, 1)) {
      if (period.end > last.end) last.end = period.end
      continue
    }
    joined.push(period)
    open.set(period.kind, period)
  }
  return joined
}

export const stripsOn = (day: string, periods: readonly Period[]): Strip[] =>
  periods
    .filter(({ start, end }) => start <= day && day <= end)
    .map(({ kind, start, end }) => ({
      kind,
      lane: LANES.includes(kind) ? LANES.indexOf(kind) : 2,
      isStart: day === start,
      isEnd: day === end,
    }))
    .sort((one, other) => one.lane - other.lane)

/** Kinds of events by day, each once. The last one is drawn on top. */
export function ringsOf(
  schedules: readonly Marked[],
  history: readonly OxygenHistoryEntry[],
): Map<string, string[]> {
  const found = new Map<string, string[]>()
  const mark = (kind: string, day: string) => {
    const kinds = found.get(day) ?? []
    if (day && !kinds.includes(kind)) found.set(day, [...kinds, kind])
  }
  for (const schedule of schedules.filter(isPoint)) mark(schedule.schedule_type, dayOf(schedule.start_date))
  for (const { history_type, created_at } of history) {
    if (history_type === '회수' || history_type === '재개') mark(history_type, dayOf(created_at))
  }
  return found
}
