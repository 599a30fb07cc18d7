import { watch } from 'vue'
import { ask } from '@/core'
import { claimOrders } from '../../board/claim-orders'
import { claimLog } from '../../run/claim-log'
import { acceptedClaimIds } from '../../run/accepted-claims'
import { diabetesRow, isSamePatient } from './rows'

/** Claims that the insurer has, or may have, according to the log. */
const attemptedClaimIds = () => claimLog.claimIds('diabetes', 'accepted', 'unknown', 'sending')

/** The company's diabetes orders, with their claims. */
const orders = claimOrders({
  type: 'diabetes',
  name: '당뇨',
  async claims(orderId, options) {
    const { data, recipientCustomerType } = await ask('GET /diabetesClaimData/:orderId', { orderId }, options)
    return { claims: data, patientType: recipientCustomerType ?? '' }
  },
  rows(orders, known) {
    const accepted = acceptedClaimIds('diabetes')
    const attempted = new Set([...accepted, ...attemptedClaimIds()])
    return orders.map((order) => diabetesRow(order, known.get(order.num), accepted, attempted))
  },
})
export const diabetesOrders = Object.assign(orders, { setPatientType })

// Another computer sends or has sent a claim.
watch(
  () => attemptedClaimIds().join(),
  () => orders.change((_, claims) => claims),
  { flush: 'sync' },
)

export function useDiabetesOrders() {
  orders.follow()
  return diabetesOrders
}

/** The type belongs to the patient, so it changes in all orders of the patient. */
function setPatientType(orderId: number, patientType: string): void {
  const changed = orders.rows.find(({ id }) => id === orderId)
  if (changed)
    orders.change((row, claims) => (isSamePatient(row, changed) ? { ...claims, patientType } : claims))
}
