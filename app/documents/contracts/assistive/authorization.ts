import { todayInKorea } from '@/core'
import type { OrderFacts } from '../order-facts'

/** The customer lets the seller of a device claim what the insurer pays for it. */
export const createAssistiveAuthorization = ({ customer, company, account, names }: OrderFacts) => ({
  customer: { ...customer },
  company: { ...company },
  account: { ...account },
  devices: names.join(', '),
  date: todayInKorea(),
  signature: '',
})
export type AssistiveAuthorization = ReturnType<typeof createAssistiveAuthorization>
