import { readonly, ref, watch, type Ref } from 'vue'
import type { DateSpan } from './date-text'
import { todayInKorea } from './format'

const day = ref(todayInKorea())
setInterval(() => (day.value = todayInKorea()), 15_000)

/** The Korean calendar day, "YYYY-MM-DD". It goes on at midnight, also on a page that stays open. */
export const today = readonly(day)

/** What shows the current month ("YYYY-MM") goes on with the next one when it stays open over the end of the month. */
export const followMonth = (choice: { month: string }) =>
  watch(today, (now, before) => {
    if (choice.month === before.slice(0, 7)) choice.month = now.slice(0, 7)
  })

/** The same for the current year. */
export const followYear = (choice: { year: number }) =>
  watch(today, (now, before) => {
    if (choice.year === Number(before.slice(0, 4))) choice.year = Number(now.slice(0, 4))
  })

/** The days that a list begins with on a day. Some go by what is shown: `span`. */
type UsualDays = (today: string, span?: DateSpan) => DateSpan

const isSame = (one: DateSpan, other: DateSpan) => one.start === other.start && one.end === other.end

/** What were the usual days at their time, as they are now; days that somebody chose stay. */
export const daysNow = (span: DateSpan, usual: UsualDays, now: string, before: string): DateSpan =>
  isSame(span, usual(before, span)) ? usual(now, span) : span

/**
 * The days that a list shows. They go on with the calendar, on a page that stays open as in what is `kept` until the next
 * start: else a new month would have nothing to show. `moved` reads the list again.
 */
export function useDateRange(
  usual: UsualDays,
  moved?: () => unknown,
  kept: Partial<DateSpan> & { lastVisit?: number } = {},
): Ref<DateSpan> {
  const { start, end } = usual(todayInKorea())
  const span = ref({ start: kept.start ?? start, end: kept.end ?? end })
  const follow = (now: string, before: string) => (span.value = daysNow(span.value, usual, now, before))
  if (kept.lastVisit) follow(todayInKorea(), todayInKorea(new Date(kept.lastVisit)))
  watch(today, (now, before) => {
    const shown = span.value
    if (!isSame(follow(now, before), shown)) void moved?.()
  })
  return span
}
