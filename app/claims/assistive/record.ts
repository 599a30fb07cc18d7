/*
 * Converts a claim between the stored row, the form and the data sent to the server. The tables
 * below drive the reading, the sending and the types of the form, so a field added to one of them
 * takes part in all three, except that flags and the two device fields are sent by hand. Which
 * table a field is in decides how its value is converted.
 */
import type { AssistiveClaim } from '@bridge/server'
import { todayInKorea, wonDigits } from '@/core'
import { dayOf } from '@/core/text/days'
import { digitsOf, firstNumberOf } from '@/core/text/digits'
import { textOf } from '@/core/text/text'
import { isHearingAid } from './device-items'

/**
 * Form fields and their columns on the server, which has swapped those of device class and item. Only this file knows the
 * columns. In the form, dates are "YYYY-MM-DD" or "", amounts are digits.
 */
const TEXTS = {
  name: 'name',
  residentNumber: 'number',
  phone: 'phone',
  disabilityName: 'disability_name',
  modelName: 'model_name',
  manufacturerName: 'manufacturer_name',
  productSerialNumber: 'product_serial_number',
  standardCode: 'standard_code',
  documentNumber: 'document_number',
  doctorLicenseNo: 'doctor_license_no',
  doctorName: 'doctor_name',
  careInstitutionNo: 'care_institution_no',
  careInstitutionName: 'care_institution_name',
  patientStatus: 'patient_status',
  cashReceipt: 'cash_receipt',
  taxInvoice: 'tax_invoice',
  status: 'status',
} as const satisfies Record<string, keyof AssistiveClaim>
/**
 * Kept apart from `TEXTS` because these two are sent under other names than those in the form, so
 * `pick` cannot be used for them.
 */
const SWAPPED = {
  deviceClass: 'assistance_device_name',
  deviceItem: 'assistance_device_category',
} as const satisfies Record<string, keyof AssistiveClaim>
/**
 * Read with `dayOf`. An empty date is sent as null, not as an empty string.
 */
const DAYS = {
  purchaseDate: 'purchase_date',
  prescriptionDate: 'prescription_date',
  manufactureDate: 'manufacture_date',
  cashReceiptDate: 'cash_receipt_date',
  taxInvoiceDate: 'tax_invoice_date',
  claimCompletedDate: 'claim_completed_date',
} as const satisfies Record<string, keyof AssistiveClaim>
/**
 * Read with `wonDigits`, so "432,000" becomes "432000". They stay strings in the form and when
 * sent.
 */
const AMOUNTS = {
  baseAmount: 'base_amount',
  noticeAmount: 'notice_amount',
  actualPurchaseAmount: 'actual_purchase_amount',
  personalAmount: 'personal_amount',
  claimAmount: 'claim_amount',
  cashReceiptAmount: 'cash_receipt_amount',
  taxInvoiceAmount: 'tax_invoice_amount',
} as const satisfies Record<string, keyof AssistiveClaim>
/** Audiometry before a hearing aid is prescribed and after it was fitted. */
const HEARING = {
  prescPureToneLeft: 'presc_pure_tone_left',
  prescPureToneRight: 'presc_pure_tone_right',
  prescSpeechDiscLeft: 'presc_speech_disc_left',
  prescSpeechDiscRight: 'presc_speech_disc_right',
  inspectionDate: 'inspection_date',
  inspDoctorLicenseNo: 'insp_doctor_license_no',
  inspDoctorName: 'insp_doctor_name',
  inspCareInstitutionNo: 'insp_care_institution_no',
  inspCareInstitutionName: 'insp_care_institution_name',
  inspPureToneLeft: 'insp_pure_tone_left',
  inspPureToneRight: 'insp_pure_tone_right',
  inspSpeechDiscLeft: 'insp_speech_disc_left',
  inspSpeechDiscRight: 'insp_speech_disc_right',
  deviceLR: 'device_lr',
} as const satisfies Record<string, keyof AssistiveClaim>
/**
 * `prescInstSame` is sent as 1 or 0 within the hearing part, the other two as booleans beside the
 * texts.
 */
const FLAGS = {
  severeDisability: 'severe_disability',
  nonSevereDisability: 'non_severe_disability',
  prescInstSame: 'presc_inst_same',
} as const satisfies Record<string, keyof AssistiveClaim>

export type AssistiveText =
  keyof typeof TEXTS | keyof typeof SWAPPED | keyof typeof DAYS | keyof typeof AMOUNTS | keyof typeof HEARING
export type AssistiveClaimForm = Record<AssistiveText, string> & Record<keyof typeof FLAGS, boolean>

/**
 * `Object.entries` types its keys as plain strings. The cast restores the field names, so that the
 * loops below can assign to the form.
 */
const entries = <Columns extends object>(columns: Columns) =>
  Object.entries(columns) as [keyof Columns, Columns[keyof Columns]][]
/**
 * Every field of the form is set even if the row lacks its column, so an empty row gives a blank
 * form. `claimOfOrder` starts from one.
 */
export function assistiveClaimOfRow(row: Partial<AssistiveClaim>): AssistiveClaimForm {
  const claim = {} as AssistiveClaimForm
  for (const [name, column] of entries({ ...TEXTS, ...SWAPPED, ...HEARING }))
    claim[name] = textOf(row[column])
  for (const [name, column] of entries(DAYS)) claim[name] = dayOf(row[column])
  for (const [name, column] of entries(AMOUNTS)) claim[name] = wonDigits(row[column])
  for (const [name, column] of entries(FLAGS)) claim[name] = Boolean(row[column])
  // Must follow the loop over `HEARING`, which has read this date as plain text.
  claim.inspectionDate = dayOf(row.inspection_date)
  return claim
}

/**
 * Most fields are sent under their form names, not under the column names of the tables. The
 * conversions that differ are written out below.
 */
export function sentAssistiveClaim(claim: AssistiveClaimForm) {
  // Uses just the keys of a table. The column names in its values play no part in sending.
  const pick = <Name extends AssistiveText>(columns: Record<Name, string>, value: (name: Name) => unknown) =>
    Object.fromEntries((Object.keys(columns) as Name[]).map((name) => [name, value(name)]))
  // Later entries replace earlier ones. `residentNumber` and `phone` are first copied from `TEXTS`
  // as typed and then replaced by their digits, so they must stay below the first spread. The same
  // holds for `inspectionDate` and `HEARING` within the hearing part.
  return {
    ...pick({ ...TEXTS, ...AMOUNTS }, (name) => claim[name]),
    ...pick(DAYS, (name) => claim[name] || null),
    residentNumber: digitsOf(claim.residentNumber),
    phone: firstNumberOf(claim.phone),
    severeDisability: claim.severeDisability,
    nonSevereDisability: claim.nonSevereDisability,
    assistanceDeviceName: claim.deviceClass,
    assistanceDeviceCategory: claim.deviceItem,
    hearing: isHearingAid(claim.deviceClass)
      ? {
          ...pick(HEARING, (name) => claim[name]),
          inspectionDate: claim.inspectionDate || null,
          prescInstSame: claim.prescInstSame ? 1 : 0,
        }
      : null,
  }
}

/** Stages that staff can set. Others are set by a fax to the insurer's branch. */
export const ASSISTIVE_STAGES = ['청구정보저장', '청구등록', '청구완료'] as const
/** The date of completion is set and cleared together with the stage. */
export const statusChange = (status: string) => ({
  status,
  claimCompletedDate: status === '청구완료' ? todayInKorea() : null,
})
export const ASSISTIVE_PATIENT_TYPES = ['일반', '차상위', '기초', '의료급여'] as const
