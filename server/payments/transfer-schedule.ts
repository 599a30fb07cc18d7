import { dayText, digitsOf, timeText } from '../engine'

const cutoffHour = 17
const isWeekday = (day: string) => ![0, 6].includes(new Date(`${day}T00:00:00Z`).getUTCDay())

/** The next or the previous weekday. */
function weekdayFrom(day: string, step: 1 | -1): string {
  let next = day
  do next = new Date(Date.parse(`${next}T00:00:00Z`) + step * 86_400_000).toISOString().slice(0, 10)
  while (!isWeekday(next))
  return next
}

/**
 * Dates on which the bank accepts registrations and withdrawals. Withdrawals must be ordered by 17:00 on the weekday
 * before. Public holidays are ignored.
 */
export function scheduleOf(now: Date) {
  const today = dayText(now)
  const hour = Number(timeText(now).slice(11, 13))
  const beforeCutoff = isWeekday(today) && hour < cutoffHour
  const sendDay = beforeCutoff ? today : weekdayFrom(today, 1)
  const dates: { date: string; deadlineDate: string; deadlineHour: number }[] = []
  for (let day = weekdayFrom(today, 1); dates.length < 20; day = weekdayFrom(day, 1)) {
    const deadline = weekdayFrom(day, -1)
    if (deadline < today || (deadline === today && hour >= cutoffHour)) continue
    dates.push({ date: digitsOf(day), deadlineDate: digitsOf(deadline), deadlineHour: cutoffHour })
  }
  return {
    memberRegister: {
      beforeCutoff,
      cutoffHour,
      bankSendDate: digitsOf(sendDay),
      resultDate: digitsOf(weekdayFrom(sendDay, 1)),
      resultHour: 13,
    },
    withdraw: { dates },
  }
}
