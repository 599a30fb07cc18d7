import { areOnePerson, comparePeople } from '@bridge/imports/person'
import type { ClaimPatient } from '@bridge/server'
import { ask } from '@/core'
import { digitsOf } from '@/core/text/digits'
import type { HistoryRow } from './history-row'

const hasBirthDate = (digits: string) => digits.length >= 6

/** The latest order of a row's patient; null if no patient matches, or several people do. */
export function orderOfPatient(
  patients: readonly ClaimPatient[],
  { name, number }: Pick<HistoryRow, 'name' | 'number'>,
): number | null {
  const theirs = patients.filter(
    (patient) => patient.order_id && comparePeople({ name, number }, patient) !== 'different',
  )
  return areOnePerson(theirs) ? (theirs[0]?.order_id ?? null) : null
}

/** Finds the orders of many rows. Each list of patients is read once, and only when needed. */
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
        // A name alone identifies a patient only if it is unique in all lists.
        const isAll = index === read.length - 1 && !failure
        const order = (isAll || hasBirthDate(digitsOf(row.number))) && orderOfPatient(patients, row)
        if (order) return order
      } catch (error) {
        failure = error
      }
    }
    // The order may be in the list that could not be read.
    if (failure) throw failure
    return null
  }
}
