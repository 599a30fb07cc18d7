import type { ClaimPatient } from '@bridge/server'
import { ask } from '@/core'
import { digitsOf } from '@/core/digits'
import type { HistoryRow } from './history-row'

/** A date of birth at least. */
const isNumber = (digits: string) => digits.length >= 6
/** The insurer hides the end of a number: what it shows must be the same. */
const isSameNumber = (one: string, other: string) =>
  isNumber(one) && isNumber(other) && (one.startsWith(other) || other.startsWith(one))

/** The latest order of the patient of a row. A namesake's is never taken for it, rather none. */
export function orderOfPatient(
  patients: readonly ClaimPatient[],
  { name, number }: Pick<HistoryRow, 'name' | 'number'>,
): number | null {
  const shown = digitsOf(number)
  const isHis = (patient: ClaimPatient) =>
    patient.order_id &&
    patient.name?.trim() === name &&
    (!isNumber(shown) || isSameNumber(digitsOf(patient.number), shown))
  const his = patients.filter(isHis)
  const persons = new Set(
    his.map((patient) => digitsOf(patient.number)).filter((digits) => digits.length === 13),
  )
  return persons.size <= 1 ? (his[0]?.order_id ?? null) : null
}

/** Finds the orders of many rows with each list of patients read once, and only as far as it is needed. */
export function orderFinder(): (row: HistoryRow) => Promise<number | null> {
  const read = [
    () => ask('GET /getAllOxygenPatients', {}, { silent: true }),
    () => ask('GET /getAllDiabetesPatients', {}, { silent: true }),
    () => ask('GET /getAllAssistancePatients', {}, { silent: true }),
  ]
  const lists: Promise<{ data: readonly ClaimPatient[] }>[] = []
  return async (row) => {
    let failure: unknown
    const patients: ClaimPatient[] = []
    for (const [index, ask] of read.entries()) {
      try {
        patients.push(...(await (lists[index] ??= ask())).data)
        // A name alone names somebody only if nobody else bears it, in any list.
        const isAll = index === read.length - 1 && !failure
        const order = (isAll || isNumber(digitsOf(row.number))) && orderOfPatient(patients, row)
        if (order) return order
      } catch (error) {
        failure = error
      }
    }
    // Nobody can say that there is no order.
    if (failure) throw failure
    return null
  }
}
