import { some, takes } from './path'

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
  /** Whether the customer is told when the prescription runs out. */
  'POST /notification/toggle-auto-send': takes<{
    orderId: number
    auto_send: boolean
    auto_send_message?: string
  }>(),
}
