/*
 * Sends one request per order and at most one more for the given units, all at once, and joins the
 * answers into one list. If one request rejects, so does the whole read, and the caller gets no
 * partial list.
 */
import type { StoredCareCard } from '@bridge/server'
import { ask } from '@/core'
import { dayOf } from '@/core/text/days'
import { distinct } from '../texts'
import type { CarePatient, CareUnit } from '../screens'

/**
 * All cards of the patient's orders, including those of swapped units. Cards without an order are found by unit and patient.
 */
export async function readCards(
  { patientName, birthDate }: CarePatient,
  orderIds: readonly number[],
  units: readonly CareUnit[],
  request: { signal?: AbortSignal; silent: true },
): Promise<StoredCareCard[]> {
  const read = async (input: { patientId: number | null; deviceNumbers?: string; patientName?: string }) =>
    (await ask('POST /getOxygenCareByDevices', input, request)).data
  const deviceNumbers = distinct(units.map(({ number }) => number)).join(',')
  const [withoutOrder, ...ofOrders] = await Promise.all([
    deviceNumbers ? read({ patientId: null, deviceNumbers, patientName }) : [],
    ...orderIds.map((patientId) => read({ patientId })),
  ])
  const isOfPatient = ({ patient_id, patient_name, birth_date }: StoredCareCard) => {
    const born = dayOf(birth_date)
    // A birth date missing on either side doesn't exclude a card; two known, different dates do. A
    // card with an order number is dropped here.
    return !Number(patient_id) && patient_name === patientName && (!born || !birthDate || born === birthDate)
  }
  return [...ofOrders.flat(), ...withoutOrder.filter(isOfPatient)]
}
