import { some, takes } from './path'

/** What the order's own page asks besides the order. */
export const orderPagePaths = {
  /** Its kind, by what it holds now. */
  'GET /orderType/:id': takes().gives({
    hasRentalProduct: some<boolean>(),
    hasOxygenGenerator: some<boolean>(),
    hasDiabetesProduct: some<boolean>(),
    hasAssistanceProduct: some<boolean>(),
  }),
  /** Whether the customer is told when the prescription runs out. */
  'POST /notification/toggle-auto-send': takes<{
    orderId: number
    auto_send: boolean
    auto_send_message?: string
  }>(),
}
