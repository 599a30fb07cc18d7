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

/** Further paths of the order page. */
export const orderPagePaths = {
  /** The types of products that the order currently contains. */
  'GET /orderType/:id': accepts().returns({
    hasRentalProduct: required<boolean>(),
    hasOxygenGenerator: required<boolean>(),
    hasDiabetesProduct: required<boolean>(),
    hasAssistanceProduct: required<boolean>(),
  }),
  'PUT /order/:id/payment': accepts<{ payment: string }>().overwrites(),
  'POST /savePaymentHistory': accepts<NewPayment & { orderId: number }>(),
  'POST /updatePaymentStatus/:id': accepts<{ paymentStatus: string }>().overwrites(),
  'POST /updatePaymentMemo/:id': accepts<{ memo: string }>().edits(),
  'DELETE /deletePaymentHistory/:id': accepts(),
  /** Whether the customer is notified when the prescription ends. */
  'POST /notification/toggle-auto-send': accepts<{
    orderId: number
    auto_send: boolean
    auto_send_message?: string
  }>().edits(),
}
