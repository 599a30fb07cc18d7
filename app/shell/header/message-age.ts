const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** Age in whole minutes, hours or days; after a week the date. */
export function messageAge(time: Date, now = new Date()): string {
  const age = now.getTime() - time.getTime()
  if (age < MINUTE) return '방금 전'
  if (age < HOUR) return `${Math.floor(age / MINUTE)}분 전`
  if (age < DAY) return `${Math.floor(age / HOUR)}시간 전`
  if (age < 7 * DAY) return `${Math.floor(age / DAY)}일 전`
  return time.toLocaleDateString('ko-KR')
}
