import { accepts, list, optional, record } from './path'

/** Days are "YYYY-MM-DD" or a timestamp, of which the day in Korea counts. Flags are 1 and 0, cycle counts "3차". */
type Day = string | null
type Flag = number | null

type Side = 'home' | 'mobile'
type SideDays = `${Side}_${'contract_start' | 'contract_end' | 'start' | 'end'}_date`
type TestResult = `gas_item${1 | 2 | 3 | 4 | 5 | 6 | 7}` | `oxygen_item${1 | 2 | 3 | 4 | 5}`

/** Documents issued for a claim; the second ones if its two devices are invoiced separately. */
interface ClaimDocuments {
  tax_invoice?: string | null
  tax_invoice_date?: Day
  tax_invoice_amount?: number | string | null
  cash_receipt?: string | null
  cash_receipt_date?: Day
  cash_receipt_amount?: number | string | null
  tax_invoice2?: string | null
  tax_invoice_date2?: Day
  tax_invoice_amount2?: number | string | null
  cash_receipt2?: string | null
  cash_receipt_date2?: Day
  cash_receipt_amount2?: number | string | null
  /** Management keys: of the tax invoice, the cash receipt and the second tax invoice. */
  mgt_key?: string | null
  mgt_key2?: string | null
  mgt_key3?: string | null
}

/** Fields that all types of claims have. */
interface ClaimBasics extends ClaimDocuments {
  num: number
  order_id?: number | null
  name?: string
  /** Resident number, 13 digits. */
  number?: string
  phone?: string
  /** The stage that the claim has reached, such as "청구등록". */
  status?: string
  created_at?: string
  updated_at?: string
}

/** An oxygen claim for one cycle. */
export interface OxygenClaim
  extends ClaimBasics, Partial<Record<SideDays, Day>>, Partial<Record<TestResult, Flag>> {
  disease_name?: string
  disease_code?: string
  doctor_number?: string
  specialist_number?: string
  oxygen_date?: Day
  start_date?: Day
  end_date?: Day
  /** "최초" or "재진". */
  issuance_type?: string
  /** "가정용", "휴대용" or "동시접수". */
  receipt_type?: string
  patient_type?: string
  home_oxygen_number?: string | null
  mobile_oxygen_number?: string | null
  home_product_name?: string | null
  mobile_product_name?: string | null
  patient_address?: string | null
  home_count?: string | null
  mobile_count?: string | null
  renewal_home?: Flag
  renewal_mobile?: Flag
  previous_same?: Flag
  temporary?: Flag
  device_replaced?: Flag
  sub_type_changed_date?: Day
  claim_completed_at?: string | null
  /** The claim's own certificate for the insurer's portal; default is the company's. */
  certificate_id?: string | null
  certificate_pw?: string | null
}

/** A claim with data of its order, its client and the therapy. */
export interface ListedOxygenClaim extends OxygenClaim {
  order_name_tag?: string | null
  order_address?: string | null
  order_address_detail?: string | null
  order_oxygen_start?: Day
  order_oxygen_end?: Day
  recipient_sub_type?: string | null
  /** The device was returned, or the contract has ended. */
  is_returned?: Flag
  return_date?: Day
  return_reason?: string | null
  /** "중지" while the therapy is suspended. */
  suspension_action?: string | null
  suspension_action_date?: Day
  suspension_reason?: string | null
  suspension_category?: string | null
  /** The certificate that signs this claim, where it is not the company's. */
  certificate_id?: string | null
  certificate_pw?: string | null
}

export interface DiabetesClaim extends ClaimBasics {
  diabetes_date?: Day
  /** "제1형당뇨", "제2형당뇨" or "임신성당뇨". */
  diabetes_type?: string
  insulin_type?: '투여' | '미투여' | ''
  disease_code?: string
  disease_name?: string
  doctor_number?: string
  specialist_number?: string
  blood_count?: number | null
  insulin_count?: number | null
  payment_days?: number | null
  purchase_date?: Day
  use_start_date?: Day
  /** Only for "임신성당뇨". */
  expected_delivery_date?: Day
  /** The claim is for continuous glucose sensors. */
  continuous_glucose?: boolean | null
  cgm_monitoring_start_date?: Day
  cgm_monitoring_end_date?: Day
  cgm_wearing_days?: string | null
  cgm_wearing_ratio?: string | null
  cgm_glucose_average?: string | null
  cgm_coefficient_variation?: string | null
  cgm_standard_deviation?: string | null
  cgm_hba1c_test_date?: Day
  cgm_hba1c_test_value?: string | null
  /** Comma-separated LOT numbers of the delivered units, in the order of the lines. */
  cgm_lot?: string | null
  claim_completed_date?: Day
}

/** An entry that suspends or resumes the claims of an order. */
export interface Suspension {
  num: number
  action: '중지' | '재개'
  action_date: string
  reason?: string | null
  /** "입원", "사망" or "기타". */
  category?: string | null
  category_start_date?: Day
  category_end_date?: Day
}

type WrittenSide = 'home' | 'mobile'
type WrittenDays = `${WrittenSide}${'ContractStart' | 'ContractEnd' | 'Start' | 'End'}Date`
type WrittenResult = `gasItem${1 | 2 | 3 | 4 | 5 | 6 | 7}` | `oxygenItem${1 | 2 | 3 | 4 | 5}`

/** An oxygen claim in requests. Responses name some fields differently. */
export interface OxygenClaimRecord
  extends Partial<Record<WrittenDays, Day>>, Partial<Record<WrittenResult, Flag>> {
  name?: string
  residentNumber?: string
  phone?: string
  diseaseName?: string
  diseaseCode?: string
  doctorLicense?: string
  specialistLicense?: string
  oxygenDate?: Day
  startDate?: Day
  endDate?: Day
  issuanceType?: string
  receiptType?: string
  patientType?: string
  homeOxygenNumber?: string
  mobileOxygenNumber?: string
  homeCount?: string
  mobileCount?: string
  renewalHome?: Flag
  renewalMobile?: Flag
  previousSame?: Flag
  temporary?: Flag
  status?: string
  taxInvoice?: string
  taxInvoiceDate?: Day
  taxInvoiceAmount?: number | string
  taxInvoice2?: string
  taxInvoiceDate2?: Day
  taxInvoiceAmount2?: number | string
  cashReceipt?: string
  cashReceiptDate?: Day
  cashReceiptAmount?: number | string
  cashReceipt2?: string
  cashReceiptDate2?: Day
  cashReceiptAmount2?: number | string
  certificateName?: string
  certPassword?: string
}

export interface DiabetesClaimRecord {
  name?: string
  residentNumber?: string | null
  phone?: string | null
  prescriptionDate?: Day
  diabetesType?: string
  insulinType?: string
  diseaseCode?: string
  diseaseName?: string
  doctorLicense?: string
  specialistLicense?: string
  purchaseDate?: Day
  useStartDate?: Day
  bloodSugarCount?: number | string
  insulinInjectionCount?: number | string
  paymentDays?: number | string
  taxInvoiceApprovalNumber?: string
  taxInvoiceDate?: Day
  taxInvoiceAmount?: string
  cashReceiptApprovalNumber?: string
  cashReceiptDate?: Day
  cashReceiptAmount?: string
  expectedDeliveryDate?: Day
  continuousGlucose?: Flag
  cgmMonitoringStartDate?: Day
  cgmMonitoringEndDate?: Day
  cgmWearingDays?: string
  cgmWearingRatio?: string
  cgmGlucoseAverage?: string
  cgmCoefficientVariation?: string
  cgmStandardDeviation?: string
  cgmHba1cTestDate?: Day
  cgmHba1cTestValue?: string
  lot?: string
  /** Adds a new record, even if the order has one. */
  forceNew?: boolean
}

/** A label and its text, read from a prescription. */
export interface RecognisedField {
  name?: string
  inferText?: string
}

/**
 * A prescription as read: pairs of label and text, plain or in one of two envelopes, or values by the claim's names.
 */
export type Recognised =
  | RecognisedField[]
  | {
      fields?: RecognisedField[]
      images?: { fields?: RecognisedField[] }[]
      [name: string]: unknown
    }

export const claimPaths = {
  /** The claims of an order, newest first, with data of the order. */
  'GET /oxygenClaimData/:orderId': accepts().returns({
    data: list<OxygenClaim>(),
    recipientCustomerType: optional<string>(),
    /** 2: stopped. */
    rentalStatus: optional<number>(),
    /** 4: collected. */
    deliveryStatus: optional<number>(),
    /** When the devices were collected. */
    retrievalDate: optional<string>(),
    /** Devices that the patient still has: "가정용", "휴대용". */
    deviceTypes: optional<string[]>(),
    partialReturns: optional<{ kind: string; returnDate: string }[]>(),
    /** Patient data from the order, as long as there is no claim. */
    patientInfo: optional<Omit<OxygenClaim, 'num'>>(),
  }),
  /** All claims of the company. */
  'GET /getAllOxygenPatients': accepts('companykey').returns({ data: list<ListedOxygenClaim>() }),
  'POST /oxygenClaimData': accepts<{ orderId: number } & OxygenClaimRecord>('companykey').returns({
    data: record<{ oxygenDataId: number }>(),
  }),
  'PUT /oxygenClaimData/:num': accepts<{ orderId?: number } & OxygenClaimRecord>('companykey').edits(),
  /** 409 with `issuedDocuments`, unless `force` is set. */
  'DELETE /oxygenClaimData/:num': accepts<{ force?: true }>(),
  'PUT /oxygenClaimPatientType/:num': accepts<{
    patientType: string
    subTypeChangedDate: Day
  }>().overwrites(),
  /** Changes the type of the patient and of all incomplete oxygen claims. */
  'PUT /recipientPatientType/:orderId': accepts<{
    patientType: string
    subTypeChangedDate?: Day
  }>().overwrites(),
  'POST /processOcr': accepts<{ file: File; claimType: string }>(null, { sends: 'form' }).returns({
    data: optional<RecognisedField[]>(),
    testResultReview: optional<{ status?: string; reasons?: string[] }>(),
  }),

  /** Newest first. The first entry tells whether claims are suspended. */
  'GET /oxygenSuspension/:orderId': accepts().returns({ data: list<Suspension>() }),
  'POST /oxygenSuspension': accepts<{
    orderId: number
    action: '중지' | '재개'
    actionDate: string
    reason: string
    category: string | null
    categoryStartDate: Day
    categoryEndDate: Day
    patientName: string | null
  }>('companykey'),
  'DELETE /oxygenSuspension/:num': accepts(),
  'DELETE /oxygenSuspension/all/:orderId': accepts(),

  'GET /diabetesClaimData/:orderId': accepts().returns({
    data: list<DiabetesClaim>(),
    /** False when the customer is no registered client. */
    recipientExists: optional<boolean>(),
    recipientCustomerType: optional<string>(),
  }),
  'POST /diabetesClaimData': accepts<{ orderId: number } & DiabetesClaimRecord>('companyKey').returns({
    data: optional<{ diabetesDataId: number }>(),
  }),
  /** Missing fields stay unchanged. */
  'PUT /diabetesClaimData/:num': accepts<{ orderId?: number } & DiabetesClaimRecord>('companyKey').edits(),
  /** 409 with `issuedDocuments`, unless `force` is set. */
  'DELETE /diabetesClaimData/:num': accepts<{ force?: true }>(),
  'POST /diabetesAnalyzePrescription': accepts<{ file: File }>('companykey', { sends: 'form' }).returns({
    data: optional<Recognised>(),
  }),
}
