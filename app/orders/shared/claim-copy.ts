/*
 * Converts a stored oxygen claim to editable form data and back to the record of a new claim.
 * nearestClaim selects the source, toClaimEntry builds the entry, syncWithLines changes that entry
 * in place to fit the order's devices, and claimRecordOf and claimGroupsOf read the outcome. The
 * field tables drive both directions, so reading and writing stay in step. No state is kept here
 * apart from the entry that the caller passes along.
 */
import type { OxygenClaim, OxygenClaimRecord } from '@bridge/server'
import { dateTextFormatter } from '@/core/text/date-text'
import { dayOf, endOf, monthEnd, oneMonthEnd } from './periods'
import { concentratorsOf, deviceKindOf, type DeviceKind } from '@/core/order/oxygen-items'
import type { OrderLine } from '@/core/order/line'
import { plainPhone, textOf } from '@/core/order/order-record'

/**
 * Copying an order also copies one oxygen claim: the one whose prescription starts closest to today. The user can edit it,
 * and it is adapted to the concentrators of the new order and stored with that order.
 */

/** "가정용": home device, "휴대용": portable device, "동시접수": both. */
type ReceiptType = '' | '가정용' | '휴대용' | '동시접수'

/** A claim as the server returns it. */
export type StoredClaim = Partial<OxygenClaim>

/** Dates are "YYYY-MM-DD" or "", counts "3차" or "". */
export interface PrescriptionData {
  name: string
  /**
   * May contain hyphens while it is edited; claimRecordOf removes them.
   */
  residentNumber: string
  phone: string
  diseaseName: string
  diseaseCode: string
  doctorLicense: string
  specialistLicense: string
  /**
   * Start of the prescription. It also serves as the start of use when neither device has one.
   */
  oxygenSdate: string
  oxygenEdate: string
  oxygenDate: string
  receiptType: ReceiptType
  issuanceType: string
  homeContractStartDate: string
  homeContractEndDate: string
  mobileContractStartDate: string
  mobileContractEndDate: string
  useHomeStartDate: string
  useHomeEndDate: string
  useMobileStartDate: string
  useMobileEndDate: string
  /**
   * Barcode of the device on the order, or the item's name if it has none.
   */
  oxygenHomeGenerator: string
  oxygenMobileGenerator: string
  homeBillingCount: string
  mobileBillingCount: string
  /**
   * Index 0 holds gas_item1 and index 6 holds gas_item7, so the order must not change.
   */
  bloodGasItems: boolean[]
  oxygenSaturationItems: boolean[]
  renewalHome: boolean
  renewalMobile: boolean
  previousSame: boolean
  temporary: boolean
  /**
   * '기초' puts the claim into the basic group as well. An empty value is sent as '일반'.
   */
  patientType: string
}

export interface ClaimCopyEntry {
  /** Whether the claim is stored with the order. */
  _selected: boolean
  /** Open for editing. */
  _expanded: boolean
  /**
   * The same value as in prescriptionData; whoever changes one must change the other.
   */
  receiptType: ReceiptType
  /**
   * One count, or both as in '3차 / 5차'.
   */
  billingCount: string
  /**
   * Written with dots, as in '2024.03.01 ~ 2024.08.31'.
   */
  prescriptionPeriod: string
  prescriptionData: PrescriptionData
}

const FIRST_STAGE = '청구정보저장'
const ORDINARY_PATIENT = '일반'

/** Form field, column in the response, and key in the request if it differs from the form field. */
const TEXTS: [keyof PrescriptionData, column: keyof OxygenClaim, written?: string][] = [
  ['name', 'name'],
  ['residentNumber', 'number'],
  ['phone', 'phone'],
  ['diseaseName', 'disease_name'],
  ['diseaseCode', 'disease_code'],
  ['doctorLicense', 'doctor_number'],
  ['specialistLicense', 'specialist_number'],
  ['receiptType', 'receipt_type'],
  ['issuanceType', 'issuance_type'],
  ['oxygenHomeGenerator', 'home_oxygen_number', 'homeOxygenNumber'],
  ['oxygenMobileGenerator', 'mobile_oxygen_number', 'mobileOxygenNumber'],
]
/**
 * Kept apart from the texts because counts are normalised on reading: '4' and '4차' both become
 * '4차', and 0 becomes empty.
 */
const COUNTS: [keyof PrescriptionData, column: keyof OxygenClaim, written: string][] = [
  ['homeBillingCount', 'home_count', 'homeCount'],
  ['mobileBillingCount', 'mobile_count', 'mobileCount'],
]
/**
 * Kept apart because dates are reduced to the day on reading, and an empty one is sent as null
 * instead of an empty text.
 */
const DAYS: [keyof PrescriptionData, column: keyof OxygenClaim, written?: string][] = [
  ['oxygenSdate', 'start_date', 'startDate'],
  ['oxygenEdate', 'end_date', 'endDate'],
  ['oxygenDate', 'oxygen_date'],
  ['homeContractStartDate', 'home_contract_start_date'],
  ['homeContractEndDate', 'home_contract_end_date'],
  ['mobileContractStartDate', 'mobile_contract_start_date'],
  ['mobileContractEndDate', 'mobile_contract_end_date'],
  ['useHomeStartDate', 'home_start_date', 'homeStartDate'],
  ['useHomeEndDate', 'home_end_date', 'homeEndDate'],
  ['useMobileStartDate', 'mobile_start_date', 'mobileStartDate'],
  ['useMobileEndDate', 'mobile_end_date', 'mobileEndDate'],
]
/**
 * Any truthy column becomes true, and the request gets 1 or 0 under the form field's own name.
 */
const FLAGS: [keyof PrescriptionData, column: keyof OxygenClaim][] = [
  ['renewalHome', 'renewal_home'],
  ['renewalMobile', 'renewal_mobile'],
  ['previousSame', 'previous_same'],
  ['temporary', 'temporary'],
]
const GAS_ITEMS = [1, 2, 3, 4, 5, 6, 7] as const
const SATURATION_ITEMS = [1, 2, 3, 4, 5] as const

/** The claim whose prescription starts closest to `now`. Claims without a start date come last. */
export function nearestClaim(claims: StoredClaim[], now: Date): StoredClaim | undefined {
  const distance = (claim: StoredClaim) => {
    const start = dateTextFormatter.parse(dayOf(claim.start_date))
    // A missing or unreadable date is infinitely far away, so any claim with a date beats it.
    return start ? Math.abs(start.getTime() - now.getTime()) : Infinity
  }
  return claims.reduce<StoredClaim | undefined>(
    (nearest, claim) => (nearest && distance(nearest) <= distance(claim) ? nearest : claim),
    undefined,
  )
}

const dotted = (day: string) => day.replaceAll('-', '.')
/**
 * parseInt stops at the first character that is no digit, so '3차' gives 3. Empty or unreadable
 * text gives NaN and thus 0.
 */
const countOf = (text: unknown) => Number.parseInt(textOf(text), 10) || 0
const countText = (count: number) => (count > 0 ? `${count}차` : '')

function storedCounts({ receipt_type, home_count, mobile_count }: StoredClaim): string {
  const [home, mobile] = [home_count, mobile_count].map(countOf)
  if (receipt_type === '동시접수' && home && mobile) return `${countText(home)} / ${countText(mobile)}`
  // Also reached by '동시접수' with one count missing. Counts of 4 and 0 give '4차'; no count at all
  // gives '1차'.
  return countText(Math.max(home, mobile, 1))
}

/** Form data of a stored claim, without its documents and stage, which belong to the old order. */
export function toClaimEntry(claim: StoredClaim): ClaimCopyEntry {
  // The cast hides gaps from the compiler: a new field of PrescriptionData needs an entry in one
  // of the tables or a line here, or it will be undefined at run time.
  const prescriptionData = {
    ...Object.fromEntries(TEXTS.map(([field, column]) => [field, textOf(claim[column])])),
    ...Object.fromEntries(COUNTS.map(([field, column]) => [field, countText(countOf(claim[column]))])),
    ...Object.fromEntries(DAYS.map(([field, column]) => [field, dayOf(claim[column])])),
    ...Object.fromEntries(FLAGS.map(([field, column]) => [field, Boolean(claim[column])])),
    bloodGasItems: GAS_ITEMS.map((number) => Boolean(claim[`gas_item${number}`])),
    oxygenSaturationItems: SATURATION_ITEMS.map((number) => Boolean(claim[`oxygen_item${number}`])),
    patientType: textOf(claim.patient_type) || ORDINARY_PATIENT,
  } as PrescriptionData
  const { receiptType, oxygenSdate, oxygenEdate } = prescriptionData
  return {
    _selected: true,
    _expanded: false,
    receiptType,
    billingCount: storedCounts(claim),
    prescriptionPeriod: `${dotted(oxygenSdate)} ~ ${dotted(oxygenEdate)}`,
    prescriptionData,
  }
}

/** The first concentrator for home and the first portable one on the order. */
function devicesOf(lines: readonly OrderLine[]) {
  const devices = concentratorsOf(lines)
  const first = (kind: DeviceKind) => devices.find(({ item }) => deviceKindOf(item) === kind)
  return { home: first('가정용'), mobile: first('휴대용') }
}

/**
 * Reads the first unit only, so a line must have at least one.
 */
const deviceNumber = (line: OrderLine | undefined) => line?.units[0].barcode || line?.item.name || ''

/** Adapts the claim to the concentrators of the order. Existing values stay if they still apply. */
export function syncWithLines(entry: ClaimCopyEntry, lines: readonly OrderLine[]): void {
  const { home, mobile } = devicesOf(lines)
  const data = entry.prescriptionData
  const receiptType: ReceiptType = home ? (mobile ? '동시접수' : '가정용') : mobile ? '휴대용' : ''
  // Both copies are set in one statement so that they cannot differ.
  entry.receiptType = data.receiptType = receiptType
  // The device numbers are replaced even if filled, since the stored ones name the devices of the
  // copied claim.
  data.oxygenHomeGenerator = deviceNumber(home)
  data.oxygenMobileGenerator = deviceNumber(mobile)

  if (receiptType === '가정용') {
    // A home device that replaces a portable one takes over its count and start. Values already
    // present for home stay, because ||= only fills empty ones.
    data.homeBillingCount ||= data.mobileBillingCount || '1차'
    data.useHomeStartDate ||= data.useMobileStartDate || data.oxygenSdate
    // One month from the start: 2024-03-15 gives 2024-04-14. It must follow the line that fills
    // the start.
    data.useHomeEndDate ||= endOf(oneMonthEnd, data.useHomeStartDate)
  } else if (receiptType === '휴대용') {
    data.mobileBillingCount ||= data.homeBillingCount || '1차'
    data.useMobileStartDate ||= data.useHomeStartDate || data.oxygenSdate
    // The end taken over from home comes first, then the end of the month in which use starts, and
    // last the end of the prescription.
    data.useMobileEndDate ||=
      data.useHomeEndDate || endOf(monthEnd, data.useMobileStartDate) || data.oxygenEdate
  } else if (receiptType === '동시접수') {
    // One common start for whichever device lacks its own; the home date has priority.
    const start = data.useHomeStartDate || data.useMobileStartDate || data.oxygenSdate
    data.useHomeStartDate ||= start
    data.useHomeEndDate ||= endOf(oneMonthEnd, data.useHomeStartDate)
    data.useMobileStartDate ||= start
    // Unlike the other values, this end is replaced even if it is filled. A start of 2024-03-15
    // gives 2024-03-31.
    if (start) data.useMobileEndDate = endOf(monthEnd, start)
    data.homeBillingCount ||= '1차'
    data.mobileBillingCount ||= '1차'
  }
  // Clearing has to come after the branches above, which still read the values of the kind that is
  // now absent. A home count of '7차' first moves to the portable device and is then emptied here.
  if (!home) Object.assign(data, { homeBillingCount: '', useHomeStartDate: '', useHomeEndDate: '' })
  if (!mobile) Object.assign(data, { mobileBillingCount: '', useMobileStartDate: '', useMobileEndDate: '' })
  // Two devices give '2차 / 1차', one gives its count alone, and none gives an empty text.
  entry.billingCount = [data.homeBillingCount, data.mobileBillingCount].filter(Boolean).join(' / ')
}

/** The new claim for the server, in the first stage and without documents. */
export function claimRecordOf(entry: ClaimCopyEntry): OxygenClaimRecord {
  const data = entry.prescriptionData
  const flag = (value: unknown) => (value ? 1 : 0)
  // Turns the list into numbered keys starting at 1: index 0 with 'gasItem' becomes gasItem1.
  const numbered = (name: string, items: boolean[]) =>
    Object.fromEntries(items.map((item, index) => [`${name}${index + 1}`, flag(item)]))
  // The order matters. The tables also write residentNumber and phone as typed, and the plain
  // versions further down must come later to replace them. In the tables, a missing third name
  // means that the form field's name is used.
  return {
    ...Object.fromEntries([...TEXTS, ...COUNTS].map(([field, , written = field]) => [written, data[field]])),
    ...Object.fromEntries(DAYS.map(([field, , written = field]) => [written, data[field] || null])),
    ...Object.fromEntries(FLAGS.map(([field]) => [field, flag(data[field])])),
    ...numbered('gasItem', data.bloodGasItems),
    ...numbered('oxygenItem', data.oxygenSaturationItems),
    residentNumber: data.residentNumber.replaceAll('-', ''),
    phone: plainPhone(data.phone),
    patientType: data.patientType || ORDINARY_PATIENT,
    status: FIRST_STAGE,
    cashReceipt: '',
    cashReceiptAmount: '',
    cashReceiptDate: null,
    taxInvoice: '',
    taxInvoiceAmount: '',
    taxInvoiceDate: null,
    taxInvoice2: '',
    taxInvoiceAmount2: '',
    taxInvoiceDate2: null,
  }
}

/** The groups of the new claim: the month in which the use starts, and basic recipients. */
export function claimGroupsOf({ prescriptionData: data }: ClaimCopyEntry) {
  // Home use decides before portable use, and the prescription counts only if neither has a start.
  const start = data.useHomeStartDate || data.useMobileStartDate || data.oxygenSdate
  // '2024-04-01' gives year 2024 and month 4, without the leading zero. An empty start gives no
  // usable numbers, so the monthly group is then left out.
  const [claimYear, claimMonth] = start.split('-').map(Number)
  return [
    ...(start ? [{ groupType: 'monthly', claimMonth, claimYear }] : []),
    ...(data.patientType === '기초' ? [{ groupType: 'basic' }] : []),
  ]
}
