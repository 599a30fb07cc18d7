import { todayInKorea } from '@/core'
import type { OxygenPatientRow } from '../../oxygen/board/patient-row'
import { getClaimRelevantEndDate } from '../../oxygen/board/picking'
import { countOf } from '../../oxygen/sides'
import type { ClaimRunStep } from '../../run/claim-task'
import type { RunFile } from '../run-file'

/** The step that a claim's stage waits for. */
export function stepOf({ status }: Pick<OxygenPatientRow, 'status'>): ClaimRunStep | null {
  return status === '위임내역등록' || status === '청구등록' ? status : null
}

type ClaimState = Pick<OxygenPatientRow, 'status' | 'isSuspended' | 'isReturned'>

/** Nothing is claimed while the therapy is suspended. After a return, only the last claim is. */
export const isAutomationTarget = (row: ClaimState): boolean =>
  !row.isSuspended && (row.isReturned ? row.status === '청구등록' : stepOf(row) !== null)

/** Whether the claimed days are not over yet. A delegation doesn't depend on them. */
export const isInUse = (row: OxygenPatientRow): boolean =>
  stepOf(row) === '청구등록' && getClaimRelevantEndDate(row) >= todayInKorea()

/** Recipients of basic livelihood are claimed on paper. */
export const isClaimedOnPaper = ({ patientType }: Pick<OxygenPatientRow, 'patientType'>): boolean =>
  patientType === '기초'

type Cycle = Pick<OxygenPatientRow, 'homeCount' | 'mobileCount' | 'renewalHome' | 'renewalMobile'>

/** First claims and renewals need more documents, so they are listed first. */
export const isPriorityPatient = (row: Cycle): boolean =>
  countOf(row.homeCount) === 1 || countOf(row.mobileCount) === 1 || row.renewalHome || row.renewalMobile

export const priorityFirst = <Row extends Cycle>(rows: readonly Row[]): Row[] => [
  ...rows.filter(isPriorityPatient),
  ...rows.filter((row) => !isPriorityPatient(row)),
]

/** Default selection. From the third claim on, the insurer has prescription and contract, unless they were renewed. */
export function firstChoice<File extends Pick<RunFile, 'fileName'>>(row: Cycle, files: readonly File[]) {
  const isKnown = Math.max(countOf(row.homeCount), countOf(row.mobileCount)) >= 3
  if (!isKnown || row.renewalHome || row.renewalMobile) return files
  return files.filter(({ fileName }) => !/처방전|계약서/.test(fileName))
}

/** Words in the file names of tax documents. Boards and groups use different ones. */
export const TAX_PAPERS = { board: ['계산서', '영수증'], groups: ['세금계산서', '현금영수증'] } as const

/** Documents that a step sends. A tax document with an approval number is left out: the insurer finds it by the number. */
export function filterFilesByStep<File extends Pick<RunFile, 'fileName'>>(
  files: readonly File[],
  step: ClaimRunStep | null,
  issued: Pick<OxygenPatientRow, 'taxInvoice' | 'cashReceipt'>,
  taxPapers: readonly string[] = TAX_PAPERS.board,
): File[] {
  const named = (...words: readonly string[]) =>
    files.filter(({ fileName }) => words.some((word) => fileName.includes(word)))
  if (!step) return [...files]
  if (step === '위임내역등록') return named('신분증', '위임장')
  const known = new Set([
    ...(issued.taxInvoice ? named('세금계산서') : []),
    ...(issued.cashReceipt ? named('현금영수증') : []),
  ])
  return named('처방전', ...taxPapers, '계약서').filter((file) => !known.has(file))
}
