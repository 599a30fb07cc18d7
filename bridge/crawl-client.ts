type Flag = 0 | 1
type Value = string | number | null

/** The patient of a claim. The resident number is given complete or in its two parts. */
interface ClientIdentity {
  name: string
  resident_num?: string
  /** First six digits. */
  resident_num1?: string
  resident_num2?: string
  phone?: string
  temporary?: Flag
  previousSame?: Flag
}

/** Tax invoices and cash receipts of a claim; the second ones are for the second device. */
interface TaxDocuments {
  taxInvoice?: Value
  taxInvoiceDate?: string
  taxInvoiceAmount?: Value
  taxInvoice2?: Value
  taxInvoiceDate2?: string
  taxInvoiceAmount2?: Value
  cashReceipt?: Value
  cashReceiptDate?: string
  cashReceiptAmount?: Value
  cashReceipt2?: Value
  cashReceiptDate2?: string
  cashReceiptAmount2?: Value
  mgtKey?: string
  mgtKey2?: string
}

interface OxygenFields extends Partial<Record<`bloodGasItem${1 | 2 | 3 | 4 | 5 | 6 | 7}`, boolean>> {
  diseaseName?: string
  diseaseCode?: string
  doctorLicense?: string
  specialistLicense?: string
  oxygenDate?: string
  oxygenSdate?: string
  oxygenEdate?: string
  issuanceType?: string
  receiptType?: string
  homeOxygen?: boolean
  mobileOxygen?: boolean
  simultaneousOxygen?: boolean
  homeContractStartDate?: string
  homeContractEndDate?: string
  mobileContractStartDate?: string
  mobileContractEndDate?: string
  useHomeStartDate?: string
  useHomeEndDate?: string
  useMobileStartDate?: string
  useMobileEndDate?: string
  /** Claim cycle, such as "3차". */
  homeBillingCount?: string
  mobileBillingCount?: string
  oxygenHomeGenerator?: string
  oxygenMobileGenerator?: string
  oxygenSaturationItem1?: boolean
  oxygenSaturationItem2?: boolean
  oxygenSaturationItem3?: boolean
  oxygenSaturationItem4?: boolean
  oxygenSaturationItem5?: boolean
}

interface DiabetesFields {
  diabetesDate?: string
  diabetesType?: string
  insulinType?: string
  doctorNumber?: string
  specialistNumber?: string
  bloodCount?: Value
  insulinCount?: Value
  /** The diabetes dashboard sends the next three in camelCase. The engines read both forms, this one first. */
  purchase_date?: string
  use_start_date?: string
  payment_days?: Value
  purchaseDate?: string
  useStartDate?: string
  paymentDays?: Value
  expectedDeliveryDate?: string
  /** Delegation only: include the continuous-glucose sensor. */
  diabetesSensor?: boolean
  continuousGlucose?: boolean
  cgmMonitoringStartDate?: string
  cgmMonitoringEndDate?: string
  cgmWearingDays?: Value
  cgmWearingRatio?: Value
  cgmGlucoseAverage?: Value
  cgmCoefficientVariation?: Value
  cgmStandardDeviation?: Value
  cgmHba1cTestDate?: string
  cgmHba1cTestValue?: Value
  lot?: string
}

interface AssistiveFields {
  disabilityName?: string
  severeDisability?: boolean
  nonSevereDisability?: boolean
  assistanceDeviceCategory?: string
  assistanceDeviceName?: string
  purchaseDate?: string
  prescriptionDate?: string
  modelName?: string
  manufacturerName?: string
  manufactureDate?: string
  productSerialNumber?: string
  standardCode?: string
  baseAmount?: Value
  noticeAmount?: Value
  actualPurchaseAmount?: Value
  personalAmount?: Value
  claimAmount?: Value
  doctorLicenseNo?: string
  doctorName?: string
  patientStatus?: string
  statement?: Value
  statementDate?: string
  statementAmount?: Value
  documentNumber?: string
  prescPureToneLeft?: Value
  prescPureToneRight?: Value
  prescSpeechDiscLeft?: Value
  prescSpeechDiscRight?: Value
  deviceLR?: string
  prescInstSame?: Flag
  inspectionDate?: string
  inspDoctorLicenseNo?: string
  inspDoctorName?: string
  inspCareInstitutionNo?: string
  inspCareInstitutionName?: string
  inspPureToneLeft?: Value
  inspPureToneRight?: Value
  inspSpeechDiscLeft?: Value
  inspSpeechDiscRight?: Value
}

/** The patient and the claim fields of a claim task: identity first, then the block of the claim's kind. */
export interface CrawlClientInfo
  extends ClientIdentity, TaxDocuments, OxygenFields, DiabetesFields, AssistiveFields {}
