/*
 * Lists what is missing from a diabetes claim before an automated run. Its own table of required
 * columns comes first, followed by the issues that findIssues reports for the stage 청구등록. Without
 * a claim there is a single error and no further check.
 */
import type { DiabetesClaim } from '@bridge/server'
import { compactResidentNumber } from '@/core'
import { findIssues, type AutomationIssue } from '../../batch/run-check'
import type { ClaimValidationContext } from '../../checks/consistency'

const FIELDS = [
  ['error', 'name', '환자명', '환자명이 없습니다'],
  ['error', 'number', '주민등록번호', '주민등록번호가 없거나 13자리가 아닙니다'],
  ['error', 'diabetes_date', '처방일', '처방전 발행일이 없습니다'],
  ['error', 'diabetes_type', '당뇨구분', '당뇨구분이 없습니다'],
  ['error', 'insulin_type', '인슐린투여', '인슐린 투여 여부가 없습니다'],
  ['warning', 'disease_code', '상병코드', '상병코드가 없습니다'],
  ['warning', 'doctor_number', '의사면허번호', '의사면허번호가 없습니다'],
  ['warning', 'specialist_number', '전문의번호', '전문의자격번호가 없습니다'],
  ['warning', 'payment_days', '처방기간', '총 처방기간이 없습니다'],
  ['warning', 'tax_invoice', '세금계산서', '세금계산서 승인번호가 없습니다'],
  ['warning', 'cash_receipt', '현금영수증', '현금영수증 승인번호가 없습니다'],
] as const

export function checkDiabetesClaim(
  claim: DiabetesClaim | null,
  order: ClaimValidationContext,
): AutomationIssue[] {
  if (!claim) return [{ level: 'error', field: '청구정보', message: '청구 정보가 없습니다' }]
  // The resident number must have 13 digits once compacted, so 600101-1234567 passes and 60010
  // does not. In other columns null, undefined and blanks count as missing, but the number 0
  // counts as given.
  const isGiven = (column: (typeof FIELDS)[number][1]) =>
    column === 'number'
      ? /^\d{13}$/.test(compactResidentNumber(claim.number))
      : String(claim[column] ?? '').trim() !== ''
  const missing = FIELDS.filter(([, column]) => !isGiven(column))
  return [
    ...missing.map(([level, , field, message]) => ({ level, field, message })),
    ...findIssues('diabetes', '청구등록', claim, order),
  ]
}
