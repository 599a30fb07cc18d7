import { accepts, list, optional } from './path'

/** A manufacturer with its own accounts. */
export interface ManufacturerOffice {
  companykey: number
  name: string
}

/** An order sent through the logistics service that contains products of the manufacturer. */
export interface PartnerOrder {
  num: number
  orderdate?: string | null
  logistics_order_number?: string | null
  /** The customer; if empty, use `name`. */
  order_name?: string | null
  name?: string | null
  phone1?: string | null
  address?: string | null
  addressdetail?: string | null
  item_name?: string | null
  /** Negative for returns. */
  total_quantity?: number | string | null
  total_amount?: number | string | null
  delivery_status?: number | string | null
  is_canceled?: boolean
  /** Whether the manufacturer has been paid. */
  deposit_done?: boolean
}

/** Totals of all orders found; amounts in won. */
export interface PartnerOrderSummary {
  wait?: number
  shipping?: number
  done?: number
  canceled?: number
  canceledAmount?: number
  /** This and the following amounts exclude cancelled orders. */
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
  /** Returns only the summary. */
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
  }>()
    .returns({ message: optional<string>() })
    .overwrites(),
}
