import { addDays } from '@/core/text/days'

/** Shared by the boards of diabetes and assistive claims. */

/** An order on its board. */
export interface BoardRow {
  /** The order's number. */
  id: number
  name: string
  residentNumber: string
  /** Separated by commas. */
  products: string
  /** Stage of the claim to work on; "" until it is known. */
  stage: string
  patientType: string
}

export const NOT_ENTERED = '미입력'
export const DONE = '청구완료'

export function searchRows<Row extends BoardRow>(rows: readonly Row[], search: string): readonly Row[] {
  const words = search.trim().toLowerCase()
  if (!words) return rows
  return rows.filter(({ name, products }) =>
    [name, products].some((text) => text.toLowerCase().includes(words)),
  )
}

/** Whether a month's calendar can show a day. Its weeks can include days of the adjacent months. */
export function daysAround(month: string): (day: string) => boolean {
  const [first, last] = [addDays(`${month}-01`, -6), addDays(`${month}-01`, 41)]
  return (day) => day >= first && day <= last
}

/** Orders of unknown stage are not counted. */
export function progressOf(rows: readonly BoardRow[]) {
  const known = rows.filter(({ stage }) => stage)
  const done = known.filter(({ stage }) => stage === DONE).length
  const total = known.length
  return { total, done, pending: total - done, rate: total ? Math.round((done / total) * 100) : 0 }
}
