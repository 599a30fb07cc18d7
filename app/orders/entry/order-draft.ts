import type { InsulinUsage } from '@/claims'
import { blankCalc, type ClaimType, type DiabetesCalc } from '../diabetes/support'
import type { PickedClient } from '../pickers/picked'
import type { ClaimCopyEntry } from '../shared/claim-copy'
import { addressesOf, type Addresses } from '../shared/addresses'
import type { OrderLine } from '@/core/order/line'
import type { PaymentMethod } from '@/core/order/order-record'
import { newSubmission, type OrderSubmission } from '../shared/store-new-order'
import { endOf, oneMonthEnd, oneYearEnd } from '../shared/periods'

/**
 * Everything that staff enter for one order, as plain data that can be compared, stored and restored. Stored drafts
 * contain the field names, so a rename would lose input. Days are "YYYY-MM-DD" or empty.
 */
export interface OrderDraft {
  /** The proposed dates were computed from this day. */
  startedOn: string
  client_data_obj: ClientData
  postcode_obj: Addresses
  /** Never replaced by another array, because the product picker changes it, too. */
  store_products: OrderLine[]
  /** Memo lines, separated by line feeds. */
  orderComment: string
  /** The memo line that is being typed. */
  orderCommentAdd: string
  imageFiles: File[]
  storePaymentMethod: PaymentMethod
  diabetesCalc: DiabetesCalc
  diabetesClaimInfo: DiabetesClaimInfo
  prevOrderLoad: PreviousOrderLoad | null
  /** The form was filled from another order or from a consultation. */
  isCopyMode: boolean
  /** One entry at most. */
  claimHistoryForCopy: ClaimCopyEntry[]
  /** Customer of the copied order. Its claim and resident number are stored only for this person. */
  copiedFrom: CustomerIdentity | null
  lastClient: PickedClient | null
  delivery: OrderSubmission
}

export interface CustomerIdentity {
  name: string
  number: string
}

export interface ClientData extends CustomerIdentity {
  orderdate: string
  name_tag: string
  /** Resident number from a copied order; the form has no field for it. */
  regident: string
  /** From a first consultation, to register a new client; the form has no field for it. */
  eligibility: string
  email: string
  guardname: string
  guardtarget: string
  rental_start: string
  rental_end: string
  oxygen_start: string
  oxygen_end: string
  oxygen_first_start: string
  diabetes_start: string
  diabetes_end: string
  manager: string
  phone1: string
  phone2: string
  centername: string
  deliveryMethod: string
  /** "0" morning, "1" afternoon. */
  delivery_time: string
  delivery_date: string
  delivery_request: string
}

/** Prescription data of the claim. */
export interface DiabetesClaimInfo {
  prescriptionDate: string
  diabetesType: ClaimType
  insulinType: InsulinUsage
  diseaseCode: string
  doctorLicense: string
  specialistLicense: string
  purchaseDate: string
  useStartDate: string
}

/** An earlier order whose lines were copied. `snapshot` holds the input that it replaced. */
interface PreviousOrderLoad {
  num: number
  orderdate: string
  snapshot: {
    calc: DiabetesCalc
    claimInfo: Pick<DiabetesClaimInfo, 'diseaseCode' | 'doctorLicense' | 'specialistLicense'>
  }
}

const DEFAULT_CUSTOMER = '매장'

export function blankDraft(today: string, manager: string): OrderDraft {
  const yearEnd = endOf(oneYearEnd, today)
  return {
    startedOn: today,
    client_data_obj: {
      orderdate: today,
      name: DEFAULT_CUSTOMER,
      name_tag: '',
      number: '',
      regident: '',
      eligibility: '',
      email: '',
      guardname: '',
      guardtarget: '',
      rental_start: today,
      rental_end: endOf(oneMonthEnd, today),
      oxygen_start: today,
      oxygen_end: yearEnd,
      oxygen_first_start: today,
      diabetes_start: today,
      diabetes_end: yearEnd,
      manager,
      phone1: '',
      phone2: '',
      centername: '',
      deliveryMethod: '내방',
      delivery_time: '0',
      delivery_date: '',
      delivery_request: '',
    },
    postcode_obj: addressesOf({}),
    store_products: [],
    orderComment: '',
    orderCommentAdd: '',
    imageFiles: [],
    storePaymentMethod: '현금',
    diabetesCalc: blankCalc(),
    diabetesClaimInfo: {
      prescriptionDate: '',
      diabetesType: '',
      insulinType: '',
      diseaseCode: '',
      doctorLicense: '',
      specialistLicense: '',
      purchaseDate: today,
      useStartDate: today,
    },
    prevOrderLoad: null,
    isCopyMode: false,
    claimHistoryForCopy: [],
    copiedFrom: null,
    lastClient: null,
    delivery: newSubmission(),
  }
}

/** Updates the proposed dates on a new day. Dates that the user has changed stay. */
export function moveProposedDays(draft: OrderDraft, today: string): void {
  // An order that was sent may be stored already.
  if (!draft.startedOn || draft.startedOn === today || draft.delivery.sent) return
  const [before, now] = [draft.startedOn, today].map((day) => blankDraft(day, '').client_data_obj)
  const client = draft.client_data_obj
  for (const name of Object.keys(now) as (keyof ClientData)[])
    if (client[name] === before[name]) client[name] = now[name]
  draft.startedOn = today
}

/** Display state and fetched choices, which are not the user's input. */
const ignoredKeys = new Set(['_selected', '_expanded', 'colors', 'sizes', 'delivery'])

/** The input of a draft as text, to detect changes. */
export const contentOf = (draft: OrderDraft): string =>
  JSON.stringify(draft, (key, value) =>
    ignoredKeys.has(key) ? undefined : value instanceof File ? value.name : value,
  )
