import type { CrawlClientInfo, CrawlTask } from '@bridge'

const digitsOf = (value: unknown) => String(value ?? '').replace(/\D/g, '')

/** "2024-03-05", "2024.03.05" and "20240305" → "20240305". Empty if the value is no date. */
export function toYmd(value: unknown): string {
  const digits = digitsOf(value)
  const [, year, month, day] = /^(\d{4})(\d{2})(\d{2})$/.exec(digits)?.map(Number) ?? []
  return year >= 1900 && month >= 1 && month <= 12 && day >= 1 && day <= 31 ? digits : ''
}

/** "20240305" → "2024.03.05". Empty if the value is no date. */
export const formatDate = (value: unknown) => toYmd(value).replace(/^(\d{4})(\d{2})(\d{2})$/, '$1.$2.$3')

/** The two parts of a resident number, without hyphens. Tasks contain the number whole or in parts. */
export function residentParts({ resident_num, resident_num1, resident_num2 }: Partial<CrawlClientInfo>) {
  const [front, back] = [resident_num1, resident_num2].map(digitsOf)
  const whole = digitsOf(resident_num)
  return front || back ? { front, back } : { front: whole.slice(0, 6), back: whole.slice(6) }
}

/** Error text if the patient's name or resident number is incomplete, else an empty text. */
export function patientProblem(info: Partial<CrawlClientInfo> = {}): string {
  const { front, back } = residentParts(info)
  if (!firstGiven(info.name)) return '수진자 이름이 없어 청구할 수 없습니다.'
  if (front.length !== 6 || back.length !== 7)
    return '수진자의 주민등록번호가 완전하지 않아 청구할 수 없습니다.'
  return ''
}

export const escapeRegExp = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/** Compares a value with the portal's text, which may be masked: "홍*동" matches "홍길동". */
export function matchesMasked(shown: string, wanted: string): boolean {
  const plain = (text: string) => text.normalize('NFC').replace(/\s/g, '').toLowerCase()
  const visible = plain(shown).split(/[*＊●○]+/)
  const pattern = visible.map(escapeRegExp).join('.+')
  return new RegExp(`^${pattern}$`, 'u').test(plain(wanted))
}

/** The first value that is not empty, as trimmed text. For fields that have two names. */
export function firstGiven(...values: unknown[]): string {
  for (const value of values) {
    const text = String(value ?? '').trim()
    if (text) return text
  }
  return ''
}

/** The period of a claim, such as "2026.03.07 ~ 2026.06.04". May be incomplete or empty. */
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
