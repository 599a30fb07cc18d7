/*
 * Turns the labels and texts from the OCR of a prescription into fields of a diabetes claim.
 * `FIELDS` ties each form field to its labels and a reader, `byLabel` makes a lookup of it, and
 * `parseDiabetesPrescription` runs the reader that fits each pair. A reader returns an empty
 * string when it finds nothing, which leaves the field open for a later label. Within a reader the
 * order of the patterns decides, mostly from labelled numbers to bare ones.
 */
import type { RecognisedField } from '@bridge/server'
import { dayOf } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import type { DiabetesClaimForm } from './record'

/**
 * Both constants are the source of a character class and get joined into larger patterns. A
 * capital V counts as a tick.
 */
const CHECKED = '[■▣☑V✓✔√○●]'
const UNCHECKED = '[□☐◻]'

/** The groups of the first pattern that matches, or the whole match. */
const firstOf =
  (...patterns: RegExp[]) =>
  (text: string): string => {
    for (const pattern of patterns) {
      const found = pattern.exec(text)
      // "800101-2000001" matches as two groups and becomes "8001012000001", without the hyphen. A
      // pattern without groups joins to an empty string, so the whole match is taken.
      if (found) return found.slice(1).join('') || found[0]
    }
    return ''
  }
const digitsRead = (read: (text: string) => string) => (text: string) => digitsOf(read(text))

/**
 * The order of the keys matters, because the three constants below are taken from it by position.
 * The patterns allow spaces, as in "제 2 형".
 */
const TYPES = { 제1형당뇨: '제\\s*1\\s*형', 제2형당뇨: '제\\s*2\\s*형', 임신성당뇨: '임신' } as const
type DiabetesType = keyof typeof TYPES
const [FIRST, SECOND, PREGNANT] = Object.keys(TYPES) as DiabetesType[]

function diabetesTypeIn(text: string): DiabetesType | '' {
  const is = (mark: string, type: DiabetesType) => new RegExp(`${mark}\\s*${TYPES[type]}`).test(text)
  const [ticked, open] = [CHECKED, UNCHECKED].map((mark) => (type: DiabetesType) => is(mark, type))
  // Takes a type that has a tick and does not also appear with an empty box. In "□ 제1형 ■ 제 2 형 □
  // 임신" this is type 2.
  const clear = [FIRST, SECOND, PREGNANT].find((type) => ticked(type) && !open(type))
  if (clear) return clear
  // Reached when a type appears both ticked and empty, or has no tick directly before it. An empty
  // box at another type then confirms the tick.
  if (ticked(SECOND) && open(FIRST)) return SECOND
  if (ticked(FIRST) && open(SECOND)) return FIRST
  if (ticked(PREGNANT) && open(SECOND)) return PREGNANT
  // A tick further away counts for the next type, unless an empty box comes first.
  const [, next] = new RegExp(`${CHECKED}[^□☐◻]*?(${Object.values(TYPES).join('|')})`).exec(text) ?? []
  // `next` is the text as matched, possibly with spaces, so the digit in it tells the type.
  if (next) return next.includes('1') ? FIRST : next.includes('2') ? SECOND : PREGNANT
  return text.includes('제1형')
    ? FIRST
    : text.includes('제2형')
      ? SECOND
      : text.includes('임신')
        ? PREGNANT
        : ''
}

function insulinUseIn(text: string): '투여' | '미투여' | '' {
  // Only spaces and "인슐린" may stand between mark and word. "☑ 미투여" therefore does not match as
  // "투여", although it contains that word.
  const is = (mark: string, use: string) => new RegExp(`${mark}\\s*(인슐린\\s*)?${use}`).test(text)
  // If the option also appears with an empty box, its tick counts only when the other option has
  // an empty box too.
  if (is(CHECKED, '미투여') && (!is(UNCHECKED, '미투여') || is(UNCHECKED, '투여'))) return '미투여'
  if (is(CHECKED, '투여') && (!is(UNCHECKED, '투여') || is(UNCHECKED, '미투여'))) return '투여'
  // "미투여" has to be tested first, because it contains "투여".
  return text.includes('미투여') ? '미투여' : text.includes('투여') ? '투여' : ''
}

/**
 * Labelled numbers come first, so another number in the same text does not win. Thirteen digits in
 * a row are the last resort.
 */
const residentNumber = firstOf(
  /주민등록번호\D*(\d{6})\s*-?\s*(\d{7})/,
  /주민번호\D*(\d{6})\s*-?\s*(\d{7})/,
  /(\d{6})\s*-\s*(\d{7})/,
  /(\d{6})\s+(\d{7})/,
  /\d{13}/,
)
/**
 * A labelled mobile number wins over any other 010 number, and that over other prefixes.
 * Separators are removed at the end.
 */
const phone = digitsRead(
  firstOf(
    /휴대전화\D*(010[\s-]?\d{4}[\s-]?\d{4})/,
    /휴대폰\D*(010[\s-]?\d{4}[\s-]?\d{4})/,
    /010[\s-]?\d{4}[\s-]?\d{4}/,
    /\d{3}-\d{3,4}-\d{4}/,
    /\d{3}\s+\d{3,4}\s+\d{4}/,
    /\d{10,11}/,
  ),
)
const doctor = firstOf(
  /담당의사\D*(\d{5,6})/,
  /면허번호\s*제?\s*(\d{5,6})/,
  /의사번호\s*(\d{5,6})/,
  /\d{5,6}/,
)
/**
 * Four digits are accepted only after "자격번호". Elsewhere a year such as 2026 would pass for a
 * number. The lookahead rejects longer numbers instead of cutting them.
 */
const specialist = firstOf(
  /전문과목\D*(\d{5,6})/,
  /자격번호\s*제?\s*(\d{4,6})(?!\d)/,
  /전문의\D*(\d{5,6})/,
  /\d{5,6}/,
)
/**
 * "상병코드: e11.90" becomes "E1190".
 */
const diseaseCode = (text: string) =>
  firstOf(
    /상병코드[^A-Za-z0-9_]*([A-Za-z]\d{2,5}\.?\d*)/,
    /질병코드[^A-Za-z0-9_]*([A-Za-z]\d{2,5}\.?\d*)/,
    /[A-Za-z]\d{2,5}\.?\d*/,
  )(text)
    .replaceAll('.', '')
    .toUpperCase()
/** Times a day. The average is preferred to any other number. */
const timesOf = (what: string) =>
  firstOf(
    new RegExp(`${what}.*평균\\D*(\\d+)`),
    new RegExp(`평균.*${what}\\D*(\\d+)`),
    new RegExp(`${what}횟수\\s*(\\d+)`),
    new RegExp(`${what}\\D*(\\d+)`),
    /\d+/,
  )
const prescribedDays = firstOf(/총\s*처방기간\D*(\d+)/, /처방기간\D*(\d+)/, /(\d+)\s*일/, /\d+/)
const day = (text: string) => {
  const [, ...parts] =
    /(\d{4})\s*년\s*(\d{1,2})\s*월\s*(\d{1,2})\s*일/.exec(text) ??
    /(\d{4})-(\d{1,2})-(\d{1,2})/.exec(text) ??
    /(\d{4})\.(\d{1,2})\.(\d{1,2})/.exec(text) ??
    []
  // "2026년 3월 5일" is padded to "2026-03-05". Without a match the text passed on is empty.
  return dayOf(parts.map((part) => part.padStart(2, '0')).join('-'))
}
const asRead = (text: string) => text.trim()

type TextField = Exclude<keyof DiabetesClaimForm, 'continuousGlucose'>
/**
 * Labels must match exactly, hence the variants with and without a space. A label used twice would
 * go to the later row. The first ten rows also feed `NAMED_FIELDS`, so a row inserted among them
 * changes that list.
 */
const FIELDS: [field: TextField, labels: string[], read: (text: string) => string][] = [
  ['residentNumber', ['주민등록번호', '주민번호'], residentNumber],
  ['phone', ['전화번호', '휴대전화', '휴대폰', '연락처'], phone],
  ['diabetesType', ['당뇨구분', '당뇨병형'], diabetesTypeIn],
  ['insulinType', ['인슐린투여', '인슐린투여여부'], insulinUseIn],
  ['doctorLicense', ['의사면허번호', '담당의사', '담당의사 성명', '면허번호', '의사번호'], doctor],
  ['specialistLicense', ['전문의자격번호', '전문과목', '전문의'], specialist],
  ['diseaseCode', ['상병코드'], diseaseCode],
  ['diseaseName', ['상병명'], asRead],
  ['bloodSugarCount', ['혈당검사횟수', '혈당검사'], timesOf('혈당검사')],
  ['insulinInjectionCount', ['인슐린주사횟수', '인슐린주사'], timesOf('인슐린주사')],
  ['prescriptionDate', ['처방일자', '처방전발행일', '발행일'], day],
  ['purchaseDate', ['구입일'], day],
  ['useStartDate', ['사용개시일'], day],
  ['paymentDays', ['총 처방기간', '총처방기간', '처방기간'], prescribedDays],
  ['cgmMonitoringStartDate', ['연속혈당측정시작일'], day],
  ['cgmMonitoringEndDate', ['연속혈당측정종료일'], day],
  ['cgmWearingDays', ['착용일수'], asRead],
  ['cgmWearingRatio', ['착용비율'], asRead],
  ['cgmGlucoseAverage', ['당평균값'], asRead],
  ['cgmCoefficientVariation', ['변동계수'], asRead],
  ['cgmStandardDeviation', ['표준편차'], asRead],
  ['cgmHba1cTestDate', ['당화혈색소검사일'], day],
  ['cgmHba1cTestValue', ['당화혈색소수치'], asRead],
]
/** Fields that the server can also return by name, with the final value. */
const NAMED_FIELDS = FIELDS.slice(0, 10)
  .map(([field]) => field)
  .filter((field) => field !== 'diseaseName')

const byLabel = new Map(
  FIELDS.flatMap(([field, labels, read]) => labels.map((label) => [label, { field, read }] as const)),
)
// These values skip the patterns: "1207" under `doctorLicense` is kept, though the reader for the
// printed label wants at least five digits.
for (const field of NAMED_FIELDS) byLabel.set(field, { field, read: asRead })

/** Fields of a claim from the result of an OCR. The first value for a field counts. */
export function parseDiabetesPrescription(pairs: readonly RecognisedField[]): Partial<DiabetesClaimForm> {
  const found: Partial<DiabetesClaimForm> = {}
  for (const { name, inferText } of pairs) {
    const text = String(inferText ?? '')
    // Any other answer leaves the flag out instead of setting false, so a merge does not clear it.
    if (name === '연속혈당전극여부' && ['Y', '1', 'TRUE', 'CGM'].includes(text.trim().toUpperCase()))
      found.continuousGlucose = true
    const known = byLabel.get(name ?? '')
    if (!known || !text || found[known.field]) continue
    const value = known.read(text)
    if (value) found[known.field] = value
  }
  // A value such as a wearing ratio of 92.5 is enough to make this a sensor claim.
  if (Object.keys(found).some((field) => field.startsWith('cgm'))) found.continuousGlucose = true
  return found
}
