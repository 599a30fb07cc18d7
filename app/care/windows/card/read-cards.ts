import type { StoredCareCard } from '@bridge/server'
import { ask, compactResidentNumber } from '@/core'
import { dayOf } from '@/core/days'
import type { CarePatient, CareRecord } from '../../screens'
import { partsOf } from '../../texts'

interface Request {
  signal?: AbortSignal
  silent: true
}

/** The resident numbers of orders; those of orders that are gone are not known. */
async function numbersOf(orderIds: readonly number[], request: Request): Promise<Map<number, string>> {
  const { data } = await ask('POST /orderDetailsBatch', { orderIds: [...orderIds] }, request)
  return new Map(data.map(({ orderId, order }) => [orderId, compactResidentNumber(order?.number)]))
}

/**
 * The cards of a patient's units. A unit is rented again and again, and with it come the cards of those who had it: an earlier
 * order of the same patient goes on, a namesake's stays where it is. Without numbers the name decides.
 */
export async function readCards(
  { patientName, birthDate }: CarePatient,
  { orderId, deviceManagementNo }: CareRecord,
  request: Request,
): Promise<StoredCareCard[]> {
  const deviceNumbers = partsOf(deviceManagementNo).join(',')
  if (!deviceNumbers && !orderId) return []
  const units = deviceNumbers ? { deviceNumbers, patientName } : {}
  const { data } = await ask('POST /getOxygenCareByDevices', { patientId: orderId, ...units }, request)

  const orderOf = ({ patient_id }: StoredCareCard) => Number(patient_id) || 0
  const others = data.map(orderOf).filter((order) => order && order !== orderId)
  if (!others.length) return data
  const numbers = await numbersOf([...new Set(orderId ? [orderId, ...others] : others)], request)
  const own = numbers.get(orderId ?? 0)
  return data.filter((card) => {
    const order = orderOf(card)
    if (order && order === orderId) return true
    if (card.patient_name !== patientName) return false
    const theirs = numbers.get(order)
    if (own && theirs) return own === theirs
    const born = dayOf(card.birth_date)
    return !born || !birthDate || born === birthDate
  })
}
