import { accepts, required } from './path'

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
  'GET /orderType/:id': accepts().returns({
    hasRentalProduct: required<boolean>(),
    hasOxygenGenerator: required<boolean>(),
    hasDiabetesProduct: required<boolean>(),
    hasAssistanceProduct: required<boolean>(),
  }),
  'PUT /order/:id/payment': accepts<{ payment: string }>(),
  'POST /savePaymentHistory': accepts<NewPayment & { orderId: number }>(),
  'POST /updatePaymentStatus/:id': accepts<{ paymentStatus: string }>(),
  'POST /updatePaymentMemo/:id': accepts<{ memo: string }>(),
  'DELETE /deletePaymentHistory/:id': accepts(),
  /** Whether the customer is told when the prescription runs out. */
  'POST /notification/toggle-auto-send': accepts<{
    orderId: number
    auto_send: boolean
    auto_send_message?: string
  }>(),
}
