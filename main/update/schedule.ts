const CHECK_HOURS = [9, 12, 15, 18]

/** Local time of the next check for updates. */
export function nextCheck(now: Date): Date {
  const next = new Date(now)
  const hour = CHECK_HOURS.find((hour) => hour * 60 > now.getHours() * 60 + now.getMinutes())
  if (hour === undefined) next.setDate(next.getDate() + 1)
  next.setHours(hour ?? CHECK_HOURS[0], 0, 0, 0)
  return next
}
