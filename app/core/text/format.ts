import { digitsOf } from './digits'
import { dateTextFormatter } from './date-text'

let formatter: Intl.NumberFormat | undefined
/** Made on first use: the first formatter costs 10 ms, which the login page would wait for. */
const groupDigits = (amount: number): string =>
  (formatter ??= new Intl.NumberFormat('ko-KR', { maximumFractionDigits: 0 })).format(amount)

/** Hyphens by area prefix: 02, four digits for 050x and from 15xx to 19xx, else three. */
function hyphenate(digits: string): string {
  const area = digits.startsWith('02') ? 2 : /^(1[5-9]|050)/.test(digits) ? 4 : 3
  if (digits.length <= area) return digits
  const rest = digits.slice(area)
  const groups = rest.length < 7 ? [rest] : [rest.slice(0, -4), rest.slice(-4)]
  return [digits.slice(0, area), ...groups].join('-')
}

/**
 * "010 1234 5678" → "010-1234-5678", "01012345678 (아들)" → "010-1234-5678 (아들)". Foreign and masked numbers stay
 * unchanged.
 */
export function formatPhoneNumber(value: unknown): string {
  const text = String(value ?? '')
  const digits = digitsOf(text)
  // "02-123-4567-8" are two lines.
  const isOneNumber =
    /^[\s(]*(0|1[5-9])[\d\s.()\p{Pd}]*$/u.test(text) && /(^\d+|\d{4})\s*$/.test(text) && digits.length <= 12
  return isOneNumber ? hyphenate(digits) : text.replace(/(?<!\d)(0\d{8,11}|1[5-9]\d{6})(?!\d)/g, hyphenate)
}

/** A business registration number of ten digits as 3-2-5. Other text stays unchanged. */
export function formatBnum(value: unknown): string {
  return String(value ?? '').replace(/^(\d{3})(\d{2})(\d{5})$/, '$1-$2-$3')
}

/** JavaScript reads a day without a time as midnight in UTC, which is the day before in America. */
const DAY_ONLY = /^\d{4}-\d\d-\d\d$/
const WITH_ZONE = /T.*(Z|[+-]\d\d:?\d\d)$/

export const $format = {
  /** Thousands separators, whole won. */
  price: (value: number | string | null | undefined): string => {
    const amount = Number(value ?? 0)
    return groupDigits(Number.isFinite(amount) ? amount : 0)
  },
  /** "12,000원" */
  won: (value: number | string | null | undefined): string => `${$format.price(value)}원`,
  /** "-" for null and undefined; texts stay unchanged. */
  count: (value: number | string | null | undefined): string =>
    typeof value === 'number' ? groupDigits(value) : (value ?? '-'),
  /** "YYYY-MM-DD". Texts of the server give the day in Korea, a `Date` that of the computer. */
  dateString: (value: string | number | Date | null | undefined): string => {
    if (value === null || value === undefined || value === '') return ''
    const date = new Date(typeof value === 'string' ? value.replace(DAY_ONLY, '$&T00:00') : value)
    return typeof value === 'string' && WITH_ZONE.test(value) && !Number.isNaN(+date)
      ? todayInKorea(date)
      : dateTextFormatter.stringify(date)
  },
  /** "2026-11-20 14:30" in Korea. */
  minute: (time: number | Date): string => inKorea(time).slice(0, 16).replace('T', ' '),
  dateType: (date: Date): string => dateTextFormatter.stringify(date),
  /** "2026-11-20 ~ 2026-12-19"; "-" for a missing day. */
  period: (start: string | null | undefined, end: string | null | undefined): string => {
    const [from, to] = [start, end].map($format.dateString)
    if (!from && !to) return '-'
    return `${from || '-'} ~ ${to || '-'}`
  },
  phone: formatPhoneNumber,
  /** "500101-1234567"; recognition numbers and incomplete numbers stay unchanged. */
  residentNumber: (value: unknown): string =>
    String(value ?? '').replace(/^\s*(\d{6})[\s-]*(\d{7})\s*$/, '$1-$2'),
}

/** "2026-11-20T14:30:00.000Z" with the time in Korea, which has no daylight saving time. */
const inKorea = (time: number | Date): string => new Date(Number(time) + 9 * 3_600_000).toISOString()

/** The day in Korea, "YYYY-MM-DD", whatever the computer's time zone. */
export function todayInKorea(now: Date = new Date()): string {
  return inKorea(now).slice(0, 10)
}

/** The minute in Korea, "202611201430". Used in the ids of insurer queries. */
export const minuteInKorea = (): string => inKorea(Date.now()).replace(/\D/g, '').slice(0, 12)

/** Epoch milliseconds of a server time. Without a time zone it is read as Korean time. */
export const timeOfServer = (time: string): number =>
  Date.parse(/(Z|[+-]\d\d:?\d\d)$/.test(time) ? time : `${time.replace(' ', 'T')}+09:00`)
