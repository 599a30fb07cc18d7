/*
 * Works out from orders, devices and lists whether a rental request was carried out although its
 * response was lost. Changes of a rental are judged by the status of the order or by the devices
 * that are rented under it now. Added records are found by comparing them with the sent content,
 * and their numbers are returned as keys. `isWith` holds the common rule for a device being out on
 * a rental, so stopping, partial stopping and replacing agree on it.
 */
import type { OxygenDevice } from '@bridge/server'
import { sendRequest } from '../send-request'
import { matches, matchesAllFields } from './compare-records'
import type { RetryPolicies } from './retry-policy'

const silent = { silent: true }
/**
 * `/stopRental` expects this status and `/cancelStopRental/:id` expects any other, so both must
 * use the same value. The comparison is strict: the text '2' would not equal it.
 */
const STOPPED = 2
const readOrder = async (id: number | string) =>
  (await sendRequest('GET /orderDetail/:id', { id }, silent)).order
/**
 * Without `search` the field is undefined. The callers that look for a rental's devices use it
 * this way and filter the list themselves.
 */
const readDevices = async (search?: string) =>
  (await sendRequest('GET /getOxygenList', { search }, silent)).data
/**
 * Takes the rental first and the device second, so that the result fits `filter` and `some`. Both
 * sides become text, so 7 and '7' are the same rental.
 */
const isWith = (rentalId: unknown) => (device: OxygenDevice) =>
  String(device.oxy_status) === '1' && String(device.rental_id) === String(rentalId)

/** Rentals with their devices. */
export const rentalWrites = {
  'POST /getRentalList': 'read',
  /** The request contains only the number of months. A changed end date shows that it was executed. */
  'POST /extendRental': async ({ rental_id }) => [(await readOrder(rental_id)).rental_end ?? ''],
  'POST /updateRental/:orderId': {
    // `matchesAllFields` is the strict comparison: a sent field that the order does not contain
    // makes the change count as not stored.
    isApplied: async ({ orderId, ...change }) => matchesAllFields(change)(await readOrder(orderId)),
  },
  'POST /saveRentalHistory': async ({ orderId, type, memo, paymentType, paymentAmount }) => {
    const { data } = await sendRequest('GET /getRentalHistory/:orderId', { orderId }, silent)
    // Other pages complete the memo of a virtual account that was sent.
    const isCompleted = memo.startsWith('가상계좌 발송')
    const stored = data.filter(matches(isCompleted ? { type, paymentType, paymentAmount } : { type, memo }))
    return stored.map(({ num }) => num)
  },

  'POST /stopRental': {
    async isApplied({ orderId, rentalId }) {
      // The order's status decides if the order is known. Otherwise the rental counts as stopped
      // when no device is out on it any more.
      if (orderId) return (await readOrder(orderId)).rental_status === STOPPED
      return !(await readDevices()).some(isWith(rentalId))
    },
  },
  'POST /cancelStopRental/:id': {
    isApplied: async ({ orderId }) => (await readOrder(orderId)).rental_status !== STOPPED,
  },
  'POST /partialStopRental': {
    async isApplied({ rentalId, oxygenNums }) {
      // Devices of the rental that were not named may stay out. The stop is stored once none of
      // the named ones is among them.
      const rented = (await readDevices()).filter(isWith(rentalId))
      return !rented.some(({ num }) => oxygenNums.includes(num))
    },
  },
  'POST /replaceOxygenItem': {
    async isApplied({ rental_id, new_barcode }) {
      // The search only narrows the list. The new device must have exactly this barcode and be out
      // on this rental.
      const devices = await readDevices(new_barcode)
      return devices.filter(isWith(rental_id)).some(({ oxy_number }) => oxy_number === new_barcode)
    },
  },
  /** Pairs are processed independently. The lost response is rebuilt from the devices that are rented now. */
  'POST /bulkReplaceOxygenItems': async ({ replaceItems }) => {
    const rented = (await readDevices()).filter(({ oxy_status }) => String(oxy_status) === '1')
    // For the pairs 5 to 8 and 6 to 9 with devices 8 and 6 out now, the first pair is made and the
    // second failed. A pair needs both signs, the new device out and the old one back.
    const isOut = (num: number) => rented.some((device) => device.num === num)
    const isMade = ({ oxygenNum, newOxygenNum }: (typeof replaceItems)[number]) =>
      isOut(newOxygenNum) && !isOut(oxygenNum)
    const success = replaceItems.filter(isMade)
    const failed = replaceItems.filter((item) => !isMade(item)).map(({ oxygenNum }) => ({ oxygenNum }))
    // The key joins the old numbers of the pairs made, '5' in that example, so it changes when
    // more pairs succeed. Without a made pair there is no result, as nothing shows that the
    // request was carried out.
    return success.length
      ? [{ key: success.map(({ oxygenNum }) => oxygenNum).join(), reply: { results: { success, failed } } }]
      : []
  },

  'POST /updateOxygen': 'idempotent',
  'POST /updateOxygenMemo': 'idempotent',
  'POST /registerOxygen': async ({ oxy_number }) => {
    // The search may return more than this device, so the number is compared exactly.
    const devices = await readDevices(oxy_number)
    return devices.filter((device) => device.oxy_number === oxy_number).map(({ num }) => num)
  },
  'POST /oxygenClaimData/updateOxygenNumber': 'idempotent',
  'POST /createOxygenHistory': async (entry) => {
    const { oxy_number, rental_id } = entry
    // The rental selects the history if there is one, otherwise the device number does. The whole
    // entry is compared afterwards.
    const subject = rental_id ? { rental_id } : { oxy_number: oxy_number ?? '' }
    const { data } = await sendRequest('GET /getOxygenHistory', subject, silent)
    return data.filter(matches(entry)).map(({ num }) => num)
  },
  'POST /updateOxygenHistory': 'idempotent',
  'POST /createOxygenSchedule': async (schedule) => {
    const { oxy_number } = schedule
    const { data } = await sendRequest('GET /getOxygenSchedules', { oxy_number }, silent)
    return data.filter(matches(schedule)).map(({ num }) => num)
  },
  'POST /updateOxygenSchedule': 'idempotent',

  'POST /addElectricDiscounts': async ({ targets }) => {
    // One request adds many targets, so a listed row counts if it equals any of them. It gives its
    // number once, even if several targets fit.
    const { data } = await sendRequest('GET /getElectricDiscounts', { search: '' }, silent)
    return data.filter((known) => targets.some((target) => matches(target)(known))).map(({ num }) => num)
  },
  'POST /addInspectionTargets': async ({ targets }) => {
    const { data } = await sendRequest('GET /getInspectionList', {}, silent)
    return data.filter((known) => targets.some((target) => matches(target)(known))).map(({ num }) => num)
  },
  'POST /createRetrievalInspection': async (inspection) => {
    const { product_barcode } = inspection
    const { data } = await sendRequest('GET /getRetrievalInspections', { product_barcode }, silent)
    // The sender expects the number of the new record as `insertId`, so the reply is rebuilt from
    // the stored one.
    return data.filter(matches(inspection)).map(({ num }) => ({ key: num, reply: { insertId: num } }))
  },

  'POST /getOxygenCareByDevices': 'read',
  /** Colleagues enter visits, too, so callers read and compare before each try. */
  'POST /saveOxygenCareList': 'manual',
  'PUT /updateInspectionSheet': 'manual',
  /** A completed inspection gets its next date, and a retry would skip it. Callers compare the date before each try. */
  'PUT /updateInspectionStatus': 'manual',
} satisfies RetryPolicies
