import type { Tone, ToneName } from '../../theme/tones'

export interface CalendarEntry {
  key: string | number
  /** "YYYY-MM-DD", with or without a time. */
  date: string
  label: string
  tone?: Tone | ToneName
}
