import { todayInKorea } from '@/core'
import type { OrderFacts } from '../order-facts'

/** Authorises the seller of a device to claim the insured share. */
export const createAssistiveAuthorization = ({ customer, company, account, names }: OrderFacts) => ({
  customer: { ...customer },
  company: { ...company },
  account: { ...account },
  devices: names.join(', '),
  date: todayInKorea(),
  signature: '',
})
export type AssistiveAuthorization = ReturnType<typeof createAssistiveAuthorization>
