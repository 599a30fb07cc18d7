import type { DiabetesClaim, StoredLine } from '@bridge/server'
import type { OrderLine } from '@/core/order/line'

/**
 * Props and events of the three pickers. Each is reset at every opening. A pick closes it, except for products, of which
 * several can be picked.
 *
 *     const client = await openScreen('client-picker')
 *     void openScreen('institution-picker', { multiSelect: true, onCompanyMultiDetail: add })
 *     void openScreen('product-picker', { existingProducts: lines, onProductDetail: add })
 */

/** A client as passed to the order screens. */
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
  /** Empty if it repeats the first number. */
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

/** A client with the parts to copy from an earlier diabetes order. */
export interface PreviousOrderPick {
  client: PickedClient
  order: { num: number; orderdate: string }
  /** Stored lines of that order with the quantity to order; empty unless `parts.items`. */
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
  /** Several clients can be ticked, across pages and searches. */
  multiSelect?: boolean
  /** Shows a diabetes client's earlier orders before the pick. No effect with `multiSelect`. */
  withOrderHistory?: boolean
}
export interface ClientPickerEvents {
  /** `historyHandled`: the user has seen the client's earlier orders and wants none of them. */
  clientDetail: [client: PickedClient, options: { historyHandled?: boolean }]
  clientMultiDetail: [clients: PickedClient[]]
  clientOrderDetail: [pick: PreviousOrderPick]
}

/** A partner institution as passed to the order screens. */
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
  /** The opener's own lines, not copies, because picking an item again changes its line in place. */
  existingProducts?: OrderLine[]
  /** Category that is selected at the start. */
  initialOxygenCategory?: string
}
export interface ProductPickerEvents {
  /** A new line; a set gives one for each of its items. The picker stays open. */
  productDetail: [line: OrderLine]
  /** A line of `existingProducts` whose quantity has been raised. */
  updateProduct: [line: OrderLine]
  /** A scan after the first pick. */
  scan: [code: string]
}
