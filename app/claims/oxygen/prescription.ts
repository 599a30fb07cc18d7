/*
 * Turns the labelled texts of a recognised prescription into a partial claim. `readPrescription`
 * indexes the fields by trimmed label, gives up with null if no known label occurs, and then
 * converts plain texts, the period and the test results in turn. A text or date that could not be
 * read leaves its key out, so a caller can merge the result without blanking other fields.
 */
import type { RecognisedField } from '@bridge/server'
import { formatPhoneNumber } from '@/core/text/format'
import { digitsOf } from '@/core/text/digits'
import type { OxygenClaimForm } from './record'

/** Converts a recognised prescription to fields of a claim. */

const TILDE = /\s*[~∼～]\s*/
const two = (text: string) => text.padStart(2, '0')
function dayIn(text: string | undefined): string {
  // The first pattern needs a non-digit between month and day, so "20240305" falls through to the
  // second one. Without a match, month and day are undefined, their numbers are NaN and the range
  // check gives "".
  const [, year, month, day] =
    /(\d{4})\D*?(\d{1,2})\D+(\d{1,2})/.exec(text ?? '') ?? /(\d{4})(\d{2})(\d{2})/.exec(text ?? '') ?? []
  const isDay = Number(month) >= 1 && Number(month) <= 12 && Number(day) >= 1 && Number(day) <= 31
  return isDay ? `${year}-${two(month)}-${two(day)}` : ''
}

/** Reads formats such as "2024.03.15 ~ 2025.03.14" and "2024년 3월 15일부터 ... 까지". */
export function prescriptionPeriod(text: string): { start: string; end: string } {
  const [before, after] = TILDE.test(text) ? text.split(TILDE) : text.split('부터')
  // Without a separator, a lone date counts only as an end, and only if 까지 occurs: "2025-03-04 까지"
  // gives the end 2025-03-04.
  if (after === undefined) return { start: '', end: /까지/.test(text) ? dayIn(text) : '' }
  return { start: dayIn(before), end: dayIn(after) }
}

const isTicked = (value: unknown) =>
  value === true || ['true', '1'].includes(String(value).trim().toLowerCase())

/** `names` are labels on the prescription; the first one found counts. */
const TEXTS: [field: keyof OxygenClaimForm, names: string[], convert: (text: string) => string][] = [
  ['name', ['성명'], (text) => text],
  ['residentNumber', ['주민등록번호(외국인등록번호)', '주민등록번호'], digitsOf],
  ['phone', ['전화번호'], (text) => formatPhoneNumber(digitsOf(text))],
  ['diseaseName', ['상병명'], (text) => text],
  ['diseaseCode', ['상병코드'], (text) => text.replaceAll('.', '').toUpperCase()],
  ['doctorLicense', ['면허번호', '의사면허번호'], digitsOf],
  ['specialistLicense', ['전문의 자격번호', '전문의번호', '자격번호'], digitsOf],
  ['oxygenDate', ['처방전 발행일', '처방일자'], dayIn],
]
/**
 * One of these labels is enough to accept a document; a 상병코드 alone is not.
 */
const KNOWN = [
  ...['성명', '주민등록번호(외국인등록번호)', '전화번호', '처방전 발행일', '처방일자'],
  '산소치료 처방기간',
]

/** Null: the document is no known prescription. */
export function readPrescription(fields: readonly RecognisedField[]): Partial<OxygenClaimForm> | null {
  // If a label occurs twice, the later field replaces the earlier one.
  const said = new Map(
    fields.flatMap(({ name, inferText }) =>
      typeof name === 'string' ? [[name.trim(), inferText] as const] : [],
    ),
  )
  if (!KNOWN.some((name) => said.has(name))) return null
  const found: Partial<Record<keyof OxygenClaimForm, string | boolean>> = {}
  for (const [field, names, convert] of TEXTS) {
    // The label is chosen by its presence, not by its text: if the first one found is empty, the
    // later names are not tried.
    const text = convert(String(said.get(names.find((name) => said.has(name)) ?? '') ?? '').trim())
    if (text) found[field] = text
  }
  const { start, end } = prescriptionPeriod(String(said.get('산소치료 처방기간') ?? ''))
  if (start) found.startDate = start
  if (end) found.endDate = end
  const tests = [
    ...[1, 2, 3, 4, 5, 6, 7].map((at) => [`gasItem${at}`, `동맥혈 가스검사 결과${at}`]),
    ...[1, 2, 3, 4, 5].map((at) => [`oxygenItem${at}`, `산소포화도 검사결과${at}`]),
  ] as [keyof OxygenClaimForm, string][]
  // A result whose label is missing stays out, so false means that the box was listed but not
  // ticked.
  for (const [field, name] of tests) if (said.has(name)) found[field] = isTicked(said.get(name))
  return found as Partial<OxygenClaimForm>
}
