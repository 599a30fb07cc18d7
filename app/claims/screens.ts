import type { AutomationValidationResult, CheckedPatient, RunDecision } from './batch/run-check'
import type { RunFiles, RunSelection } from './batch/run-file'
import type { DiabetesRow } from './diabetes/board/rows'
import type { HistoryTab } from './history/history-row'
import type { PatientFiles } from './oxygen/board/attach-files'
import type { OxygenPatientRow } from './oxygen/board/patients'
import type { MonthChoice } from './oxygen/board/picking'

/** The screens of this area, what they are given and what they answer, and what it tells the page. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    'oxygen-claim': (props: ClaimFormProps) => void
    'diabetes-claim': (props: ClaimFormProps) => void
    'assistive-claim': (props: ClaimFormProps) => void
    /** Answers how many products were registered. */
    'diabetes-register': (props?: object) => number
    /** Some out of many oxygen claims, for the next cycle or for deletion. */
    'next-claims': (props: { patients: readonly OxygenPatientRow[]; month: MonthChoice }) => {
      action: 'create' | 'delete'
      rows: OxygenPatientRow[]
    }
    'recent-claims': () => void
    /** Oxygen claims, and the stage to which they are brought. */
    'claim-stages': (props: { patients: readonly OxygenPatientRow[]; month: MonthChoice }) => {
      rows: OxygenPatientRow[]
      targetStatus: string
    }
    /** Files for the orders of many patients. */
    'claim-files': (props: { patients: readonly OxygenPatientRow[]; month: MonthChoice }) => PatientFiles[]
    /** Whom a run of many claims takes, and which papers go along. */
    'run-patients': (props: {
      patients: readonly OxygenPatientRow[]
      patientFilesMap: RunFiles
      patientExcludedFilesMap: RunFiles
      initialSelection?: RunSelection
    }) => RunSelection
    /** The same for diabetes: numbers of orders. Those in `sent` have gone out before; true when the insurer has said so. */
    'diabetes-run-patients': (props: {
      patients: readonly DiabetesRow[]
      initialSelection?: readonly number[]
      sent?: ReadonlyMap<number, boolean>
    }) => number[]
    /** What was found before the run; the boards of all kinds show it. */
    'run-check': (props: {
      validationResult: Partial<AutomationValidationResult>
      onEditClaim: (patient: CheckedPatient) => void
      onEditOrder: (patient: CheckedPatient) => void
    }) => RunDecision
  }
}

declare module '@/core/page/page-events' {
  interface PageEvents {
    /** A claim was looked at in its order; the panel beside the page shows its history. */
    'open-claim-history-panel': ClaimLookedAt
    'claim-deleted': { orderId: number; claimId: number }
    /** All claims of these orders are complete. */
    'claim-display-status-completed': { orderIds: number[] }
    /** A claim has changed; `source` says who caused it, so that nobody reloads for a change of their own. */
    'refresh-oxygen-patients': { source?: string }
    /** What a look-up at the insurer has found is stored, although the page that began it is gone. */
    'claim-crawl-recovered': { tab: HistoryTab; year?: number }
    /** A device's history has changed, for instance by a suspension. */
    'refresh-oxygen-history': void
  }
}

interface ClaimLookedAt {
  orderId?: string | number
  patientName?: string
  /** Opens the panel unless told otherwise. */
  autoOpen?: boolean
}

/** What openers of the three claim forms say; the forms read the rest from the server. */
export interface ClaimFormFacts {
  orderId: number | string
  /** The claim that is shown first; else the newest. */
  initialClaimId?: number | string
}
interface ClaimFormProps extends ClaimFormFacts {
  onClaimInfoSaved?: () => void
  onClaimDeleted?: (claim: { orderId: number; claimId: number }) => void
  onPatientTypeChanged?: (patientType: string) => void
  onClaimStepChanged?: () => void
}
