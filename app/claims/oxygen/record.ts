/*
 * Converts oxygen claims between response rows, the form and requests. Three tables pair each
 * field with its column, and the table that holds a field decides its type, its blank value and
 * its conversion. `claimOfRow` reads a row by column, `blankClaim` starts a claim without one, and
 * `sentClaim` turns the form into request values under the form's own names.
 */
import type { OxygenClaim, OxygenClaimRecord } from '@bridge/server'
import { dayOf } from '@/core/text/days'
import { digitsOf, firstNumberOf } from '@/core/text/digits'

/**
 * Fields of an oxygen claim, named as in requests, with their columns in responses. Only this file knows the columns. Dates
 * are "YYYY-MM-DD" or "", counts "3차" or "", flags true or false.
 */
const TEXTS = {
  name: 'name',
  residentNumber: 'number',
  phone: 'phone',
  diseaseName: 'disease_name',
  diseaseCode: 'disease_code',
  doctorLicense: 'doctor_number',
  specialistLicense: 'specialist_number',
  issuanceType: 'issuance_type',
  receiptType: 'receipt_type',
  patientType: 'patient_type',
  status: 'status',
  homeOxygenNumber: 'home_oxygen_number',
  mobileOxygenNumber: 'mobile_oxygen_number',
  homeCount: 'home_count',
  mobileCount: 'mobile_count',
  taxInvoice: 'tax_invoice',
  taxInvoiceAmount: 'tax_invoice_amount',
  taxInvoice2: 'tax_invoice2',
  taxInvoiceAmount2: 'tax_invoice_amount2',
  cashReceipt: 'cash_receipt',
  cashReceiptAmount: 'cash_receipt_amount',
  cashReceipt2: 'cash_receipt2',
  cashReceiptAmount2: 'cash_receipt_amount2',
} as const
/**
 * A field in this table is read through `dayOf` and sent as null when it is empty, so moving it to
 * another table changes both directions.
 */
const DAYS = {
  oxygenDate: 'oxygen_date',
  startDate: 'start_date',
  endDate: 'end_date',
  homeContractStartDate: 'home_contract_start_date',
  homeContractEndDate: 'home_contract_end_date',
  homeStartDate: 'home_start_date',
  homeEndDate: 'home_end_date',
  mobileContractStartDate: 'mobile_contract_start_date',
  mobileContractEndDate: 'mobile_contract_end_date',
  mobileStartDate: 'mobile_start_date',
  mobileEndDate: 'mobile_end_date',
  taxInvoiceDate: 'tax_invoice_date',
  taxInvoiceDate2: 'tax_invoice_date2',
  cashReceiptDate: 'cash_receipt_date',
  cashReceiptDate2: 'cash_receipt_date2',
} as const
/**
 * Read by truthiness, so 0, null and an absent column all become false; sent as 1 or 0.
 */
const FLAGS = {
  renewalHome: 'renewal_home',
  renewalMobile: 'renewal_mobile',
  previousSame: 'previous_same',
  temporary: 'temporary',
  gasItem1: 'gas_item1',
  gasItem2: 'gas_item2',
  gasItem3: 'gas_item3',
  gasItem4: 'gas_item4',
  gasItem5: 'gas_item5',
  gasItem6: 'gas_item6',
  gasItem7: 'gas_item7',
  oxygenItem1: 'oxygen_item1',
  oxygenItem2: 'oxygen_item2',
  oxygenItem3: 'oxygen_item3',
  oxygenItem4: 'oxygen_item4',
  oxygenItem5: 'oxygen_item5',
} as const

/**
 * Derived from the tables, so a new entry there extends the type, the blank claim and the reading
 * of rows together.
 */
export type OxygenClaimForm = Record<keyof typeof TEXTS | keyof typeof DAYS, string> &
  Record<keyof typeof FLAGS, boolean>

/** Results of the blood gas test and of the oxygen saturation test, as the prescription lists them. */
export const GAS_RESULTS = {
  gasItem1: '산소분압 (PaO₂) 55mmHg 이하',
  gasItem2: '산소포화도 (SaO₂) 88% 이하',
  gasItem3: '산소분압 (PaO₂) 56~59mmHg',
  gasItem4: '산소포화도 (SaO₂) 89% 이상',
  gasItem5: '적혈구 증가증 (헤마토크릿 55% 초과)',
  gasItem6: '울혈성 심부전을 시사하는 말초부종',
  gasItem7: '폐동맥고혈압',
} as const
export const SATURATION_RESULTS = {
  oxygenItem1: '산소포화도가 88% 이하',
  oxygenItem2: '산소포화도가 89% 이상',
  oxygenItem3: '적혈구 증가증(헤마토크릿 55% 초과)',
  oxygenItem4: '울혈성 심부전을 시사하는 말초부종',
  oxygenItem5: '폐동맥고혈압',
} as const

/**
 * Builds an object with the same keys as `columns`. The cast restores the key names, which
 * `Object.fromEntries` loses.
 */
const each = <Name extends string, Value>(
  columns: Record<Name, string>,
  value: (column: string, name: Name) => Value,
) =>
  Object.fromEntries(
    Object.entries(columns).map(([name, column]) => [name, value(column as string, name as Name)]),
  ) as Record<Name, Value>

/**
 * Later spreads win: the two defaults replace the blanks, and `fields` replaces both. A key given
 * as undefined would also overwrite its default.
 */
export const blankClaim = (fields: Partial<OxygenClaimForm> = {}): OxygenClaimForm => ({
  ...each(TEXTS, () => ''),
  ...each(DAYS, () => ''),
  ...each(FLAGS, () => false),
  issuanceType: '최초',
  patientType: '일반',
  ...fields,
})

/**
 * Listed once when the module loads, so that `claimOfRow` does not rebuild the entries for every
 * row.
 */
const textColumns = Object.entries(TEXTS)
const dayColumns = Object.entries(DAYS)
const flagColumns = Object.entries(FLAGS)

/** Plain loops, because boards convert thousands of rows. */
export function claimOfRow(row: OxygenClaim): OxygenClaimForm {
  const columns = row as unknown as Record<string, unknown>
  const claim: Record<string, string | boolean> = {}
  // Null and absent columns become "", and numbers become text, so the form can rely on strings.
  for (const [name, column] of textColumns) claim[name] = String(columns[column] ?? '').trim()
  for (const [name, column] of dayColumns) claim[name] = dayOf(columns[column])
  for (const [name, column] of flagColumns) claim[name] = Boolean(columns[column])
  // Must follow the text loop, which would otherwise overwrite the default with "".
  claim.patientType = row.patient_type || '일반'
  return claim as OxygenClaimForm
}

/**
 * The overrides must come after `...claim`, or the form's "" and booleans would be sent. The
 * resident number goes out as digits only: "500101-1234567" becomes "5001011234567".
 */
export const sentClaim = (claim: OxygenClaimForm): OxygenClaimRecord => ({
  ...claim,
  ...each(DAYS, (_, name) => claim[name] || null),
  ...each(FLAGS, (_, name) => (claim[name] ? 1 : 0)),
  residentNumber: digitsOf(claim.residentNumber),
  phone: firstNumberOf(claim.phone),
})
