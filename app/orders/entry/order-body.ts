/*
 * Turns an order draft into the records that are sent to the server: one for the order and, for a
 * new diabetes order, one for each claim that `neededClaims` asks for. The order kind and the
 * lines decide which periods are filled in; the others go out as null. Both kinds of record take
 * their prescription data from the same helper, so days and counts are converted alike. The order
 * also carries the user and the company of the session, read at the moment it is built.
 */
import type { DiabetesClaimRecord } from '@bridge/server'
import { $globalState, companyKey, DELIVERY_METHODS } from '@/core'
import { normalizeNameTag } from '@/core/order/name-tag'
import { neededClaims } from '../diabetes/support'
import { toSentLines } from '../shared/sent-lines'
import { wholeNumber, type RentalType, plainPhone } from '@/core/order/order-record'
import { isRental } from '@/core/order/line-kinds'
import { isSameCustomer } from './customer'
import type { OrderDraft } from './order-draft'

/** Results of the support calculation, sent with a diabetes order. */
export interface DiabetesResults {
  /**
   * Also passed to `neededClaims`, where it decides whether sensors get a claim.
   */
  useCGM: boolean
  diabetesSummary: unknown
  cgmCalculationResult: unknown
  diabetesTotals: unknown
}

/**
 * The form holds a missing day as an empty string, the record as null.
 */
const dayOrNull = (day: string) => day || null

/** The code of a delivery method's label; 0 for none. */
const getDeliveryMethodCode = (label: string): number =>
  DELIVERY_METHODS.find((method) => method.label === label)?.code ?? 0

/** The order as sent to the server. `kind` decides which prescription periods it includes. */
export function toOrderRecord(draft: OrderDraft, kind: RentalType, results: DiabetesResults) {
  const { client_data_obj: client, postcode_obj: addresses, store_products: lines } = draft
  // `blankDraft` proposes rental, oxygen and diabetes days for every form, so a plain sale has
  // them in its draft, too. Without this condition they would be sent.
  const daysIf = (wanted: boolean, day: string) => (wanted ? dayOrNull(day) : null)
  // Rental days depend on the lines and not on `kind`: a general order with a rented line sends
  // them, an oxygen order without one sends null.
  const rents = lines.some(isRental)
  // The form does not show these fields of a copied order, so they are sent only for the same customer.
  const isCopiedPerson = draft.copiedFrom !== null && isSameCustomer(draft.copiedFrom, client)
  return {
    orderdate: dayOrNull(client.orderdate),
    name: client.name,
    name_tag: normalizeNameTag(client.name_tag),
    number: client.number,
    resident: isCopiedPerson ? client.regident : '',
    addressnum: addresses.postcode1,
    address: addresses.address1,
    addressdetail: addresses.detailAddress1,
    addressnum2: addresses.postcode2,
    address2: addresses.address2,
    address2detail: addresses.detailAddress2,
    email: client.email,
    guardname: client.guardname,
    guardtarget: client.guardtarget,
    phone1: plainPhone(client.phone1),
    phone2: plainPhone(client.phone2),
    centername: client.centername,
    manager: client.manager,
    rental_start: daysIf(rents, client.rental_start),
    rental_end: daysIf(rents, client.rental_end),
    oxygen_start: daysIf(kind === 'o', client.oxygen_start),
    oxygen_end: daysIf(kind === 'o', client.oxygen_end),
    oxygen_first_start: daysIf(kind === 'o', client.oxygen_first_start),
    diabetes_start: daysIf(kind === 'd', client.diabetes_start),
    diabetes_end: daysIf(kind === 'd', client.diabetes_end),
    diabetesClaimInfo: kind === 'd' ? toDiabetesClaimInfo(draft, results) : null,
    rental_type: kind,
    business: '',
    delivery_method: getDeliveryMethodCode(client.deliveryMethod),
    delivery_status: 2,
    delivery_date: dayOrNull(client.delivery_date),
    delivery_time: wholeNumber(client.delivery_time),
    delivery_request: (isCopiedPerson && client.delivery_request) || null,
    comment: draft.orderComment,
    payment: draft.storePaymentMethod || '현금',
    products: toSentLines(lines),
    member_id: $globalState.id,
    companykey: companyKey(),
  }
}

/**
 * The spread comes first so that the converted days replace the text from `info`. The calculator
 * holds counts as text: a period of "90" is sent as 90, an empty blood test count as 0.
 */
const prescriptionOf = ({ diabetesCalc: calc, diabetesClaimInfo: info }: OrderDraft) => ({
  ...info,
  prescriptionDate: dayOrNull(info.prescriptionDate),
  purchaseDate: dayOrNull(info.purchaseDate),
  useStartDate: dayOrNull(info.useStartDate),
  paymentDays: wholeNumber(calc.totalPeriodDays),
  bloodSugarCount: wholeNumber(calc.bloodTestCount),
  insulinInjectionCount: wholeNumber(calc.insulinCount),
})

/**
 * The prescription already has a `diabetesType`, so the calculator's type goes beside it under
 * another name and does not overwrite it.
 */
function toDiabetesClaimInfo(draft: OrderDraft, results: DiabetesResults) {
  const { diabetesCalc: calc } = draft
  return {
    ...prescriptionOf(draft),
    calcDiabetesType: calc.diabetesType,
    calcPatientAge: calc.patientAge,
    calcInsulinUsage: calc.insulinUsage,
    cgmProduct: calc.cgmProduct,
    hasInsulinPump: calc.hasInsulinPump,
    ...results,
  }
}

/** The claims of a new diabetes order. */
export function toDiabetesClaims(
  draft: OrderDraft,
  { useCGM }: Pick<DiabetesResults, 'useCGM'>,
): DiabetesClaimRecord[] {
  // `neededClaims` gives one flag per claim, true for sensors. Needles and sensors give [false,
  // true], hence two records. The first has no `forceNew` key at all, because spreading `false`
  // adds nothing.
  const { client_data_obj: client, store_products: lines } = draft
  return neededClaims(lines, useCGM).map((isForSensors, at) => ({
    name: client.name,
    residentNumber: client.number.replaceAll('-', '') || null,
    phone: plainPhone(client.phone1) || null,
    ...prescriptionOf(draft),
    continuousGlucose: isForSensors ? 1 : 0,
    ...(at > 0 && { forceNew: true }),
  }))
}
