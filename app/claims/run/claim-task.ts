/*
 * Builds the flat input for the portal's forms from a stored claim and its order, and names the
 * task that goes with it. Control enters at clientInfoOf, which fills the fields shared by all
 * kinds of claim and then picks the builder for the claim's kind from FIELDS. Each builder maps
 * fields to columns of the record and reads most of them through texts, days or flags, so missing
 * values take a uniform form. The step decides which fields are present and where a start day
 * comes from. No state is kept between calls.
 */
import { inSnakeCase } from '@/core/text/text'
import type { CrawlClientInfo, CrawlProduct, ClaimTaskType } from '@bridge/index'
import { dayOf } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import type { AnyClaim, ClaimKind } from '../kinds'

/** The two requests to the insurer's portal. */
export type ClaimRunStep = '위임내역등록' | '청구등록'

/** Fields of the order that a claim needs. */
export interface ClaimOrder {
  id: number
  /** "가정용", "휴대용" or "가정용/휴대용". */
  oxygenType: string
  oxygenStart: string
  oxygenEnd: string
  rentalStart: string
  diabetesStart: string
  products: CrawlProduct[]
}

/**
 * For oxygen, '청구등록' gives oxygen-claim and the other step gives oxygen-claim-list. The checks for
 * interrupted claims and earlier attempts compare this string with the type of the host's sent
 * claims, so a different format would leave those claims unfound.
 */
export const taskTypeOf = (kind: ClaimKind, step: ClaimRunStep): ClaimTaskType =>
  step === '청구등록' ? `${kind}-claim` : `${kind}-claim-list`

type Row = Record<string, unknown>
/** Columns of the stored record by field of the task. */
type Columns = Record<string, string>
/**
 * Drops the hyphens that dayOf leaves, so 2026-03-02 becomes 20260302. Callers chain results with
 * `||`, so an empty day falls through to the next source.
 */
const compact = (value: unknown) => dayOf(value).replaceAll('-', '')
const read = <Value>(row: Row, columns: Columns, value: (stored: unknown) => Value) =>
  Object.fromEntries(Object.entries(columns).map(([field, column]) => [field, value(row[column])]))
/**
 * Only null and undefined become an empty string. An amount of 0 stays 0, and numbers are not
 * turned into strings.
 */
const texts = (row: Row, columns: Columns) => read(row, columns, (value) => value ?? '')
const days = (row: Row, columns: Columns) => read(row, columns, compact)
const flags = (row: Row, columns: Columns) => read(row, columns, Boolean)
/**
 * With 'bloodGasItem', 'gas_item' and 7 this maps bloodGasItem1 to gas_item1 and so on up to 7;
 * the index starts at 0, hence the + 1.
 */
const numbered = (field: string, column: string, count: number): Columns =>
  Object.fromEntries(Array.from({ length: count }, (_, at) => [`${field}${at + 1}`, `${column}${at + 1}`]))

const documents = (row: Row) => ({
  ...texts(row, {
    taxInvoice: 'tax_invoice',
    taxInvoiceAmount: 'tax_invoice_amount',
    cashReceipt: 'cash_receipt',
    cashReceiptAmount: 'cash_receipt_amount',
  }),
  ...days(row, { taxInvoiceDate: 'tax_invoice_date', cashReceiptDate: 'cash_receipt_date' }),
})

const hasDevice = (row: Row, side: 'home' | 'mobile') =>
  Boolean(row[`${side}_oxygen_number`] && row[`${side}_start_date`])

/** Devices to claim: those of the order, else those of the record. */
function devicesOf(row: Row, oxygenType: string, step: ClaimRunStep) {
  const flagsOf = (homeOxygen: boolean, mobileOxygen: boolean, simultaneousOxygen = false) => ({
    homeOxygen,
    mobileOxygen,
    simultaneousOxygen,
  })
  // Must come before the `includes` tests: this text contains both names, and they would leave
  // simultaneousOxygen false.
  if (oxygenType === '가정용/휴대용') return flagsOf(true, true, true)
  if (oxygenType) return flagsOf(oxygenType.includes('가정용'), oxygenType.includes('휴대용'))
  const type = row.receipt_type
  if (type === '동시접수') return flagsOf(true, true, true)
  const [home, mobile] = [hasDevice(row, 'home'), hasDevice(row, 'mobile')]
  // '위임내역등록' adds up both sources: receipt type '가정용' with a complete mobile device in the record
  // sets both flags, while simultaneousOxygen stays false. For a claim, the lines below follow the
  // receipt type alone if it names a device.
  if (step === '위임내역등록') return flagsOf(type === '가정용' || home, type === '휴대용' || mobile)
  if (type === '가정용') return flagsOf(true, false)
  if (type === '휴대용') return flagsOf(false, true)
  return flagsOf(home && !mobile, mobile && !home, home && mobile)
}

function oxygenFields(row: Row, order: ClaimOrder, step: ClaimRunStep) {
  const devices = devicesOf(row, order.oxygenType, step)
  if (step === '위임내역등록') return { ...devices, oxygenSdate: compact(order.rentalStart) }
  const { homeOxygen, mobileOxygen, simultaneousOxygen } = devices
  // The order of the tests matters: a simultaneous claim can have all three flags set, and testing
  // homeOxygen first would name it '가정용'. The name is used only if the record has no receipt_type.
  const named = simultaneousOxygen ? '동시접수' : homeOxygen ? '가정용' : mobileOxygen ? '휴대용' : ''
  return {
    ...devices,
    ...documents(row),
    ...texts(row, {
      homeBillingCount: 'home_count',
      mobileBillingCount: 'mobile_count',
      oxygenHomeGenerator: 'home_oxygen_number',
      oxygenMobileGenerator: 'mobile_oxygen_number',
      taxInvoice2: 'tax_invoice2',
      taxInvoiceAmount2: 'tax_invoice_amount2',
      cashReceipt2: 'cash_receipt2',
      cashReceiptAmount2: 'cash_receipt_amount2',
      doctorLicense: 'doctor_number',
      specialistLicense: 'specialist_number',
      diseaseCode: 'disease_code',
      diseaseName: 'disease_name',
    }),
    ...days(row, {
      oxygenDate: 'oxygen_date',
      homeContractStartDate: 'home_contract_start_date',
      homeContractEndDate: 'home_contract_end_date',
      mobileContractStartDate: 'mobile_contract_start_date',
      mobileContractEndDate: 'mobile_contract_end_date',
      useHomeStartDate: 'home_start_date',
      useHomeEndDate: 'home_end_date',
      useMobileStartDate: 'mobile_start_date',
      useMobileEndDate: 'mobile_end_date',
      taxInvoiceDate2: 'tax_invoice_date2',
      cashReceiptDate2: 'cash_receipt_date2',
    }),
    ...flags(row, {
      ...numbered('bloodGasItem', 'gas_item', 7),
      ...numbered('oxygenSaturationItem', 'oxygen_item', 5),
    }),
    receiptType: row.receipt_type || named,
    issuanceType: row.issuance_type || '최초',
    oxygenSdate: compact(row.start_date) || compact(order.oxygenStart),
    oxygenEdate: compact(row.end_date) || compact(order.oxygenEnd),
  }
}

function diabetesFields(row: Row, order: ClaimOrder, step: ClaimRunStep) {
  const common = {
    ...documents(row),
    ...texts(row, {
      diabetesType: 'diabetes_type',
      insulinType: 'insulin_type',
      doctorNumber: 'doctor_number',
      diseaseCode: 'disease_code',
      diseaseName: 'disease_name',
      bloodCount: 'blood_count',
      insulinCount: 'insulin_count',
      payment_days: 'payment_days',
    }),
    ...days(row, {
      diabetesDate: 'diabetes_date',
      purchase_date: 'purchase_date',
      use_start_date: 'use_start_date',
    }),
  }
  // The start day goes under oxygenSdate for diabetes too; the rental's start stands in if the
  // order has no diabetes start.
  if (step === '위임내역등록')
    return { ...common, oxygenSdate: compact(order.diabetesStart) || compact(order.rentalStart) }
  return {
    ...common,
    ...texts(row, {
      specialistNumber: 'specialist_number',
      cgmWearingDays: 'cgm_wearing_days',
      cgmWearingRatio: 'cgm_wearing_ratio',
      cgmGlucoseAverage: 'cgm_glucose_average',
      cgmCoefficientVariation: 'cgm_coefficient_variation',
      cgmStandardDeviation: 'cgm_standard_deviation',
      cgmHba1cTestValue: 'cgm_hba1c_test_value',
      lot: 'cgm_lot',
    }),
    ...days(row, {
      cgmMonitoringStartDate: 'cgm_monitoring_start_date',
      cgmMonitoringEndDate: 'cgm_monitoring_end_date',
      cgmHba1cTestDate: 'cgm_hba1c_test_date',
      expectedDeliveryDate: 'expected_delivery_date',
    }),
    continuousGlucose: Boolean(row.continuous_glucose),
  }
}

/**
 * Both steps share one object here. The conditional spreads add the doctor, patient status and
 * prescription day for '청구등록', and the rental's start day for the other step; an empty spread
 * leaves a key out rather than blank.
 */
function assistiveFields(row: Row, order: ClaimOrder, step: ClaimRunStep) {
  /** Most columns have the field's name in snake case. */
  const same = (...names: string[]): Columns =>
    Object.fromEntries(names.map((name) => [name, inSnakeCase(name)]))
  const isClaim = step === '청구등록'
  return {
    ...documents(row),
    ...texts(row, {
      ...same('disabilityName', 'assistanceDeviceCategory', 'assistanceDeviceName', 'modelName'),
      ...same('manufacturerName', 'productSerialNumber', 'standardCode', 'baseAmount', 'noticeAmount'),
      ...same('actualPurchaseAmount', 'personalAmount', 'claimAmount', 'statement', 'statementAmount'),
      ...same('documentNumber', 'prescPureToneLeft', 'prescPureToneRight', 'prescSpeechDiscLeft'),
      ...same('prescSpeechDiscRight', 'inspDoctorLicenseNo', 'inspDoctorName', 'inspCareInstitutionNo'),
      ...same('inspCareInstitutionName', 'inspPureToneLeft', 'inspPureToneRight', 'inspSpeechDiscLeft'),
      ...same('inspSpeechDiscRight', 'mgtKey'),
      mgtKey2: 'mgt_key2',
      deviceLR: 'device_lr',
      taxInvoice2: 'tax_invoice2',
      taxInvoiceAmount2: 'tax_invoice_amount2',
      ...(isClaim ? same('doctorLicenseNo', 'doctorName', 'patientStatus') : {}),
    }),
    ...days(row, {
      ...same('purchaseDate', 'manufactureDate', 'statementDate', 'inspectionDate'),
      taxInvoiceDate2: 'tax_invoice_date2',
      ...(isClaim ? same('prescriptionDate') : {}),
    }),
    ...flags(row, same('severeDisability', 'nonSevereDisability')),
    prescInstSame: row.presc_inst_same ? 1 : 0,
    ...(isClaim ? {} : { oxygenSdate: compact(order.rentalStart) }),
  }
}

/**
 * The builders share one signature so that clientInfoOf can call the one for the kind. Their
 * result is spread last there, so a key that repeats a shared one, such as name, would replace it.
 */
const FIELDS = { oxygen: oxygenFields, diabetes: diabetesFields, assistance: assistiveFields }

/** Input for the portal's forms, from a stored claim and its order. */
export function clientInfoOf(
  kind: ClaimKind,
  step: ClaimRunStep,
  claim: AnyClaim,
  order: ClaimOrder,
): CrawlClientInfo {
  // The cast gives up the checking of column names: a misspelled column compiles and reads as an
  // empty value.
  const row = claim as unknown as Row
  // '청구등록' takes the number in two parts, cut after the sixth character, so 13 digits give 6 and
  // 7. With fewer than seven the second part is empty.
  const number = digitsOf(row.number)
  return {
    name: String(row.name ?? ''),
    phone: String(row.phone ?? ''),
    temporary: row.temporary ? 1 : 0,
    previousSame: row.previous_same ? 1 : 0,
    ...(step === '청구등록'
      ? { resident_num1: number.slice(0, 6), resident_num2: number.slice(6) }
      : { resident_num: number }),
    ...FIELDS[kind](row, order, step),
  } as CrawlClientInfo
}
