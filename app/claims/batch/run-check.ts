import type { ClaimRunStep } from '../run/claim-task'

/** What is found before a run. Errors do not bar a claim by themselves: the user decides. */
export interface AutomationIssue {
  level: 'error' | 'warning'
  /** What was looked at, such as "환자명". */
  field: string
  message: string
}

/** Whom the dialog shows; the boards give their own rows. */
export interface CheckedPatient {
  id: number
  name: string
  /** Said of the claim in place of its devices and cycles. */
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
  /** `warnings` are those that the same patient has besides. */
  errors: (Found<Patient> & { warnings: AutomationIssue[] })[]
}

/** What the user makes of it: on, without some, or back to the choice of patients. */
export type RunDecision = { goesOn: true; without: number[] } | { goesOn: false }

/** Sorts them by the worst that was found, each list in the order given. */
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

/** These two stand in the order, not in the claim. */
export const needsOrderEdit = (issues: readonly AutomationIssue[]): boolean =>
  issues.some(({ field }) => field === '환자명' || field === '주민등록번호')

export function getPatientInfo({ infoLabel, receiptType, homeCount, mobileCount }: CheckedPatient): string {
  if (infoLabel) return infoLabel
  const [home, mobile] = [homeCount || '-', mobileCount || '-']
  if (receiptType === '가정용') return `가정용 ${home}`
  if (receiptType === '휴대용') return `휴대용 ${mobile}`
  if (receiptType === '동시접수') return `동시접수 ${home}/${mobile}`
  return homeCount || mobileCount || '-'
}
