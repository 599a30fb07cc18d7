import { accepts, list, optional } from './path'

/** A maker that has accounts of its own. */
export interface ManufacturerOffice {
  companykey: number
  name: string
}

/** An order that went out through the logistics service and holds something of the maker. */
export interface PartnerOrder {
  num: number
  orderdate?: string | null
  logistics_order_number?: string | null
  /** The customer; `name` where it is empty. */
  order_name?: string | null
  name?: string | null
  phone1?: string | null
  address?: string | null
  addressdetail?: string | null
  item_name?: string | null
  /** Below 0 for what came back. */
  total_quantity?: number | string | null
  total_amount?: number | string | null
  delivery_status?: number | string | null
  is_canceled?: number | boolean
  /** Whether the maker has been paid. */
  deposit_done?: number | boolean
}

/** Of all orders that were found; sums in won. */
export interface PartnerOrderSummary {
  wait?: number
  shipping?: number
  done?: number
  canceled?: number
  canceledAmount?: number
  /** Without the cancelled ones, as the following. */
  totalAmount?: number
  todayAmount?: number
  weekAmount?: number
  monthAmount?: number
}

export interface PartnerOrderQuery {
  page: number
  limit: number
  manufacturerCompanykey?: number
  search?: string
  /** "YYYY-MM-DD" */
  startDate?: string
  endDate?: string
  deliveryStatus?: number
  /** "YYYY-MM", the month of `monthAmount`. */
  amountMonth: string
  /** Only the summary is wanted. */
  amountsOnly?: true
}

export const partnerOrderPaths = {
  'GET /partner/companies': accepts().returns({ data: list<ManufacturerOffice>() }),
  'GET /partner/orders': accepts<PartnerOrderQuery>().returns({
    data: {
      orders: optional<PartnerOrder[]>(),
      pagination: optional<{ totalItems?: number; totalPages?: number }>(),
      summary: optional<PartnerOrderSummary>(),
    },
  }),
  'POST /partner/orders/:num/depositCheck': accepts<{
    depositDone: boolean
    manufacturerCompanykey?: number
  }>().returns({ message: optional<string>() }),
}
