import type { CrawlClientInfo, CrawlTask } from '@bridge'

const digitsOf = (value: unknown) => String(value ?? '').replace(/\D/g, '')

/** Eight digits that are a date, or the empty text. Accepts 2024-03-05, 2024.03.05 and 20240305. */
export function toYmd(value: unknown): string {
  const digits = digitsOf(value)
  const [, year, month, day] = /^(\d{4})(\d{2})(\d{2})$/.exec(digits)?.map(Number) ?? []
  return year >= 1900 && month >= 1 && month <= 12 && day >= 1 && day <= 31 ? digits : ''
}

/** 2024.03.05, or the empty text. */
export const formatDate = (value: unknown) => toYmd(value).replace(/^(\d{4})(\d{2})(\d{2})$/, '$1.$2.$3')

/** The two parts of a resident number as a claim carries them; a hyphen that came along is dropped. */
export const residentParts = (info: CrawlClientInfo) => ({
  front: digitsOf(info.resident_num1),
  back: digitsOf(info.resident_num2),
})

/** The first value that is given, as trimmed text. Fields with two names are read with it. */
export function firstGiven(...values: unknown[]): string {
  for (const value of values) {
    const text = String(value ?? '').trim()
    if (text) return text
  }
  return ''
}

/** The days that a claim is for, as far as it names them. */
export function describePeriod(info: Partial<CrawlClientInfo> = {}): string {
  const from = toYmd(firstGiven(info.use_start_date, info.useStartDate))
  const days = Number(firstGiven(info.payment_days, info.paymentDays))
  if (from && days > 0) {
    const [year, month, day] = [from.slice(0, 4), from.slice(4, 6), from.slice(6)].map(Number)
    const last = new Date(Date.UTC(year, month - 1, day + days - 1)).toISOString().slice(0, 10)
    return `${formatDate(from)} ~ ${formatDate(last)}`
  }
  const [start, end] = [
    [info.useHomeStartDate, info.useHomeEndDate],
    [info.useMobileStartDate, info.useMobileEndDate],
    [from || info.purchaseDate, ''],
  ].find(([first]) => formatDate(first)) ?? ['', '']
  return [start, end].map(formatDate).filter(Boolean).join(' ~ ')
}

/** 1, "1", true and "true" tick a box. */
export const isTicked = (value: unknown) => ['1', 'true'].includes(String(value))

type CertificateFields = Pick<
  CrawlTask,
  'certificateName' | 'certificate_id' | 'cert_password' | 'certificate_pw'
>

/** The company's certificate, under either name of its fields. */
export function certificateOf(task: CertificateFields) {
  return {
    name: firstGiven(task.certificateName, task.certificate_id),
    password: String(task.cert_password || task.certificate_pw || ''),
  }
}
