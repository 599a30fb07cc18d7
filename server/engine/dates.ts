// Business days and stored times are in Korean time, wherever the server runs.
const koreanTime = new Intl.DateTimeFormat('sv-SE', {
  timeZone: 'Asia/Seoul',
  dateStyle: 'short',
  timeStyle: 'medium',
})

let simulatedTime: string | undefined

/** Runs `work` as if the current time were `time` ("YYYY-MM-DD HH:mm:ss"). For demo data. */
export function inThePast<T>(time: string, work: () => T): T {
  const before = simulatedTime
  simulatedTime = time
  try {
    return work()
  } finally {
    simulatedTime = before
  }
}

/** "YYYY-MM-DD HH:mm:ss", by default of the current time. */
export function timeText(moment?: Date): string {
  return !moment && simulatedTime ? simulatedTime : koreanTime.format(moment ?? new Date())
}

/** "YYYY-MM-DD", `days` after the moment. */
export function dayText(moment?: Date, days = 0): string {
  const day = timeText(moment).slice(0, 10)
  return days ? new Date(Date.parse(day) + days * 86_400_000).toISOString().slice(0, 10) : day
}

/** Converts an ISO time, "YYYYMMDD" or "YYYY-MM-DD ..." to "YYYY-MM-DD"; null for other texts. */
export function plainDay(value: unknown): string | null {
  const text = String(value ?? '').trim()
  if (/^\d{8}$/.test(text)) return `${text.slice(0, 4)}-${text.slice(4, 6)}-${text.slice(6)}`
  if (/^\d{4}-\d\d-\d\dT.*(Z|[+-]\d\d:?\d\d)$/.test(text)) return dayText(new Date(text))
  return /^\d{4}-\d\d-\d\d/.test(text) ? text.slice(0, 10) : null
}

/** The same day `months` later. Days that a shorter month lacks run into the next: 31 January gives 2 or 3 March. */
export function monthsLater(day: string, months: number): string {
  const [year, month, date] = day.split('-').map(Number)
  return new Date(Date.UTC(year, month - 1 + months, date)).toISOString().slice(0, 10)
}
