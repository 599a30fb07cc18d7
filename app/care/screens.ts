import type { RetrievalInspection } from '@bridge/server'
import type { ClaimPapers } from './board/claim-papers'

/** Whose card it is. What is not known is "". */
export interface CarePatient {
  patientName: string
  /** "YYYY-MM-DD" */
  birthDate: string
  phone: string
}

/** An oxygen unit at a patient's home. Days are "YYYY-MM-DD"; what is not known is "". */
export interface CareUnit {
  /** The order with which the patient got it. */
  orderId: number | null
  number: string
  productName: string
  type: 'home' | 'portable'
  startDate: string
  endDate: string
  /** Its stored card, for a unit that the patient no longer has. */
  card?: number
}

/** A row of the list of inspections that are due. "-" stands for nothing. */
export interface SheetTarget {
  num: number
  name: string
  productName: string
  barcode: string
  visitCycle: string
}

/** Somebody for whom a paper can be made. Several units are joined by ", "; "-" stands for nothing. */
export interface DocumentPatient {
  name: string
  oxyNumber?: string
  oxyName?: string
  /** The name of the product in lists that call it so. */
  productName?: string
  /** "가정용", "휴대용" or "동시접수" */
  rentalType?: string
  /** With it the patient's stored signature is put into the paper. */
  residentNumber?: string
}

/** The screens of this area, what they are given and what they answer. They read and store by themselves. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** The care card of the units that a patient has now, or of all units of an order that has ended. */
    'care-card': (props: {
      patient: CarePatient
      units?: readonly CareUnit[]
      orderId?: number
      onSaved?: () => void
    }) => void
    /** Makes clients recipients of basic livelihood, or ordinary again; tells of every change. */
    'basic-recipient': (props?: { onSaved?: () => void }) => void
    /**
     * Puts rented concentrators on the list of inspections that are due, or of discounts for electricity. Answers how many
     * were added; the user has been told.
     */
    'inspection-targets': (props: {
      list: 'inspection' | 'discount'
      /** Management numbers that stand on the list already. */
      excludeOxyNumbers?: readonly string[]
    }) => number
    /** The visits to a patient, kept on one sheet for each target; tells the cycle that was stored. */
    'inspection-sheet': (props: { target: SheetTarget; onSaved?: (visitCycle: string) => void }) => void
    /** All inspections of a unit that came back, found by its barcode; tells of every change. */
    'returned-device': (props: { item: RetrievalInspection; onUpdated?: () => void }) => void
    /** Some of many patients, the same records that were given. */
    'document-patients': (props: { patients: readonly DocumentPatient[] }) => DocumentPatient[]
    /** The papers of many basic recipients, before they are saved. */
    'claim-papers': (props: { papers: ClaimPapers }) => void
    /** A sheet for each patient, to be corrected and saved as one PDF. */
    'care-papers': (props: {
      kind: 'safetyEducation' | 'deviceReplacement'
      patients: readonly DocumentPatient[]
    }) => void
  }
}
