/** Formats dates for fields, and parses what is typed or pasted. */

export interface DateFormat {
  /** Empty for null or an invalid date. */
  stringify: (date: Date | null | undefined) => string
  /** In local time; null for an invalid text. */
  parse: (text: string | null | undefined) => Date | null
}

const two = (number: number) => String(number).padStart(2, '0')
const isDate = (date: Date | null | undefined): date is Date => date instanceof Date && !Number.isNaN(+date)

/** Null for 30 February, month 13, 24:00, years below 100 and missing numbers. */
function exactDate(year: number, month: number, day: number, hour = 0, minute = 0): Date | null {
  const date = new Date(year, month - 1, day, hour, minute)
  const read = [date.getFullYear(), date.getMonth() + 1, date.getDate(), date.getHours(), date.getMinutes()]
  return String(read) === String([year, month, day, hour, minute]) ? date : null
}

/** With two digits for month, day, hour and minute, the separators don't matter: "20240305", "2024-03-05 10:30:59". */
const MONTH = /^\D*(\d{4})\D*(\d\d)(?:\D*\d\d)?\D*$/
const DAY = /^\D*(\d{4})\D*(\d\d)\D*(\d\d)\D*$/
const MINUTE = /^\D*(\d{4})\D*(\d\d)\D*(\d\d)\D*(\d\d)\D*(\d\d)(?:\D*\d\d)?\D*$/
const SHORT_MONTH = /^\s*(\d{4})[-./년\s]+(\d{1,2})[-./월\s]*$/
const SHORT_DAY = /^[-./\s]*(\d{4})[-./\s]+(\d{1,2})[-./\s]+(\d{1,2})[-./\s]*$/

/** The numbers of a text in one of these forms. */
function numbersIn(text: string | null | undefined, form: RegExp, other: RegExp): number[] {
  const found = form.exec(text ?? '') ?? other.exec(text ?? '')
  return found?.slice(1).map(Number) ?? []
}

export const dateTextFormatter: DateFormat = {
  stringify: (date) =>
    isDate(date) ? `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}` : '',
  parse(text) {
    const [year, month, day] = numbersIn(text, DAY, SHORT_DAY)
    return exactDate(year, month, day)
  },
}

export const dateTimeTextFormatter: DateFormat = {
  stringify: (date) =>
    isDate(date)
      ? `${dateTextFormatter.stringify(date)} ${two(date.getHours())}:${two(date.getMinutes())}`
      : '',
  parse(text) {
    const [year, month, day, hour, minute] = numbersIn(text, DAY, MINUTE)
    return exactDate(year, month, day, hour, minute)
  },
}

/** For file names: "20261120_1430" */
export const fileMinute = (date = new Date()): string =>
  dateTimeTextFormatter.stringify(date).replace(/[-:]/g, '').replace(' ', '_')

/** "2024-03"; a day after the month is ignored. */
export const monthTextFormatter: DateFormat = {
  stringify: (date) => dateTextFormatter.stringify(date).slice(0, 7),
  parse(text) {
    const [year, month] = numbersIn(text, MONTH, SHORT_MONTH)
    return exactDate(year, month, 1)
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
