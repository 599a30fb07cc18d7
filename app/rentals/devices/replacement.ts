import type { OxygenDevice, ReplacementCandidate } from '@bridge/server'
import { ask, isOut, unitKind, type RunOutcome } from '@/core'
import { textOf } from '@/core/text/text'
import { concentratorsOf, deviceKindOf, type DeviceKind } from '@/core/order/oxygen-items'
import { isCollected, type OrderLine } from '@/core/order/line'
import { type ReturnFacts } from '@/orders'

/** Rules and requests for collecting and replacing devices. */

const silent = { silent: true }
const isOfRental = (id: unknown) => (device: OxygenDevice) => textOf(device.rental_id) === textOf(id)

export const readDevices = async (): Promise<OxygenDevice[]> =>
  (await ask('GET /getOxygenList', {}, silent)).data
/** Whether a device that the user has seen is still in the same rental. */
export const isAmong = (devices: readonly OxygenDevice[]) => (device: OxygenDevice) =>
  devices.some(({ num, rental_id }) => num === device.num && textOf(rental_id) === textOf(device.rental_id))
export const NO_LONGER_RENTED = '이미 회수되었거나 다른 대여로 바뀌었습니다.'

/** Rented devices without duplicates. Devices without a number can't be compared. */
export function rentedDevices(devices: readonly OxygenDevice[]): OxygenDevice[] {
  const seen = new Set<string>()
  return devices.filter((device) => {
    const { oxy_number, oxy_name } = device
    const name = JSON.stringify([textOf(oxy_number), textOf(oxy_name)])
    if (!isOut(device) || (textOf(oxy_number) && seen.has(name))) return false
    seen.add(name)
    return true
  })
}
export const freeDevices = (devices: readonly OxygenDevice[]): OxygenDevice[] =>
  devices.filter(({ oxy_status }) => textOf(oxy_status) === '0')

/** A concentrator of an order. */
export interface HeldDevice {
  line: OrderLine
  /** Its management number; empty when the order doesn't name one. */
  number: string
  name: string
  kind: DeviceKind | ''
}

export const heldDevices = (lines: readonly OrderLine[]): HeldDevice[] =>
  concentratorsOf(lines)
    .filter((line) => !isCollected(line))
    .map((line) => ({
      line,
      number: textOf(line.units[0]?.barcode) || line.item.barcode,
      name: line.item.name || line.item.kind || '-',
      kind: deviceKindOf(line.item),
    }))

/** Whether it is the only device of its rental. */
export const isLastOfRental = ({ rental_device_count }: ReplacementCandidate): boolean =>
  textOf(rental_device_count) !== '' && Number(rental_device_count) <= 1

// Returning

/** Devices to collect from a rental: all, or some by `num`. */
interface DeviceReturn {
  rentalId: number | string | null
  orderId?: number | string | null
  devices: 'all' | number[]
}

/** Rejects if the devices were not collected. */
export async function returnDevices({ rentalId, orderId, devices }: DeviceReturn, facts: ReturnFacts) {
  if (devices === 'all') await ask('POST /stopRental', { ...facts, orderId, rentalId }, silent)
  else await ask('POST /partialStopRental', { ...facts, rentalId, oxygenNums: devices }, silent)
}

/**
 * A return for each rental of the chosen devices. The rental ends if none of its devices in `rented` remains. Devices without a
 * rental can't be returned.
 */
export function returnsOf(chosen: readonly OxygenDevice[], rented: readonly OxygenDevice[]) {
  const linked = chosen.filter(({ rental_id }) => textOf(rental_id))
  const rentals = [...new Map(linked.map(({ rental_id }) => [textOf(rental_id), rental_id ?? null])).values()]
  return {
    returns: rentals.map((rentalId) => {
      const devices = linked.filter(isOfRental(rentalId))
      const isWhole = devices.length >= rented.filter(isOfRental(rentalId)).length
      const sent: DeviceReturn = { rentalId, devices: isWhole ? 'all' : devices.map(({ num }) => num) }
      return { ...sent, of: devices }
    }),
    unlinked: chosen.filter((device) => !linked.includes(device)),
  }
}

// Replacing

export interface Swap {
  from: OxygenDevice
  to: OxygenDevice
}

/** Devices that were chosen for more than one patient. */
export const doubledDevices = (swaps: readonly Swap[]): OxygenDevice[] => [
  ...new Set(
    swaps.map(({ to }) => to).filter((to, at, all) => all.findIndex(({ num }) => num === to.num) < at),
  ),
]

/** A portable device for one at home, or the other way round. */
export const changesKind = ({ from, to }: Swap): boolean => unitKind(from) !== unitKind(to)

const SWAP_FAILED = '교체 처리 중 오류가 발생했습니다.'

/** Sends all replacements in one request; each can fail on its own. Those that a colleague has made impossible are not sent. */
export async function replaceDevices(chosen: readonly Swap[]): Promise<RunOutcome> {
  const now = await readDevices()
  const isRented = isAmong(now.filter(isOut))
  const isFree = ({ num }: OxygenDevice) => freeDevices(now).some((device) => device.num === num)
  const overtaken = chosen.flatMap(({ from, to }) => {
    if (!isRented(from)) return `${from.oxy_number || '-'}: ${NO_LONGER_RENTED}`
    return isFree(to)
      ? []
      : `${from.oxy_number || '-'}: 교체 제품 ${to.oxy_number || '-'}이(가) 이미 대여 중입니다.`
  })
  const swaps = chosen.filter(({ from, to }) => isRented(from) && isFree(to))
  if (!swaps.length) return { total: chosen.length, done: 0, notes: [], failures: overtaken }
  const replaceItems = swaps.map(({ from, to }) => ({ oxygenNum: from.num, newOxygenNum: to.num }))
  const { results } = await ask('POST /bulkReplaceOxygenItems', { replaceItems }, silent)
  const numberOf = (num: unknown) => swaps.find(({ from }) => from.num === num)?.from.oxy_number
  const failures = results.failed.map(
    ({ oldOxyNumber, oxygenNum, error }) =>
      `${oldOxyNumber || numberOf(oxygenNum) || oxygenNum}: ${error || SWAP_FAILED}`,
  )
  return {
    total: chosen.length,
    done: results.success.length,
    notes: [],
    failures: [...overtaken, ...failures],
  }
}

/** Replaces one device of an order. */
export interface Replacement {
  orderId: number | string
  rentalId: number | string
  from: HeldDevice
  to: ReplacementCandidate
  reason: string
}

/** Result for the caller. `replaced: false`: the device was collected, but the replacement failed. */
export type ReplacementNews =
  | { replaced: true; oldBarcode: string; newBarcode: string; returnedFrom: string | null }
  | { replaced: false; returnedFrom: string }

/** Rejects if the device was not replaced. */
export async function replaceDevice({ orderId, rentalId, from, to, reason }: Replacement): Promise<void> {
  const swap = {
    rental_id: rentalId,
    order_id: orderId,
    reason,
    old_product_id: from.line.item.num,
    new_product_id: to.product_id,
    old_barcode: from.number,
    new_barcode: to.oxy_number,
  }
  await ask('POST /replaceOxygenItem', swap, silent)
}

/** Collects the device from its current patient. The rental ends if it has no other device. */
export async function returnCandidate(to: ReplacementCandidate, facts: ReturnFacts): Promise<void> {
  const { order_id: orderId = null, rental_id: rentalId = null, oxy_num } = to
  const devices = isLastOfRental(to) ? 'all' : [Number(oxy_num)]
  await returnDevices({ orderId, rentalId, devices }, facts)
}

/** Enters the new device number in the claims of the order. */
export const moveClaims = ({ orderId, from, to }: Replacement) =>
  ask(
    'POST /oxygenClaimData/updateOxygenNumber',
    {
      orderId,
      oldOxyNumber: from.number,
      newOxyNumber: to.oxy_number,
      startDate: null,
      oxygenType: from.kind === '휴대용' ? 'mobile' : 'home',
    },
    silent,
  )
