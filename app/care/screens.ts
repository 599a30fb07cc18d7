import type { RetrievalInspection } from '@bridge/server'
import type { ClaimPapers } from './board/claim-papers'

/** The patient of a care card. Unknown values are "". */
export interface CarePatient {
  patientName: string
  /** "YYYY-MM-DD" */
  birthDate: string
  phone: string
}

/** A patient's oxygen unit. Dates are "YYYY-MM-DD", unknown values "". */
export interface CareUnit {
  /** The order that rented the unit. */
  orderId: number | null
  number: string
  productName: string
  type: 'home' | 'portable'
  startDate: string
  endDate: string
  /** Id of the stored card, for a unit that the patient no longer has. */
  card?: number
}

/** A row of the due inspections. Unknown values are "-" or "". */
export interface SheetTarget {
  num: number
  name: string
  productName: string
  barcode: string
  visitCycle: string
}

/** A patient for whom documents can be made. Several units are joined by ", ". Unknown values are "-" or "". */
export interface DocumentPatient {
  name: string
  oxyNumber?: string
  oxyName?: string
  /** Used if there is no `oxyName`. */
  productName?: string
  /** "가정용", "휴대용" or "동시접수" */
  rentalType?: string
  /** Finds the patient's stored signature. */
  residentNumber?: string
}

/** The screens of this area, with their props and results. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** The care card of the patient's current units, or of all units of an ended order. */
    'care-card': (props: {
      patient: CarePatient
      units?: readonly CareUnit[]
      orderId?: number
      onSaved?: () => void
    }) => void
    /** Turns clients into recipients of basic livelihood, or back. */
    'basic-recipient': (props?: { onSaved?: () => void }) => void
    /**
     * Adds rented concentrators to the due inspections or the electricity discounts. Reports the result to the user and returns
     * the number added.
     */
    'inspection-targets': (props: {
      list: 'inspection' | 'discount'
      /** Management numbers that are already listed. */
      excludeOxyNumbers?: readonly string[]
    }) => number
    /** The visits to a patient. Each target has one sheet. */
    'inspection-sheet': (props: { target: SheetTarget; onSaved?: (visitCycle: string) => void }) => void
    /** All inspections of a returned unit, found by its barcode. */
    'returned-device': (props: { item: RetrievalInspection; onUpdated?: () => void }) => void
    /** Lets the user select patients, and returns their records as given. */
    'document-patients': (props: { patients: readonly DocumentPatient[] }) => DocumentPatient[]
    /** Preview of the claim documents of several recipients. */
    'claim-papers': (props: { papers: ClaimPapers }) => void
    /** One editable page per patient, saved together as one PDF. */
    'care-papers': (props: {
      kind: 'safetyEducation' | 'deviceReplacement'
      patients: readonly DocumentPatient[]
    }) => void
  }
}
