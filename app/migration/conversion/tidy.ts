/*
 * Brings mapped rows into the form that our imports read. `tidyRecords` first applies the tidier
 * of the category, if it has one, and then converts that category's date columns. Both steps add
 * to one list of doubts per row, which ends up as text in an extra column. No row is dropped, and
 * the rows passed in stay unchanged, because each result is a new object.
 */
import { dayOfText } from '@bridge/imports/day'
import { careNumber, phoneNumber, phoneNumbers, wonOf } from '@bridge/imports/numbers'
import { REDUCED } from '@bridge/imports/paper-numbers'
import { OXYGEN_TAX_INVOICE_TARIFF } from '../papers/tariff'

/** Target headers for each kind of data. */
export const MIGRATION_TARGET_HEADERS: Readonly<Record<string, readonly string[]>> = {
  주문서: [
    ...['주문일자', '고객명', '인정번호', '생년월일', '우편번호', '주소', '상세주소'],
    ...['우편번호2', '주소2', '상세주소2', '보호자명', '보호자관계', '연락처1', '연락처2'],
    ...['거래처', '담당자', '배송방법', '배송상태', '구분', '대여시작일', '대여종료일'],
  ],
  재고: [
    ...['카테고리1', '카테고리2', '품목명', '모델명', '품목 코드', '바코드', '사이즈', '색상'],
    ...['구분(구입/대여)', '판매가격', '대여가격', '공급가격', '수량', '품목단위(낱개/박스)', '비고'],
    ...['제조사', '세금(과세/영세)', '재고위치', '안전재고'],
  ],
  고객: [
    ...['고객명', '인정번호(주민번호)', '주소1', '상세주소1', '주소2', '상세주소2', '보호자명'],
    ...['보호자관계', '담당자', '연락처1', '연락처2', '카테고리', '자격유형', '비고'],
  ],
  '산소발생기 이력': ['제품관리번호', '제품명', '분류', '구분', '고객명', '등록일', '비고'],
  현금영수증: ['거래일시', '승인번호', '발급수단(주민등록번호)', '총거래금액'],
  세금계산서: [
    ...['성함', '주민등록번호', '카테고리', '자격유형', '구분', '승인번호', '작성일자', '합계금액', '비고'],
  ],
}

/**
 * Keys are the Korean column headers. Values may be numbers, null or missing, so the code below
 * turns them into text before it looks at them.
 */
export type MappedRecord = Record<string, unknown>

/** The first telephone number in a text, as digits; "" without one. */
export function normalizeMigrationPhone(written: unknown): string {
  const [first = ''] = phoneNumbers(written)
  // Takes the part that looks like a number with an area code, even amid other text; if there is
  // none, the whole text goes on to the check below.
  const [inText = first] = /0\d{1,2}[)\-.\s]*\d{3,4}[-.\s]*\d{4}/.exec(first) ?? []
  const phone = phoneNumber(inText)
  // Accepts a zero and 8 to 10 more digits: "021234567" passes, while "15881234" gives "".
  return /^0\d{8,10}$/.test(phone) ? phone : ''
}

/** "기초 수급자" → "기초" */
export function eligibilityFromText(written: unknown, category: unknown = ''): string {
  // Without its spaces, "차 상위" matches too. A blank text would end up as "일반", so callers that
  // want to keep blanks must test for them first.
  const text = String(written ?? '').replace(/\s/g, '')
  // The order decides when a text names both: "차상위" wins.
  const known = ['차상위', '기초'].find((type) => text.includes(type))
  if (known) return known
  // The category "산소" lacks this eligibility.
  return text.includes('의료급여') && String(category).trim() !== '산소' ? '의료급여' : '일반'
}

/** Values that could not be converted, with their columns. */
type Doubts = string[]

/** A blank stays blank, because a value would overwrite a known client's class. Only care has "감경". */
function eligibilityOf(record: MappedRecord): string {
  const { 자격유형: written, 카테고리: category, '인정번호(주민번호)': number } = record
  const text = String(written ?? '').trim()
  if (!text) return ''
  // Without a care number, a text of just "감경" falls through to `eligibilityFromText` and becomes
  // "일반".
  return careNumber(number) && text.includes('감경') ? '감경' : eligibilityFromText(text, category)
}

function tidyClient(record: MappedRecord, doubts: Doubts): MappedRecord {
  const phones = ['연락처1', '연락처2'].map((header) => {
    const written = String(record[header] ?? '').trim()
    // Each number is normalized by itself, so "010-1111-0001 / (031) 111-0002" becomes
    // "01011110001 / 0311110002". A blank cell stays blank and raises no doubt.
    const phone = phoneNumbers(written).map(normalizeMigrationPhone).filter(Boolean).join(' / ')
    if (written && !phone) doubts.push(`${header} "${written}"은 전화번호 형식이 아닙니다`)
    return [header, phone || written]
  })
  // The spread comes first, so that the converted values replace the original ones.
  return {
    ...record,
    ...Object.fromEntries(phones),
    자격유형: eligibilityOf(record),
  }
}

function tidyInvoice(record: MappedRecord, doubts: Doubts): MappedRecord {
  const amount = wonOf(String(record['합계금액'] ?? ''))
  // An amount that is not in the table yields an empty object, which leaves `category` blank and
  // `subType` undefined.
  const { subType, category = '' } = OXYGEN_TAX_INVOICE_TARIFF.get(amount) ?? {}
  const given = String(record['자격유형'] ?? '').trim()
  // The table lists the reduced amounts under "차상위", though other reduced classes share them. A
  // given class is therefore believed if it is one of `REDUCED`: 120,000 with "기초" stays "기초".
  const fits = subType === '차상위' && REDUCED.includes(given)
  if (!category) doubts.push(`합계금액 "${String(record['합계금액'] ?? '')}"은 대여료 표에 없습니다`)
  else if (subType === '차상위' && !fits) doubts.push('금액만으로는 차상위·기초·의료급여를 가릴 수 없습니다')
  // For a reduced amount, the eligibility is the fitting one given, or blank. For other amounts
  // the table goes before the given text, and "일반" is the last resort: 108,000 gives "일반" from the
  // table.
  return {
    ...record,
    구분: category,
    카테고리: record['카테고리'] || '산소',
    자격유형: subType === '차상위' ? (fits ? given : '') : subType || given || '일반',
  }
}

/**
 * The keys must equal the category names. Categories without an entry are copied, and only their
 * dates are converted.
 */
const tidiers: Record<string, typeof tidyClient> = { 고객: tidyClient, 세금계산서: tidyInvoice }

/** The column that names the values to check. */
export const DOUBTS = '확인할 내용'

interface TidyRecords {
  records: MappedRecord[]
  /** Rows with a text in `DOUBTS`. */
  doubtful: number
}

/** Normalizes rows for our imports. A value that cannot be converted stays and is named in `DOUBTS`. */
export function tidyRecords(category: string, mapped: readonly MappedRecord[]): TidyRecords {
  const tidy = tidiers[category]
  // Finds the date columns by the ending of their headers, so a new date column needs one of these
  // endings. "생년월일" has none of them, so birth dates pass through as written.
  const days = (MIGRATION_TARGET_HEADERS[category] ?? []).filter((header) =>
    /(일자|일시|시작일|종료일|등록일)$/.test(header),
  )
  const records = mapped.map((record) => {
    const doubts: Doubts = []
    // The tidier writes into `doubts` itself, so it has to run before the list is joined below.
    const tidied = tidy ? tidy(record, doubts) : { ...record }
    for (const header of days) {
      // Reads the original row, not the tidied one, so a tidier's change to a date column would be
      // overwritten here.
      const written = String(record[header] ?? '').trim()
      const day = dayOfText(written)
      if (day) tidied[header] = day
      else if (written) doubts.push(`${header} "${written}"은 날짜가 아닙니다`)
    }
    // The key is added only if there is a doubt. The count below and the extra column of the
    // workbook both test for its presence, so an empty text here would count as a doubt.
    return doubts.length ? { ...tidied, [DOUBTS]: doubts.join(', ') } : tidied
  })
  return { records, doubtful: records.filter((record) => DOUBTS in record).length }
}
