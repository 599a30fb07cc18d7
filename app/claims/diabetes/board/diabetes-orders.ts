import { watch } from 'vue'
import { ask } from '@/core'
import { claimOrders } from '../../board/claim-orders'
import { claimLog } from '../../run/claim-log'
import { acceptedClaimIds } from '../../run/stored-results'
import { diabetesRow, isSamePatient } from './rows'

/** All diabetes orders of the company with their claims. */
const orders = claimOrders({
  type: 'diabetes',
  name: '당뇨',
  async claims(orderId, options) {
    const { data, recipientCustomerType } = await ask('GET /diabetesClaimData/:orderId', { orderId }, options)
    return { claims: data, patientType: recipientCustomerType ?? '' }
  },
  rows(orders, known) {
    const sent = acceptedClaimIds('diabetes')
    return orders.map((order) => diabetesRow(order, known.get(order.num), sent))
  },
})
export const diabetesOrders = Object.assign(orders, { setPatientType })

// A colleague's computer has sent some of them.
watch(
  () => claimLog.recordsOf('diabetes', 'accepted').join(),
  () => orders.change((_, claims) => claims),
)

export function useDiabetesOrders() {
  orders.follow()
  return diabetesOrders
}

/** The type belongs to the patient: all of his orders show it. */
function setPatientType(orderId: number, patientType: string): void {
  const changed = orders.rows.find(({ id }) => id === orderId)
  if (changed)
    orders.change((row, claims) => (isSamePatient(row, changed) ? { ...claims, patientType } : claims))
}
