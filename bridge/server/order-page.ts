import { list, some, takes } from './path'

/** A virtual account as the bank's relay keeps it. */
export interface VirtualAccountRow {
  REGSEQ?: number | string | null
  TRNO?: string | null
  /** Whom it was opened for. */
  CUSNM?: string | null
  MOBILENO?: string | null
  RESIDNO?: string | null
  /** The account's number. */
  VANO?: string | null
  PAYITEMNM?: string | null
  PAYITEMAMT?: number | string | null
  /** When it was asked for, "YYYYMMDD". */
  PAYMASDT?: string | null
  /** From when on it takes money, "YYYYMMDD"; when the row was made. */
  RCPSTARTDT?: string | null
  CREATED_AT?: string | null
  /** Nothing while it is opened, "D000" once it is; anything else has failed. */
  RESULTCD?: string | null
  /** Set once the money has come. */
  REGDT?: string | null
}

interface NewPayment {
  paymentType: string
  /** "YYYY-MM-DD" */
  paymentDate: string
  paymentAmount: number
  /** "대기", "미납" or "납부". */
  paymentStatus: string
  memo: string | null
}

/** What the order's own page asks besides the order. */
export const orderPagePaths = {
  /** Its kind, by what it holds now. */
  'GET /orderType/:id': takes().gives({
    hasRentalProduct: some<boolean>(),
    hasOxygenGenerator: some<boolean>(),
    hasDiabetesProduct: some<boolean>(),
    hasAssistanceProduct: some<boolean>(),
  }),
  'PUT /order/:id/payment': takes<{ payment: string }>(),
  'POST /savePaymentHistory': takes<NewPayment & { orderId: number }>(),
  'POST /updatePaymentStatus/:id': takes<{ paymentStatus: string }>(),
  'POST /updatePaymentMemo/:id': takes<{ memo: string }>(),
  'DELETE /deletePaymentHistory/:id': takes(),
  'POST /virtualaccount/getlist': takes<{
    search: string
    /** "YYYY-MM-DD" */
    sdate: string
    edate: string
    status: string
  }>().gives({ data: list<VirtualAccountRow>() }),
  /** Whether the customer is told when the prescription runs out. */
  'POST /notification/toggle-auto-send': takes<{
    orderId: number
    auto_send: boolean
    auto_send_message?: string
  }>(),
}
