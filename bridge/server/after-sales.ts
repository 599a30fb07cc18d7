import type { OrderRecord, StockWarning, StoredLine } from './orders'
import { accepts, list, optional, record, required } from './path'

/** An item of a return or a repair. */
export interface ReturnedLine {
  b_product_id?: number | null
  product_id?: number | null
  quantity: number
  name0?: string | null
  name1?: string | null
  name2?: string | null
  name3?: string | null
  product_name?: string
}

/** Fields of the original order that returns and repairs contain. */
interface AfterSale {
  original_order_name?: string
  original_order_date?: string
  phone1?: string
  phone2?: string
  manager?: string
  /** The newest memo of that order. */
  comment_memo?: string | null
  /** Comma-separated. */
  product_names?: string
  total_quantity?: number
  products?: ReturnedLine[] | null
}

/** Goods that a customer sends back. */
export interface SaleReturn extends AfterSale {
  return_id: number
  /** Shares its number sequence with orders. */
  return_order_id: number
  original_order_id?: number
  return_date: string
  /** 0 to 4. */
  return_status?: number
  return_type?: number
  return_request_note?: string
}

/** A device that came in for repair. */
export interface Repair extends AfterSale {
  as_id: number
  /** Shares its number sequence with orders. */
  as_order_id: number
  order_id?: number
  as_date: string
  /** 0 to 4. */
  as_status?: number
  as_request_note?: string
}

/** An order line that is returned or repaired. */
interface SentBackLine extends Partial<Omit<StoredLine, 'id' | 'quantity' | 'product_set_id'>> {
  id?: number | string | null
  product_set_id?: number | string | null
  /** Negative in a return. */
  quantity: number
  /** What is to be repaired. */
  as_reason?: string
}

/** The original order at the time of the return. */
interface ReturnedOrder extends Partial<Omit<OrderRecord, 'products' | 'name'>> {
  name: string
  oxygen_type?: string | null
  /** 1: open. */
  status?: number
}

/** When, why and by whom rented devices were collected. */
export interface Collection {
  /** "YYYY-MM-DD" */
  returnDate: string
  returnReason: string
  returnManager: string
}

/** A device that was collected before the others of its order. */
export interface PartialCollection extends Collection {
  num: number
  /** "가정용" or "휴대용". */
  productKind?: string
  productName?: string
  oxyNumber?: string
}

/** An automatic transfer that should end with a collection. */
export interface TransferMember {
  memberId: string
  /** Who pays. */
  memberName: string
  recipient?: { name?: string } | null
  /** Number of withdrawals without a result. The transfer can only end when there are none. */
  pendingWithdrawals: number
  otherActiveOrders?: { num?: number; name?: string; orderdate?: string }[]
}

interface DaySpan {
  /** "YYYY-MM-DD" */
  startDate: string
  endDate: string
}

export const afterSalesPaths = {
  'GET /getReturnOrders': accepts<DaySpan & { returnSearch: string }>('companykey').returns({
    data: list<SaleReturn>(),
  }),
  'GET /getAsOrders': accepts<DaySpan & { asSearch: string }>('companykey').returns({ data: list<Repair>() }),
  /** Checks whether some of these lines have been returned already. */
  'POST /checkReturnStatus': accepts<LinesOfOrder>().returns({
    hasExistingReturn: required<boolean>(),
    existingProducts: optional<string[]>(),
  }),
  /** 409: some of it has been returned already. */
  'POST /registerReturnOrders': accepts<{
    original_order_id: number
    return_date: string
    return_status: number
    return_type: number
    return_request_note: string
    order_info: ReturnedOrder
    return_products: SentBackLine[]
  }>(),
  'POST /changeReturnOrderStatus': accepts<{ return_order_id: number; return_status: number }>().edits(),
  'DELETE /cancelReturnOrder/:returnOrderId': accepts().returns({ message: optional<string>() }),

  'POST /checkAsStatus': accepts<LinesOfOrder>().returns({
    hasExistingAs: required<boolean>(),
    existingProducts: optional<string[]>(),
  }),
  /** 409: some of it is in repair already. */
  'POST /registerAsOrders': accepts<{
    order_id: number
    as_start_date: string
    as_request_note: string
    products: SentBackLine[]
  }>(),
  'PUT /updateAsStatus': accepts<{ as_order_id: number; as_status: number }>().edits(),
  'DELETE /cancelAsOrder/:asOrderId': accepts().returns({ message: optional<string>() }),

  'GET /checkReturnStatus/:orderId': accepts().returns({
    isReturned: required<boolean>(),
    returnInfo: optional<Collection>(),
    partialReturns: optional<PartialCollection[]>(),
  }),
  'POST /registerReturn': accepts<
    Collection & {
      orderId: number
      products: {
        product_id: number | string | null
        b_product_id: number | string | null
        return_quantity: number
      }[]
    }
  >('companykey'),
  /** 409: a device has been rented to another customer. */
  'POST /cancelReturnRental': accepts<{ orderId: number }>('companykey'),
  'POST /cancelPartialReturn': accepts<{ returnNum: number }>('companykey'),

  'POST /cancelOrder': accepts<{
    orderId: number
    cancelDate: string
    cancelReason: string
    cancelManager: string
    restoreStock: boolean
  }>('companykey'),
  /** Deducts the goods from the stock again. */
  'POST /revokeCancelOrder': accepts<{ orderId: number }>('companykey').returns({
    data: optional<{ stockWarnings?: StockWarning[] }>(),
  }),

  'GET /thebill/returnTermination': accepts<{ orderId: number }>().returns({
    data: record<{
      members?: TransferMember[]
      /** Transfers that may or may not belong to the customer. */
      uncertain?: { name?: string }[]
      terminated?: { memberName?: string; memberId?: string }[]
    }>(),
  }),
  /** Code "PENDING_WITHDRAWAL": withdrawals are still without a result. */
  'POST /thebill/returnTermination': accepts<{ orderId: number; memberId: string }>(),
}

interface LinesOfOrder {
  order_id: number
  products: { code?: string | null; b_product_id?: number | string | null }[]
}
