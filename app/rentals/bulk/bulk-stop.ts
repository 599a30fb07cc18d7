import type { OxygenDevice } from '@bridge/server'
import { failureReason, isReported, type RunOutcome } from '@/core'
import type { ReturnFacts } from '@/orders'
import {
  isAmong,
  NO_LONGER_RENTED,
  readDevices,
  rentedDevices,
  returnDevices,
  returnsOf,
} from '../devices/replacement'

const nameOf = ({ oxy_rental_name, oxy_number }: OxygenDevice) =>
  `${oxy_rental_name || '-'} (${oxy_number || '-'})`

/**
 * Collects devices, one rental after the other. A rental ends if none of the devices that are rented now remains, whatever the
 * user has seen. `ended`: the orders of these rentals.
 */
export async function stopDevices(
  chosen: readonly OxygenDevice[],
  facts: ReturnFacts,
): Promise<RunOutcome & { ended: (number | string)[] }> {
  const rented = rentedDevices(await readDevices())
  const out = chosen.filter(isAmong(rented))
  const gone = chosen.filter((device) => !out.includes(device))
  const { returns, unlinked } = returnsOf(out, rented)
  const outcome = {
    total: chosen.length,
    done: 0,
    notes: [] as string[],
    ended: [] as (number | string)[],
    failures: [
      ...unlinked.map((device) => `${nameOf(device)}: 연결된 대여 주문이 없습니다.`),
      ...gone.map((device) => `${nameOf(device)}: ${NO_LONGER_RENTED}`),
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
