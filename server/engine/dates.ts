// The business day and every stored time are Korean, wherever the server runs.
const parts = new Intl.DateTimeFormat('sv-SE', {
  timeZone: 'Asia/Seoul',
  dateStyle: 'short',
  timeStyle: 'medium',
})

let past: string | undefined

/** Does something as if it happened at an earlier moment ("YYYY-MM-DD HH:mm:ss"): whatever it stores bears that time. */
export function inThePast<T>(time: string, work: () => T): T {
  const before = past
  past = time
  try {
    return work()
  } finally {
    past = before
  }
}

/** A moment as "YYYY-MM-DD HH:mm:ss". */
export function timeText(moment?: Date): string {
  return !moment && past ? past : parts.format(moment ?? new Date())
}

/** A day as "YYYY-MM-DD"; `days` counts on from it. */
export function dayText(moment?: Date, days = 0): string {
  const day = timeText(moment).slice(0, 10)
  return days ? new Date(Date.parse(day) + days * 86_400_000).toISOString().slice(0, 10) : day
}

/** Any of the ways in which pages write a day (ISO time, YYYYMMDD, "YYYY-MM-DD ...") as "YYYY-MM-DD", else null. */
export function plainDay(value: unknown): string | null {
  const text = String(value ?? '').trim()
  if (/^\d{8}$/.test(text)) return `${text.slice(0, 4)}-${text.slice(4, 6)}-${text.slice(6)}`
  if (/^\d{4}-\d\d-\d\dT.*(Z|[+-]\d\d:?\d\d)$/.test(text)) return dayText(new Date(text))
  return /^\d{4}-\d\d-\d\d/.test(text) ? text.slice(0, 10) : null
}

/** The same day some months later; what a shorter month lacks runs on into the next: 31 January gives 2 or 3 March. */
export function monthsLater(day: string, months: number): string {
  const [year, month, date] = day.split('-').map(Number)
  return new Date(Date.UTC(year, month - 1 + months, date)).toISOString().slice(0, 10)
}
