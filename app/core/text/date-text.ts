/** Formats dates for fields, and parses what is typed or pasted. */

export interface DateFormat {
  /** Empty for null or an invalid date. */
  stringify: (date: Date | null | undefined) => string
  /** In local time; null for an invalid text. */
  parse: (text: string | null | undefined) => Date | null
}

const two = (number: number) => String(number).padStart(2, '0')
const isDate = (date: Date | null | undefined): date is Date => date instanceof Date && !Number.isNaN(+date)

/** Null for 30 February, month 13, 24:00 and years below 100. */
function exactDate(year: number, month: number, day: number, hour = 0, minute = 0): Date | null {
  const date = new Date(year, month - 1, day, hour, minute)
  const same =
    date.getFullYear() === year &&
    date.getMonth() === month - 1 &&
    date.getDate() === day &&
    date.getHours() === hour &&
    date.getMinutes() === minute
  return same ? date : null
}

/** With two digits for month, day, hour and minute, the separators don't matter: "20240305", "2024-03-05 10:30:59". */
const FULL = /^\D*(\d{4})\D*(\d\d)(?:\D*(\d\d)(?:\D*(\d\d)\D*(\d\d)(?:\D*\d\d)?)?)?\D*$/
const numbersOf = (text: string | null | undefined, form = FULL) =>
  form
    .exec(text ?? '')
    ?.slice(1)
    .filter(Boolean)
    .map(Number) ?? []

export const dateTextFormatter: DateFormat = {
  stringify: (date) =>
    isDate(date) ? `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}` : '',
  parse(text) {
    const full = numbersOf(text)
    const [year, month, day] =
      full.length === 3
        ? full
        : numbersOf(text, /^[-./\s]*(\d{4})[-./\s]+(\d{1,2})[-./\s]+(\d{1,2})[-./\s]*$/)
    return year ? exactDate(year, month, day) : null
  },
}

export const dateTimeTextFormatter: DateFormat = {
  stringify: (date) =>
    isDate(date)
      ? `${dateTextFormatter.stringify(date)} ${two(date.getHours())}:${two(date.getMinutes())}`
      : '',
  parse(text) {
    const [year, month, day, hour, minute] = numbersOf(text)
    return day ? exactDate(year, month, day, hour, minute) : null
  },
}

/** For file names: "20261120_1430" */
export const fileMinute = (date = new Date()): string =>
  dateTimeTextFormatter.stringify(date).replace(/[-:]/g, '').replace(' ', '_')

/** "2024-03"; a day after the month is ignored. */
export const monthTextFormatter: DateFormat = {
  stringify: (date) => dateTextFormatter.stringify(date).slice(0, 7),
  parse(text) {
    const full = numbersOf(text)
    const [year, month] =
      full.length === 2 || full.length === 3
        ? full
        : numbersOf(text, /^\s*(\d{4})[-./년\s]+(\d{1,2})[-./월\s]*$/)
    return year ? exactDate(year, month, 1) : null
  },
}

/** Whether a text is a date as the format writes it: not "2026-1-5" or "2026-02-30". */
export const isDateText = (text: string, format = dateTextFormatter): boolean =>
  text !== '' && format.stringify(format.parse(text)) === text

export const DATE_PICKER_LOCALE_KO = {
  months: Array.from({ length: 12 }, (_, index) => `${index + 1}월`),
  weekdays: ['일요일', '월요일', '화요일', '수요일', '목요일', '금요일', '토요일'],
  weekdaysShort: ['일', '월', '화', '수', '목', '금', '토'],
  firstDayOfWeek: 0,
  yearTitle: (year: number) => `${year}년`,
  meridiem: (hour: number) => (hour < 12 ? '오전' : '오후'),
} as const

/** The six weeks of a month's calendar; `month` counts from 0. */
export function calendarDays(year: number, month: number): Date[] {
  const first = new Date(year, month, 1)
  return Array.from({ length: 42 }, (_, index) => new Date(year, month, 1 - first.getDay() + index))
}

export interface DateSpan {
  start: string
  end: string
}
export type DatePreset = 'today' | 'yesterday' | 'thisMonth' | 'lastMonth' | 'sixMonths' | 'all'

export const DATE_PRESET_LABELS: Record<DatePreset, string> = {
  today: '당일',
  yesterday: '전일',
  thisMonth: '당월',
  lastMonth: '전월',
  sixMonths: '6개월',
  all: '전체',
}

/** `today` is "YYYY-MM-DD"; "all" gives empty ends. */
export function presetSpan(preset: DatePreset, today: string): DateSpan {
  const [year, month, day] = today.split('-').map(Number)
  const text = (...date: [number, number, number]) => dateTextFormatter.stringify(new Date(...date))
  switch (preset) {
    case 'today':
      return { start: today, end: today }
    case 'yesterday':
      return { start: text(year, month - 1, day - 1), end: text(year, month - 1, day - 1) }
    case 'thisMonth':
      return { start: text(year, month - 1, 1), end: text(year, month, 0) }
    case 'lastMonth':
      return { start: text(year, month - 2, 1), end: text(year, month - 1, 0) }
    case 'sixMonths':
      return { start: text(year, month - 6, 1), end: text(year, month, 0) }
    case 'all':
      return { start: '', end: '' }
  }
}
