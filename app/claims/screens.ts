import type { AutomationValidationResult, CheckedPatient, RunDecision } from './batch/run-check'
import type { RunFiles, RunSelection } from './batch/run-file'
import type { DiabetesRow } from './diabetes/board/rows'
import type { HistoryTab } from './history/history-row'
import type { PatientFiles } from './oxygen/board/attach-files'
import type { OxygenPatientRow } from './oxygen/board/patients'
import type { MonthChoice } from './oxygen/board/picking'

/** Screens of this area with their props and results, and its page events. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    'oxygen-claim': (props: ClaimFormProps) => void
    'diabetes-claim': (props: ClaimFormProps) => void
    'assistive-claim': (props: ClaimFormProps) => void
    /** Returns the number of registered products. */
    'diabetes-register': (props?: object) => number
    /** Selects oxygen claims to delete, or to create the next cycle for. */
    'next-claims': (props: { patients: readonly OxygenPatientRow[]; month: MonthChoice }) => {
      action: 'create' | 'delete'
      rows: OxygenPatientRow[]
    }
    'recent-claims': () => void
    /** Selects oxygen claims and their new stage. */
    'claim-stages': (props: { patients: readonly OxygenPatientRow[]; month: MonthChoice }) => {
      rows: OxygenPatientRow[]
      targetStatus: string
    }
    /** Selects files to attach to the orders of many patients. */
    'claim-files': (props: { patients: readonly OxygenPatientRow[]; month: MonthChoice }) => PatientFiles[]
    /** Selects the patients and documents of a batch run. */
    'run-patients': (props: {
      patients: readonly OxygenPatientRow[]
      patientFilesMap: RunFiles
      patientExcludedFilesMap: RunFiles
      initialSelection?: RunSelection
    }) => RunSelection
    /** Returns order ids. `sent`: orders whose claim was sent before; true if the insurer has confirmed it. */
    'diabetes-run-patients': (props: {
      patients: readonly DiabetesRow[]
      initialSelection?: readonly number[]
      sent?: ReadonlyMap<number, boolean>
    }) => number[]
    /** Shows what the check before a batch run has found. */
    'run-check': (props: {
      validationResult: Partial<AutomationValidationResult>
      onEditClaim: (patient: CheckedPatient) => void
      onEditOrder: (patient: CheckedPatient) => void
    }) => RunDecision
  }
}

declare module '@/core/page/page-events' {
  interface PageEvents {
    /** A claim was opened in its order: the side panel shows its history. */
    'open-claim-history-panel': OpenedClaim
    'claim-deleted': { orderId: number; claimId: number }
    /** All claims of these orders are complete. */
    'claim-display-status-completed': { orderIds: number[] }
    /** A claim has changed. `source` is the sender, which ignores its own event. */
    'refresh-oxygen-patients': { source?: string }
    /** The result of a look-up was stored after its page had been reloaded. */
    'claim-crawl-recovered': { tab: HistoryTab; year?: number }
    /** A device's history has changed, for instance by a suspension. */
    'refresh-oxygen-history': void
  }
}

interface OpenedClaim {
  orderId?: string | number
  patientName?: string
  /** Default: true. */
  autoOpen?: boolean
}

/** Props of the three claim forms, which read everything else from the server. */
export interface ClaimFormFacts {
  orderId: number | string
  /** The claim shown first. Default: the newest. */
  initialClaimId?: number | string
}
interface ClaimFormProps extends ClaimFormFacts {
  onClaimInfoSaved?: () => void
  onClaimDeleted?: (claim: { orderId: number; claimId: number }) => void
  onPatientTypeChanged?: (patientType: string) => void
  onClaimStepChanged?: () => void
}
