/*
 * Declares the requests by which rented devices are taken back, orders cancelled, bank transfers
 * ended, and sale returns and repairs recorded. Each key joins an HTTP method and a path, and its
 * value gives the type of the parameters and, for some requests, the fields of the reply. Rentals,
 * cancellations and transfers come first and share the return types above the table; sale returns
 * and repairs follow with parameters of their own.
 */
import { list, maybe, some, takes } from './path'
import type { StockWarning } from './orders'

/** When, why and by whom devices were taken back. */
export interface ReturnRecord {
  /** "YYYY-MM-DD" */
  returnDate: string
  returnReason: string
  returnManager: string
}
/** One device of an order that came back alone. */
export interface PartialReturn extends ReturnRecord {
  num: number
  productKind?: string | null
  productName?: string | null
  oxyNumber?: string | null
}

/** An automatic bank transfer by which a patient pays rents. */
export interface AutoDebitMember {
  memberId: string
  /** Who pays. */
  memberName?: string | null
  recipient?: { name?: string | null } | null
  /** Withdrawals whose result is still awaited. */
  pendingWithdrawals: number
  /**
   * The elements are `unknown`, so code can count them but must narrow them before it reads a
   * field.
   */
  otherActiveOrders?: unknown[]
}

/**
 * The method is part of the key, so one path can stand for two requests. `GET
 * /thebill/returnTermination` looks up members by order, while the `POST` also takes a `memberId`
 * and so names one member at a time.
 */
export const collectionPaths = {
  'GET /checkReturnStatus/:orderId': takes().gives({
    isReturned: some<boolean>(),
    returnInfo: maybe<ReturnRecord>(),
    partialReturns: list<PartialReturn>(),
  }),
  'POST /registerReturn': takes<
    ReturnRecord & {
      orderId: number
      products: {
        /**
         * Both ids have to be present in each line, but either may be null.
         */
        product_id: number | string | null
        b_product_id: number | string | null
        return_quantity: number
      }[]
    }
  >('companykey'),
  'POST /cancelReturnRental': takes<{ orderId: number }>('companykey'),
  'POST /cancelPartialReturn': takes<{ returnNum: number }>('companykey'),
  'POST /cancelOrder': takes<{
    orderId: number
    cancelDate: string
    cancelReason: string
    cancelManager: string
    /**
     * Required, so the caller has to decide about the stock with each cancellation.
     */
    restoreStock: boolean
  }>('companykey'),
  'POST /revokeCancelOrder': takes<{ orderId: number }>('companykey').gives({
    data: maybe<{ stockWarnings?: StockWarning[] }>(),
  }),
  'GET /thebill/returnTermination': takes<{ orderId: number }>().gives({
    data: maybe<{
      members?: AutoDebitMember[]
      /** Perhaps of the same person: nobody knows without a resident number. */
      uncertain?: { name?: string | null }[]
      terminated?: { memberName?: string | null; memberId: string }[]
    }>(),
  }),
  'POST /thebill/returnTermination': takes<{ orderId: number; memberId: string }>(),

  // Sale returns and repairs
  'POST /checkReturnStatus': takes<{
    order_id: number
    products: { code?: string; b_product_id?: number | string | null }[]
  }>().gives({ hasExistingReturn: maybe<boolean>(), existingProducts: maybe<string[]>() }),
  'POST /registerReturnOrders': takes<Record<string, unknown>>(),
  'POST /changeReturnOrderStatus': takes<{ return_order_id: number; return_status: number }>(),
  'DELETE /cancelReturnOrder/:returnOrderId': takes().gives({ message: maybe<string>() }),
  'POST /checkAsStatus': takes<{ order_id: number; products: object[] }>().gives({
    hasExistingAs: maybe<boolean>(),
    existingProducts: maybe<string[]>(),
  }),
  'POST /registerAsOrders': takes<{
    order_id: number
    as_start_date: string
    as_request_note: string
    products: object[]
  }>(),
  'PUT /updateAsStatus': takes<{ as_order_id: number; as_status: number }>(),
  'DELETE /cancelAsOrder/:asOrderId': takes().gives({ message: maybe<string>() }),
}
