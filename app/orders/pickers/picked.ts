import type { DiabetesClaim, StoredLine } from '@bridge/server'
import type { OrderLine } from '@/core/order/line'

/**
 * What the three pickers take and hand back. Each starts afresh at every opening and keeps the barcode scanner quiet while
 * it is open. A pick closes it, except that of products, of which several may follow.
 *
 *     const client = await openScreen('client-picker')
 *     void openScreen('institution-picker', { multiSelect: true, onCompanyMultiDetail: add })
 *     void openScreen('product-picker', { existingProducts: lines, onProductDetail: add })
 */

/** A client as the order screens take it over. */
export interface PickedClient {
  name: string
  /** Recognition number of a 급여 client, resident registration number of a 비급여 client. */
  number: string
  /** The class to show, such as 기초 or 산소-기초. */
  target: string
  customer_type: string
  sub_type: string
  address: string
  guardname: string
  guardtarget: string
  manager: string
  phone1: string
  /** Empty when it repeats the first number. */
  phone2: string
  id?: number | string | null
  company_id?: number | string | null
  user_id?: number | string | null
  address2: string
  address_detail: string
  address_detail2: string
  address_num: string
  bank_accout: string
  bank_admin: string
  bank_name: string
  bank_phone: string
  bank_resident: string
  center_name: string
  gender: string
  guard_resident: string
  memo: string
  msgno: string
  ranker: string
  rcgt: string
  sale: number | string
  type: string
  source: string
  created_at: string
  remark: string
}

/** A client together with what is to be taken over from one of the client's earlier diabetes orders. */
export interface PreviousOrderPick {
  client: PickedClient
  order: { num: number; orderdate: string }
  /** Stored lines of that order with the quantity to take; empty unless `parts.items`. */
  products: (StoredLine & { quantity: number })[]
  /** The order's diabetes claim as stored. */
  claim: DiabetesClaim | null
  parts: PreviousOrderParts
}
export interface PreviousOrderParts {
  items: boolean
  /** Prescription conditions. */
  calc: boolean
  doctor: boolean
}

export interface ClientPickerProps {
  show: boolean
  /** Rows are ticked, over pages and searches, and taken together. */
  multiSelect?: boolean
  /** A diabetes client is picked after a look at the earlier orders; without effect together with `multiSelect`. */
  withOrderHistory?: boolean
}
export interface ClientPickerEvents {
  /** `historyHandled`: the user has seen the client's earlier orders and wants none of them. */
  clientDetail: [client: PickedClient, options: { historyHandled?: boolean }]
  clientMultiDetail: [clients: PickedClient[]]
  clientOrderDetail: [pick: PreviousOrderPick]
}

/** A partner institution as the order screens take it over. */
export interface PickedInstitution {
  company: string
  address2: string
  /** Without hyphens. */
  phone2: string
}

export interface InstitutionPickerProps {
  show: boolean
  multiSelect?: boolean
}
export interface InstitutionPickerEvents {
  companyDetail: [institution: PickedInstitution]
  companyMultiDetail: [institutions: PickedInstitution[]]
}

export interface ProductPickerProps {
  show: boolean
  /** The opener's own lines, not copies: the line of an item that is picked again grows in place. */
  existingProducts?: OrderLine[]
  /** Opens with this category chosen and searched for. */
  initialOxygenCategory?: string
  /** Own stock other than oxygen concentrators is refused. */
  filterOxygenOnly?: boolean
}
export interface ProductPickerEvents {
  /** A new line; a set gives one for each of its items. The picker stays open. */
  productDetail: [line: OrderLine]
  /** A line of `existingProducts` whose quantity has been raised. */
  updateProduct: [line: OrderLine]
}
