/*
 * Lists the required fields that a claim leaves empty, as labels for the user. A table of fields
 * is chosen by the kind and, for oxygen, by the receipt type; then two conditions that span
 * several fields are added at the end, because no single field stands for them.
 */
import type { AnyClaim, ClaimKind } from '../kinds'
import { isBlankValue } from './values'

type Row = Record<string, unknown>
type Needed = [field: string, label: string][]

const side = (name: 'home' | 'mobile', label: string): Needed => [
  [`${name}_oxygen_number`, `${label} 산소번호`],
  [`${name}_start_date`, `${label} 사용기간 시작일`],
  [`${name}_end_date`, `${label} 사용기간 종료일`],
  [`${name}_count`, `${label} 청구차수`],
]
const PERSON: Needed = [
  ['name', '성명'],
  ['number', '주민등록번호'],
]
const OXYGEN: Needed = [
  ...PERSON,
  ['receipt_type', '접수구분'],
  ['oxygen_date', '처방전 발행일자'],
  ['start_date', '처방기간 시작일'],
  ['end_date', '처방기간 종료일'],
  ['doctor_number', '의사 면허번호'],
  ['disease_code', '상병코드'],
]
const DIABETES: Needed = [
  ...PERSON,
  ['diabetes_date', '처방전 발행일자'],
  ['diabetes_type', '당뇨 구분'],
  ['insulin_type', '인슐린 투여여부'],
  ['doctor_number', '의사 면허번호'],
  ['disease_code', '상병코드'],
  ['purchase_date', '구입일'],
  ['use_start_date', '사용개시일'],
  ['payment_days', '총 처방일수'],
]
const ASSISTANCE: Needed = [
  ...PERSON,
  ['disability_name', '장애명'],
  // The server has swapped these two columns.
  ['assistance_device_name', '보장구 분류'],
  ['assistance_device_category', '보장구명'],
  ['purchase_date', '구입일'],
  ['model_name', '모델명'],
  ['manufacturer_name', '제조사'],
  ['base_amount', '기준액'],
  ['actual_purchase_amount', '실구입액'],
  ['claim_amount', '청구액'],
]

const TEST_RESULTS = [
  ...[1, 2, 3, 4, 5, 6, 7].map((number) => `gas_item${number}`),
  ...[1, 2, 3, 4, 5].map((number) => `oxygen_item${number}`),
]

/**
 * With an empty or unknown receipt type, no device fields are asked for; the missing type itself
 * is reported by the common fields.
 */
function neededOf(kind: ClaimKind, claim: Row): Needed {
  if (kind === 'diabetes') return DIABETES
  if (kind === 'assistance') return ASSISTANCE
  const both = claim.receipt_type === '동시접수'
  return [
    ...OXYGEN,
    ...(both || claim.receipt_type === '가정용' ? side('home', '가정용') : []),
    ...(both || claim.receipt_type === '휴대용' ? side('mobile', '휴대용') : []),
  ]
}

/** Labels of the empty required fields, in the order of the form. */
export function findMissingClaimFields(kind: ClaimKind, record: AnyClaim | null | undefined): string[] {
  if (!record) return []
  const claim = record as unknown as Row
  const missing = neededOf(kind, claim)
    .filter(([field]) => isBlankValue(claim[field]))
    .map(([, label]) => label)
  // One ticked result is enough. Here truthiness decides, so a stored 0 means not ticked.
  if (kind === 'oxygen' && !TEST_RESULTS.some((field) => claim[field]))
    missing.push('동맥혈 가스검사 / 산소포화도 검사결과 (체크된 항목 없음)')
  // Either approval number is enough, so one entry is added when both are blank.
  if (isBlankValue(claim.tax_invoice) && isBlankValue(claim.cash_receipt))
    missing.push('세금계산서 또는 현금영수증 승인번호')
  return missing
}
