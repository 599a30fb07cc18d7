import { readonly, ref, watch, type Ref } from 'vue'
import type { DateSpan } from './date-text'
import { todayInKorea } from './format'

const day = ref(todayInKorea())
setInterval(() => (day.value = todayInKorea()), 15_000)

/** The current day in Korea, "YYYY-MM-DD". It changes at midnight, also on an open page. */
export const today = readonly(day)

/** If `choice` is the current month ("YYYY-MM"), it becomes the next one at the end of the month. */
export const followMonth = (choice: { month: string }) =>
  watch(today, (now, before) => {
    if (choice.month === before.slice(0, 7)) choice.month = now.slice(0, 7)
  })

/** Does the same for the current year. */
export const followYear = (choice: { year: number }) =>
  watch(today, (now, before) => {
    if (choice.year === Number(before.slice(0, 4))) choice.year = Number(now.slice(0, 4))
  })

/** A list's default date range on a day. It may depend on the shown range, `span`. */
type DefaultRange = (today: string, span?: DateSpan) => DateSpan

const isSame = (one: DateSpan, other: DateSpan) => one.start === other.start && one.end === other.end

/** If `span` was the default range on the day `before`, returns the default on the day `now`. A chosen range stays. */
export const updateDefaultRange = (
  span: DateSpan,
  defaultRange: DefaultRange,
  now: string,
  before: string,
): DateSpan => (isSame(span, defaultRange(before, span)) ? defaultRange(now, span) : span)

/**
 * The date range of a list. A default range follows the calendar, on an open page and when the range `stored` by an
 * earlier start is restored. `reload` is called after a change on an open page.
 */
export function useDateRange(
  defaultRange: DefaultRange,
  reload?: () => unknown,
  stored: Partial<DateSpan> & { lastVisit?: number } = {},
): Ref<DateSpan> {
  const { start, end } = defaultRange(todayInKorea())
  const span = ref({ start: stored.start ?? start, end: stored.end ?? end })
  const follow = (now: string, before: string) =>
    (span.value = updateDefaultRange(span.value, defaultRange, now, before))
  if (stored.lastVisit) follow(todayInKorea(), todayInKorea(new Date(stored.lastVisit)))
  watch(today, (now, before) => {
    const shown = span.value
    if (!isSame(follow(now, before), shown)) void reload?.()
  })
  return span
}
