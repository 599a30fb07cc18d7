import { areOnePerson, comparePeople } from '@bridge/imports/person'
import type { ClaimPatient } from '@bridge/server'
import { ask } from '@/core'
import { digitsOf } from '@/core/text/digits'
import type { HistoryRow } from './history-row'

/** A date of birth at least. */
const isNumber = (digits: string) => digits.length >= 6

/** The latest order of the patient of a row. A namesake's is never taken for it, rather none. */
export function orderOfPatient(
  patients: readonly ClaimPatient[],
  { name, number }: Pick<HistoryRow, 'name' | 'number'>,
): number | null {
  const theirs = patients.filter(
    (patient) => patient.order_id && comparePeople({ name, number }, patient) !== 'different',
  )
  return areOnePerson(theirs) ? (theirs[0]?.order_id ?? null) : null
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
