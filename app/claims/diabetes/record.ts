/*
 * Translates diabetes claims between server rows and the form, where apart from one flag the
 * values are strings, and keeps the rules for claim kinds, stages and LOT numbers. The column
 * tables drive the reading, and the form type comes from their keys, so a field added to a table
 * appears in both. Sending uses the form's names instead of the columns. LOT numbers travel as one
 * comma-separated string, which `lotSlots` splits for input and `lotOf` joins again.
 */
import type { DiabetesClaim, DiabetesClaimRecord } from '@bridge/server'
import { dayOf } from '@/core/text/days'
import { wonDigits } from '@/core/text/money'
import { digitsOf, firstNumberOf } from '@/core/text/digits'

/** Form fields and their columns on the server. Only this file knows the columns. In the form, dates are "YYYY-MM-DD" or "". */
const TEXTS = {
  name: 'name',
  residentNumber: 'number',
  phone: 'phone',
  diabetesType: 'diabetes_type',
  insulinType: 'insulin_type',
  doctorLicense: 'doctor_number',
  specialistLicense: 'specialist_number',
  diseaseCode: 'disease_code',
  diseaseName: 'disease_name',
  bloodSugarCount: 'blood_count',
  insulinInjectionCount: 'insulin_count',
  paymentDays: 'payment_days',
  taxInvoiceApprovalNumber: 'tax_invoice',
  cashReceiptApprovalNumber: 'cash_receipt',
  cgmWearingDays: 'cgm_wearing_days',
  cgmWearingRatio: 'cgm_wearing_ratio',
  cgmGlucoseAverage: 'cgm_glucose_average',
  cgmCoefficientVariation: 'cgm_coefficient_variation',
  cgmStandardDeviation: 'cgm_standard_deviation',
  cgmHba1cTestValue: 'cgm_hba1c_test_value',
  lot: 'cgm_lot',
} as const satisfies Record<string, keyof DiabetesClaim>
/**
 * The table in which a field stands decides how it is read: these go through `wonDigits`, the ones
 * below through `dayOf`.
 */
const AMOUNTS = {
  taxInvoiceAmount: 'tax_invoice_amount',
  cashReceiptAmount: 'cash_receipt_amount',
} as const satisfies Record<string, keyof DiabetesClaim>
const DAYS = {
  prescriptionDate: 'diabetes_date',
  purchaseDate: 'purchase_date',
  useStartDate: 'use_start_date',
  taxInvoiceDate: 'tax_invoice_date',
  cashReceiptDate: 'cash_receipt_date',
  expectedDeliveryDate: 'expected_delivery_date',
  cgmMonitoringStartDate: 'cgm_monitoring_start_date',
  cgmMonitoringEndDate: 'cgm_monitoring_end_date',
  cgmHba1cTestDate: 'cgm_hba1c_test_date',
} as const satisfies Record<string, keyof DiabetesClaim>

/**
 * `Object.entries` gives the keys as plain strings. The cast restores the field names, so the
 * loops can assign to the form.
 */
const names = <Columns extends object>(columns: Columns) =>
  Object.entries(columns) as [keyof Columns, keyof DiabetesClaim][]
const texts = names(TEXTS)
const amounts = names(AMOUNTS)
const days = names(DAYS)

export type DiabetesClaimForm = Record<
  keyof typeof TEXTS | keyof typeof AMOUNTS | keyof typeof DAYS,
  string
> & {
  /** The claim is for glucose sensors. */
  continuousGlucose: boolean
}

export function diabetesClaimOfRow(row: Partial<DiabetesClaim>): DiabetesClaimForm {
  // The cast covers an object that is still incomplete. The three loops fill in the rest, and a
  // missing text column becomes an empty string.
  const claim = { continuousGlucose: isSensorClaim(row) } as DiabetesClaimForm
  for (const [name, column] of texts) claim[name] = String(row[column] ?? '').trim()
  for (const [name, column] of amounts) claim[name] = wonDigits(row[column])
  for (const [name, column] of days) claim[name] = dayOf(row[column])
  return claim
}

/**
 * An empty row goes through the same loops, so a blank claim has all the fields.
 */
export const blankDiabetesClaim = (fields: Partial<DiabetesClaimForm> = {}): DiabetesClaimForm => ({
  ...diabetesClaimOfRow({}),
  ...fields,
})

export function sentDiabetesClaim(claim: DiabetesClaimForm): DiabetesClaimRecord {
  // An empty day is sent as null, not as an empty string.
  const sent = Object.fromEntries(days.map(([name]) => [name, claim[name] || null]))
  // The converted values follow the spread of the claim and replace the raw ones. LOT pieces are
  // trimmed, but empty ones stay, because the position tells the unit: "A1, ,B2" becomes "A1,,B2".
  return {
    ...claim,
    ...sent,
    residentNumber: digitsOf(claim.residentNumber),
    phone: firstNumberOf(claim.phone),
    continuousGlucose: claim.continuousGlucose ? 1 : 0,
    lot: claim.lot
      .split(',')
      .map((lot) => lot.trim())
      .join(','),
  }
}

/** A new claim has no LOT numbers and issued documents. */
export const WITHOUT_DOCUMENTS = {
  lot: '',
  taxInvoiceApprovalNumber: '',
  taxInvoiceDate: '',
  taxInvoiceAmount: '',
  cashReceiptApprovalNumber: '',
  cashReceiptDate: '',
  cashReceiptAmount: '',
}

/** The second claim of a prescription: sensors and other supplies are claimed separately. */
export const siblingClaim = (claim: DiabetesClaimForm): DiabetesClaimForm => ({
  ...claim,
  ...WITHOUT_DOCUMENTS,
  continuousGlucose: !claim.continuousGlucose,
})

type Named = { num?: number; continuous_glucose?: unknown }
/**
 * Takes 1 or true alike, since the form passes a boolean under the same name. Zero, null and a
 * missing value mean other supplies.
 */
export const isSensorClaim = (claim: Named): boolean => Boolean(claim.continuous_glucose)
/** Distinguishes the two claims of an order. */
export const suppliesOf = (claim: Named): string => (isSensorClaim(claim) ? '연속혈당전극' : '소모성재료')

/**
 * An approval number made of spaces counts as not issued.
 */
export const isIssued = (approvalNumber: string | null | undefined): boolean => !!approvalNumber?.trim()

/**
 * The first stage is also the default in `diabetesStageOf`, so the order matters.
 */
const DIABETES_STAGES = ['청구정보저장', '환자등록', '위임내역등록', '청구등록', '청구완료'] as const
const BASIC_DIABETES_STAGES = ['청구정보저장', '서류준비', '서류전송', '청구완료'] as const

/** Stages that staff can set. */
export const diabetesStagesOf = (patientType: string): readonly string[] =>
  patientType === '기초' ? BASIC_DIABETES_STAGES : DIABETES_STAGES

/**
 * An empty status counts like a missing one.
 */
export const diabetesStageOf = ({ status }: Pick<DiabetesClaim, 'status'>): string =>
  status || DIABETES_STAGES[0]

interface LotSlot {
  label: string
  lot: string
}

/** One entry for each delivered unit, filled from the stored list. */
export function lotSlots(lines: readonly { name: string; quantity: number }[], lot: string): LotSlot[] {
  // Pieces are assigned by position across all lines. Two units of one product and one of another
  // with "L1,,L3" give "L1", an empty slot and "L3". Missing pieces become empty and surplus ones
  // are dropped, so the lines must keep their order between storing and reading.
  const pieces = lot.split(',')
  return lines
    .flatMap(({ name, quantity }) => {
      // A quantity of 2.5 gives two slots, and 0 still gives one. Numbering such as "#1" appears
      // only from two units on.
      const units = Math.floor(quantity) || 1
      const product = name || '품목'
      return Array.from({ length: units }, (_, unit) => (units > 1 ? `${product} #${unit + 1}` : product))
    })
    .map((label, index) => ({ label, lot: pieces[index] ?? '' }))
}

/** Commas separate the numbers, so a number cannot contain one. */
export const lotOf = (slots: readonly LotSlot[]): string =>
  slots.map(({ lot }) => lot.replaceAll(',', ' ')).join(',')
