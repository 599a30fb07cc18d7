/*
 * Selects the rented units from a list of devices and turns a unit into a new entry for the
 * inspections or the discounts. Both entries are built from the same intermediate form, in which
 * missing values are "", and turn "" into null for the fields that need it.
 */
import type { NewDiscountTarget, NewInspectionTarget, OxygenDevice } from '@bridge/server'
import { companyKey, isRentedOut, joinAddress, renterOf, unitKind } from '@/core'
import { dayOf } from '@/core/text/days'
import { partsOf } from '../texts'
import { nextVisit } from '../visit-cycles'
import type { PickedRow } from '../picked-row'

/** Dates are "YYYY-MM-DD", unknown values "". */
interface RentedUnit extends PickedRow {
  /**
   * The device's `num`. It tells duplicates apart and becomes the `oxygen_id` of an inspection.
   */
  id: number
  orderId: number | null
  residentNumber: string
  address: string
  rentalStart: string
  rentalEnd: string
}

/** Rented units without duplicates, except those whose numbers are all in `listed`. */
export function rentedUnits(devices: readonly OxygenDevice[], listed: readonly string[] = []): RentedUnit[] {
  // An entry may hold several numbers: "A2,A1" adds both.
  const known = new Set(listed.flatMap(partsOf))
  // `every` is true for an empty list, so without the check of the length a unit without a number
  // would count as listed and disappear.
  const isListed = ({ oxyNumber }: RentedUnit) => {
    const numbers = partsOf(oxyNumber)
    return numbers.length > 0 && numbers.every((number) => known.has(number))
  }
  // Keeps the order of the devices. Of several with the same `num`, the first one wins.
  const units = new Map<number, RentedUnit>()
  for (const device of devices.filter(isRentedOut)) {
    if (units.has(device.num)) continue
    // `Number(...) || null` turns an order id that is missing, 0 or not a number into null.
    units.set(device.num, {
      id: device.num,
      orderId: Number(device.order_id) || null,
      name: renterOf(device),
      oxyNumber: device.oxy_number ?? '',
      productName: device.oxy_name ?? '',
      rentalType: unitKind(device),
      residentNumber: device.ot_number ?? '',
      address: joinAddress(device.ot_address, device.ot_addressdetail),
      rentalStart: dayOf(device.oxy_rental_start),
      rentalEnd: dayOf(device.oxy_rental_end),
    })
  }
  return [...units.values()].filter((unit) => !isListed(unit))
}

/** The first visit is due one cycle after the start of the rental. */
export const inspectionTarget = (unit: RentedUnit, type: string, cycle: string): NewInspectionTarget => ({
  companykey: companyKey(),
  inspection_type: type,
  oxy_number: unit.oxyNumber,
  oxy_name: unit.productName,
  patient_ssn: unit.residentNumber,
  patient_name: unit.name,
  replace_date: nextVisit(unit.rentalStart, cycle) || null,
  visit_cycle: cycle,
  address: unit.address,
  oxygen_id: unit.id,
  order_id: unit.orderId,
})

/**
 * Carries no unit id, unlike an inspection. An unknown resident number, date or address is sent as
 * null.
 */
export const discountTarget = (unit: RentedUnit): NewDiscountTarget => ({
  companykey: companyKey(),
  product_name: unit.productName,
  oxy_number: unit.oxyNumber,
  rental_type: unit.rentalType,
  patient_name: unit.name,
  patient_ssn: unit.residentNumber || null,
  rental_start: unit.rentalStart || null,
  rental_end: unit.rentalEnd || null,
  address: unit.address || null,
  order_id: unit.orderId,
})
