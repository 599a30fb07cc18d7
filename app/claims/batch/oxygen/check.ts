import { compactResidentNumber } from '@/core'
import type { ClaimValidationContext } from '../../checks/consistency'
import type { OxygenPatientRow } from '../../oxygen/board/patient-row'
import { countOf, KIND_OF, sidesOf, type Side } from '../../oxygen/sides'
import type { ClaimRunStep } from '../../run/claim-task'
import { findIssues, sortChecked, type AutomationIssue, type AutomationValidationResult } from '../run-check'
import { hasFile, type RunFile, type RunFiles } from '../run-file'
import { isInUse, stepOf } from './targets'

export interface Certificate {
  name: string
  password: string
}

/** The claim's own certificate; the company's by default. Claims carry old copies of the company's password. */
export function certificateOf({ record }: OxygenPatientRow, company: Certificate): Certificate {
  const name = record.certificate_id?.trim() || company.name
  const own = name === company.name.trim() ? '' : record.certificate_pw?.trim()
  return { name, password: own || company.password }
}

const unless =
  (level: AutomationIssue['level']) =>
  (isMet: unknown, field: string, message: string): AutomationIssue[] =>
    isMet ? [] : [{ level, field, message }]
const [error, warning] = [unless('error'), unless('warning')]

/** Errors and warnings for a step. */
export function validatePatientForAutomation(
  row: OxygenPatientRow,
  step: ClaimRunStep,
  files: readonly RunFile[],
  company: Certificate,
  order: ClaimValidationContext,
): AutomationIssue[] {
  const certificate = certificateOf(row, company)
  const number = compactResidentNumber(row.residentNumber)
  return [
    error(certificate.name.trim(), '공인인증서 ID', '공인인증서 ID가 없습니다 (시스템 관리 > 회사 정보)'),
    error(
      certificate.password.trim(),
      '공인인증서 PW',
      '공인인증서 비밀번호가 없습니다 (시스템 관리 > 회사 정보)',
    ),
    error(row.name, '환자명', '환자명이 없습니다'),
    error(/^\d{13}$/.test(number), '주민등록번호', '주민등록번호가 없거나 13자리가 아닙니다'),
    step === '청구등록' ? checkClaim(row, files) : checkDelegation(files),
    findIssues('oxygen', step, row.record, order),
  ].flat()
}

const checkDelegation = (files: readonly RunFile[]): AutomationIssue[] => [
  ...error(hasFile(files, '신분증'), '신분증 파일', '신분증 파일이 첨부되지 않았습니다'),
  ...warning(hasFile(files, '위임장'), '위임장 파일', '위임장 파일이 첨부되지 않았습니다'),
]

function checkClaim(row: OxygenPatientRow, files: readonly RunFile[]): AutomationIssue[] {
  const sides = sidesOf(row.receiptType)
  const start = row.startDate || row.orderOxygenStart
  const end = row.endDate || row.orderOxygenEnd
  const isRenewal = { home: row.renewalHome, mobile: row.renewalMobile }
  const isNew = sides.some((side) => countOf(row[`${side}Count`]) === 1 || isRenewal[side])
  return [
    error(row.receiptType, '접수구분', '접수구분(가정용/휴대용/동시접수)이 없습니다'),
    error(row.oxygenDate, '처방일', '처방전 발행일이 없습니다'),
    error(start && end, '처방기간', '처방기간 시작일 또는 종료일이 없습니다'),
    warning(row.diseaseName, '질병명', '질병명이 없습니다'),
    warning(row.diseaseCode, '질병코드', '질병코드가 없습니다'),
    warning(row.doctorLicense, '의사면허번호', '의사면허번호가 없습니다'),
    warning(row.specialistLicense, '전문의번호', '전문의번호가 없습니다'),
    ...sides.map((side) => checkSide(row, side)),
    warning(!isInUse(row), '사용기간', '사용기간이 아직 끝나지 않았습니다'),
    warning(
      row.taxInvoice || hasFile(files, '세금계산서'),
      '세금계산서',
      '세금계산서 승인번호와 파일이 모두 없습니다',
    ),
    warning(
      row.cashReceipt || hasFile(files, '현금영수증'),
      '현금영수증',
      '현금영수증 승인번호와 파일이 모두 없습니다',
    ),
    error(!isNew || hasFile(files, '처방전'), '처방전 파일', '처방전 파일이 첨부되지 않았습니다'),
    error(!isNew || hasFile(files, '계약서'), '표준계약서 파일', '표준계약서 파일이 첨부되지 않았습니다'),
  ].flat()
}

function checkSide(row: OxygenPatientRow, side: Side): AutomationIssue[] {
  const kind = KIND_OF[side]
  return [
    error(
      row[`${side}StartDate`] && row[`${side}EndDate`],
      `${kind} 사용기간`,
      `${kind} 사용기간 시작/종료일이 없습니다`,
    ),
    warning(row[`${side}Count`], `${kind} 청구차수`, `${kind} 청구차수가 없습니다`),
    warning(row[`${side}OxygenNumber`], `${kind} 관리번호`, `${kind} 산소발생기 관리번호가 없습니다`),
  ].flat()
}

export const validateAllSelectedPatients = (
  rows: readonly OxygenPatientRow[],
  files: RunFiles,
  company: Certificate,
  orders: ReadonlyMap<number, ClaimValidationContext>,
): AutomationValidationResult<OxygenPatientRow> =>
  sortChecked(
    rows.flatMap((patient) => {
      const step = stepOf(patient)
      if (!step) return []
      const [own, order] = [files.get(patient.id) ?? [], orders.get(patient.id) ?? {}]
      const issues = validatePatientForAutomation(patient, step, own, company, order)
      return { patient, step, issues }
    }),
  )
