import { accepts, list, optional, required } from './path'

/** 1 or 0. */
type Flag = number | null
type Amount = number | string | null

/**
 * A claim for an assistive device. Two columns are swapped: `assistance_device_name` contains the device's class and
 * `assistance_device_category` the item.
 */
export interface AssistiveClaim
  extends Partial<Record<AssistiveText, string | null>>, Partial<Record<AssistiveAmount, Amount>> {
  num: number
  order_id?: number | null
  severe_disability?: Flag
  non_severe_disability?: Flag
  /** The doctor who prescribed a hearing aid has also inspected it. */
  presc_inst_same?: Flag
  temporary?: number | null
  previous_same?: number | null
}
type AssistiveAmount =
  | `${'base' | 'notice' | 'actual_purchase' | 'personal' | 'claim' | 'deposit'}_amount`
  | `${'tax_invoice' | 'cash_receipt'}_amount`
type AssistiveText =
  | 'name'
  | 'number'
  | 'phone'
  | 'status'
  | 'claim_completed_date'
  | 'patient_type'
  | 'home_count'
  | 'mobile_count'
  | 'disability_name'
  | 'assistance_device_category'
  | 'assistance_device_name'
  | 'prescription_date'
  | 'purchase_date'
  | 'model_name'
  | 'manufacturer_name'
  | 'manufacture_date'
  | 'product_serial_number'
  | 'standard_code'
  | 'document_number'
  | 'doctor_license_no'
  | 'doctor_name'
  | 'care_institution_no'
  | 'care_institution_name'
  | 'patient_status'
  | `${'tax_invoice' | 'cash_receipt'}${'' | '_date'}`
  | 'receipt_type'
  | 'created_at'
  | `deposit_${'date' | 'ref_key'}`
  | 'device_lr'
  | `${'presc' | 'insp'}_${'pure_tone' | 'speech_disc'}_${'left' | 'right'}`
  | 'inspection_date'
  | `insp_${'doctor_license_no' | 'doctor_name' | 'care_institution_no' | 'care_institution_name'}`

/** The battery of a powered wheelchair or a scooter; an order has one. */
export interface Battery {
  id: number
  ampere?: string | null
  barcode?: string | null
  manufacture_no?: string | null
  memo?: string | null
  replacement_date?: string | null
  next_replacement_date?: string | null
  replacement_count?: number | null
}
type BatteryRecord = Record<'ampere' | 'barcode' | 'manufactureNo' | 'memo', string> & {
  replacementDate: string | null
}

/** A device that the insurer pays for. */
export interface InsurerProduct extends Partial<
  Record<'item_name' | 'item_code' | 'model_name' | 'company' | 'country', string | null>
> {
  id: number
  notice_price?: Amount
  previous_notice_price?: Amount
}

interface DepositToSave {
  claimId: number
  depositDate: string
  depositAmount: number
  refKey: string
}

/** Missing fields stay unchanged. */
type AssistiveClaimRecord = Record<string, unknown> & { hearing: object | null }

export const assistivePaths = {
  /** The claims of an order, newest first, with data of its customer. */
  'GET /assistanceClaimData/:orderId': accepts().returns({
    data: list<AssistiveClaim>(),
    /** False: the customer is no registered client. */
    recipientExists: optional<boolean>(),
    recipientCustomerType: optional<string>(),
  }),
  'POST /assistanceClaimData': accepts<AssistiveClaimRecord & { orderId: number }>('companykey').returns({
    data: optional<{ num?: number }>(),
  }),
  'PUT /assistanceClaimData/:num': accepts<Partial<AssistiveClaimRecord>>('companykey').edits(),
  'PUT /assistancePrescriptionData/:orderId': accepts<Record<string, unknown>>().edits(),
  'PUT /assistancePurchaseData/:orderId': accepts<Record<string, unknown>>().edits(),
  /** Reads one image, or several of the same prescription. */
  'POST /assistanceAnalyzeImage': accepts<{
    files: File[]
    analyzeType: 'prescription' | 'barcode' | 'documentNumber'
  }>(null, { sends: 'form' }).returns({ data: optional<Partial<Record<string, string | null>>>() }),
  'GET /battery/:orderId': accepts().returns({ data: optional<Battery>() }),
  'POST /battery': accepts<
    BatteryRecord & { orderId: number } & Record<
        'patientName' | 'ssn' | 'recipientType' | 'disabilityName' | 'phone' | 'address',
        string
      >
  >('companyKey').returns({ data: required<{ id: number }>() }),
  'PUT /battery/:id': accepts<BatteryRecord>().edits(),
  /** "clear" removes a claim's deposit, which it never gets again. "save" returns the deposits that were not stored. */
  'POST /assistanceDeposit': accepts<
    { action: 'save'; items: DepositToSave[] } | { action: 'clear'; claimId: number }
  >().returns({
    data: optional<{ saved?: number[]; skipped?: { claimId: number; reason: string }[] }>(),
  }),
  'GET /getAssistiveDocuments/:companykey': accepts().returns({
    data: list<{ key: string; original_name?: string; fileName?: string; file_type?: string }>(),
  }),
  'GET /getNhisProductList': accepts<{
    search: string
    companyConsonant: string
    itemName: string
    page: number
    perPage: number
  }>('companykey').returns({
    products: list<InsurerProduct>(),
    total: optional<number>(),
    itemNames: optional<string[]>(),
  }),
  'POST /registerNhisProducts': accepts<{ products: object[]; target: string }>('companykey').returns({
    message: optional<string>(),
  }),
}
