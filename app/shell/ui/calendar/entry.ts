import type { Tone, ToneName } from '../../theme/tones'

/** What a day of a calendar holds. */
export interface CalendarEntry {
  key: string | number
  /** "YYYY-MM-DD", with or without a time. */
  date: string
  label: string
  tone?: Tone | ToneName
}
