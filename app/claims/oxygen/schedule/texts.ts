/*
 * Formats days given as YYYY-MM-DD as Korean text, taking the weekday in UTC.
 */
import { DATE_PICKER_LOCALE_KO as ko } from '@/core'

/** "3월 7일" */
export function monthDayText(day: string): string {
  // Number drops leading zeros, so "2025-03-07" gives month 3 and date 7.
  const [, month, date] = day.split('-').map(Number)
  return `${month}월 ${date}일`
}

/** "금" */
export const weekdayOf = (day: string): string => ko.weekdaysShort[new Date(`${day}T00:00Z`).getUTCDay()]

/** "3월 7일 (금)" */
export const formatSelectedDate = (day: string): string => `${monthDayText(day)} (${weekdayOf(day)})`
