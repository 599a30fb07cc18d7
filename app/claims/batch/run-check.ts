import { todayInKorea } from '@/core'
import { checkClaimConsistency, type ClaimValidationContext } from '../checks/consistency'
import type { AnyClaim, ClaimKind } from '../kinds'
import type { ClaimRunStep } from '../run/claim-task'

/** A finding of the check before a run. The user can send claims despite errors. */
export interface AutomationIssue {
  level: 'error' | 'warning'
  /** The checked field, such as "환자명". */
  field: string
  message: string
  /** The claim is not sent, even if the user continues with all. */
  isBlocking?: boolean
}

/** A patient in the dialog. Boards pass their own rows. */
export interface CheckedPatient {
  id: number
  name: string
  /** Shown instead of devices and cycles. */
  infoLabel?: string
  receiptType?: string
  homeCount?: string
  mobileCount?: string
}

interface Checked<Patient> {
  patient: Patient
  step: ClaimRunStep
}
interface Found<Patient> extends Checked<Patient> {
  issues: AutomationIssue[]
}
export interface AutomationValidationResult<Patient extends CheckedPatient = CheckedPatient> {
  passed: Checked<Patient>[]
  warnings: Found<Patient>[]
  /** `warnings` are additional findings for the same patient. */
  errors: (Found<Patient> & { warnings: AutomationIssue[] })[]
}

/** The user continues, perhaps without some patients, or goes back to choosing them. */
export type RunDecision = { continues: true; without: number[] } | { continues: false }

/** Groups patients by their worst finding. */
export function sortChecked<Patient extends CheckedPatient>(
  found: readonly Found<Patient>[],
): AutomationValidationResult<Patient> {
  const result: AutomationValidationResult<Patient> = { passed: [], warnings: [], errors: [] }
  for (const { patient, step, issues } of found) {
    const errors = issues.filter(({ level }) => level === 'error')
    const warnings = issues.filter(({ level }) => level === 'warning')
    if (errors.length) result.errors.push({ patient, step, issues: errors, warnings })
    else if (warnings.length) result.warnings.push({ patient, step, issues: warnings })
    else result.passed.push({ patient, step })
  }
  return result
}

/** What speaks against sending a claim, as its order shows it. Only a registration can be blocked. */
export const findIssues = (
  kind: ClaimKind,
  step: ClaimRunStep,
  claim: AnyClaim,
  context: ClaimValidationContext,
): AutomationIssue[] =>
  checkClaimConsistency(kind, claim, { today: todayInKorea(), ...context }).map(
    ({ text, rejectCategory, blocksRun }) => {
      const isBlocking = blocksRun === true && step === '청구등록'
      const level = isBlocking ? 'error' : 'warning'
      return { level, field: rejectCategory ?? '청구정보', message: text, isBlocking }
    },
  )

/** Why a run doesn't send the claim; undefined if it does. */
export function whyBlocked(...about: Parameters<typeof findIssues>): string | undefined {
  const found = findIssues(...about).find(({ isBlocking }) => isBlocking)
  return found && `${found.message}. 그래도 청구하려면 주문서에서 진행해주세요.`
}

export const isBlocked = (issues: readonly AutomationIssue[]): boolean =>
  issues.some(({ isBlocking }) => isBlocking)

/** These two fields belong to the order, not to the claim. A blocked claim can still be sent from its order. */
export const needsOrderEdit = (issues: readonly AutomationIssue[]): boolean =>
  isBlocked(issues) || issues.some(({ field }) => field === '환자명' || field === '주민등록번호')

export function getPatientInfo({ infoLabel, receiptType, homeCount, mobileCount }: CheckedPatient): string {
  if (infoLabel) return infoLabel
  const [home, mobile] = [homeCount || '-', mobileCount || '-']
  if (receiptType === '가정용') return `가정용 ${home}`
  if (receiptType === '휴대용') return `휴대용 ${mobile}`
  if (receiptType === '동시접수') return `동시접수 ${home}/${mobile}`
  return homeCount || mobileCount || '-'
}
