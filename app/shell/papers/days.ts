/**
 * Rewrites days for display. Only the start of the text is matched, so a time after the day is
 * dropped.
 */
const parts = (day: string) => /^(\d{4})-(\d\d)-(\d\d)/.exec(day)?.slice(1)

/** "2026-03-02" → "2026년 03월 02일". Other texts stay unchanged. */
export function koreanDay(day: string): string {
  const [year, month, date] = parts(day) ?? []
  return year ? `${year}년 ${month}월 ${date}일` : day
}
/** "2026-03-02" → "2026.03.02" */
export const dottedDay = (day: string) => parts(day)?.join('.') ?? day
