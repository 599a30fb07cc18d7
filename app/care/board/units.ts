/*
 * Turns the device records from the server into rows for the cards. `customersOf` keeps the
 * records that are out and groups them by person, while `rentedUnits` and `stockUnits` divide the
 * same records by whether they have a renter. The latter two share `unitOf`, and a row keeps its
 * source record in `device` for the actions that need it.
 */
import type { OxygenDevice } from '@bridge/server'
import { isOut, renterOf, unitKind } from '@/core'
import { dayOf } from '@/core/text/days'
import { groupBy } from '@/core/group-by'
import { memoize } from '@/core/memoize'
import type { CareUnit } from '../screens'
import { distinct, personKey, textOf } from '../texts'

/** The company's concentrators. Dates are "YYYY-MM-DD", unknown values "". */

/** A patient with all units rented at present. */
export interface Customer {
  key: string
  name: string
  /** Without duplicates. */
  units: CareUnit[]
  oxyNumber: string
  oxyName: string
  /** "가정용", "휴대용", or "동시접수" for several units. */
  rentalType: string
  startDate: string
  endDate: string
  residentNumber: string
  phone: string
}

/**
 * Used for the grouping key as well as for the number shown, so a person is found under the same
 * number that the card displays.
 */
const numberOf = ({ ot_number, ot_resident }: OxygenDevice) => textOf(ot_number) || textOf(ot_resident)

/** As which kind of device the patient's claim names the unit; else the unit's own kind. */
function deviceType(unit: OxygenDevice): 'home' | 'portable' {
  // A unit without a number skips both comparisons. Otherwise its empty text could equal an empty
  // claim number and make it "home" whatever its own kind is.
  const number = textOf(unit.oxy_number)
  if (number && number === textOf(unit.home_oxygen_number)) return 'home'
  if (number && number === textOf(unit.mobile_oxygen_number)) return 'portable'
  return unitKind(unit) === '휴대용' ? 'portable' : 'home'
}

/**
 * A missing, zero or non-numeric order id becomes null, because `Number` then gives 0 or NaN.
 */
const careUnitOf = (unit: OxygenDevice): CareUnit => ({
  orderId: Number(unit.order_id) || null,
  number: textOf(unit.oxy_number),
  productName: textOf(unit.oxy_name),
  type: deviceType(unit),
  startDate: dayOf(unit.oxy_rental_start),
  endDate: dayOf(unit.oxy_rental_end),
})

function customerOf(key: string, units: readonly OxygenDevice[]): Customer {
  const [first] = units
  // The resident number and phone come from the first record with an order, if there is one; the
  // name and the dates come from the first record of the group.
  const ordered = units.find(({ order_id }) => order_id) ?? first
  const byNumber = [...groupBy(units, ({ oxy_number }) => textOf(oxy_number)).values()]
  return {
    key,
    name: textOf(first.oxy_rental_name),
    units: byNumber.map((same) => careUnitOf(same.find(({ order_id }) => order_id) ?? same[0])),
    oxyNumber: distinct(units.map(({ oxy_number }) => textOf(oxy_number))).join(', '),
    oxyName: distinct(units.map(({ oxy_name }) => textOf(oxy_name))).join(', '),
    rentalType: units.length > 1 ? '동시접수' : unitKind(first),
    startDate: dayOf(first.oxy_rental_start),
    endDate: dayOf(first.oxy_rental_end),
    residentNumber: numberOf(ordered),
    phone: textOf(ordered.ot_phone1) || textOf(ordered.ot_phone2),
  }
}

/** Namesakes with different resident numbers are two people. */
export function customersOf(devices: readonly OxygenDevice[]): Customer[] {
  const people = groupBy(devices.filter(isOut), (device) =>
    personKey(textOf(device.oxy_rental_name), numberOf(device)),
  )
  return [...people].map(([key, units]) => customerOf(key, units))
}

export interface Unit {
  num: number
  productName: string
  barcode: string
  rentalType: string
  regDate: string
  /** "" if the unit is in the shop. */
  renter: string
  memo: string
  device: OxygenDevice
}

/**
 * Both unit lists map all devices, so the row of a device is memoized instead of being built for
 * each list. Treat the rows as read-only, since the lists can share them.
 */
const unitOf = memoize((device: OxygenDevice): Unit => ({
  num: device.num,
  productName: textOf(device.oxy_name),
  barcode: textOf(device.oxy_number),
  rentalType: unitKind(device),
  regDate: dayOf(device.oxy_valid_start_date),
  renter: renterOf(device),
  memo: device.oxy_memo ?? '',
  device,
}))

/** Rented units without duplicates. All units without a number are kept. */
export function rentedUnits(devices: readonly OxygenDevice[]): Unit[] {
  const seen = new Set<string>()
  return devices.map(unitOf).filter(({ renter, productName, barcode }) => {
    // Product name and barcode together identify a duplicate: a second "A_1" is dropped, but "B_1"
    // stays. The first record wins.
    const name = `${productName}_${barcode}`
    // The renter is checked before the name is remembered, so a record in stock can't hide a
    // rented one with the same name.
    if (!renter || (barcode && seen.has(name))) return false
    seen.add(name)
    return true
  })
}

export const stockUnits = (devices: readonly OxygenDevice[]): Unit[] =>
  devices.map(unitOf).filter(({ renter }) => !renter)
