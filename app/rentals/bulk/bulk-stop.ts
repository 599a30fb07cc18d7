import type { OxygenDevice } from '@bridge/server'
import { ask, failureReason, isReported, type RunOutcome } from '@/core'
import type { ReturnFacts } from '@/orders'
import { rentedDevices, returnDevices, returnsOf } from '../devices/replacement'

const nameOf = ({ oxy_rental_name, oxy_number }: OxygenDevice) =>
  `${oxy_rental_name || '-'} (${oxy_number || '-'})`

const readRented = async () => {
  const { data } = await ask('GET /getOxygenList', {}, { silent: true })
  return rentedDevices(data)
}
const isAmong = (devices: readonly OxygenDevice[]) => (device: OxygenDevice) =>
  devices.some(({ num, rental_id }) => num === device.num && String(rental_id) === String(device.rental_id))

/**
 * Takes devices back from many patients, one rental after the other. What comes back of a rental follows from the devices
 * that are out now, not from those that the user has seen. `ended` are the orders with nothing left.
 */
export async function stopDevices(
  chosen: readonly OxygenDevice[],
  facts: ReturnFacts,
): Promise<RunOutcome & { ended: (number | string)[] }> {
  const rented = await readRented()
  const [out, gone] = [chosen.filter(isAmong(rented)), chosen.filter((device) => !isAmong(rented)(device))]
  const { returns, unlinked } = returnsOf(out, rented)
  const outcome = {
    total: chosen.length,
    done: 0,
    notes: [] as string[],
    ended: [] as (number | string)[],
    failures: [
      ...unlinked.map((device) => `${nameOf(device)}: 연결된 대여 주문이 없습니다.`),
      ...gone.map((device) => `${nameOf(device)}: 이미 회수되었거나 다른 대여로 바뀌었습니다.`),
    ],
  }
  for (const { of, ...sent } of returns) {
    try {
      await returnDevices(sent, facts)
    } catch (error) {
      if (isReported(error)) throw error
      const why = failureReason(error, '중지 실패')
      outcome.failures.push(...of.map((device) => `${nameOf(device)}: ${why}`))
      continue
    }
    outcome.done += of.length
    if (sent.devices === 'all') outcome.ended.push(of[0].order_id ?? of[0].rental_id!)
  }
  return outcome
}
