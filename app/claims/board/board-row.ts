import { addDays } from '@/core/text/days'

/** What the claim boards of diabetes consumables and of assistive devices have alike. */

/** An order on its board. */
export interface BoardRow {
  /** The order's number. */
  id: number
  name: string
  residentNumber: string
  /** With commas between them. */
  products: string
  /** Of the claim that is to be done; "" while nobody knows it. */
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

/** Which days a calendar can show: the weeks of a month reach into those beside it. */
export function daysAround(month: string): (day: string) => boolean {
  const [first, last] = [addDays(`${month}-01`, -6), addDays(`${month}-01`, 41)]
  return (day) => day >= first && day <= last
}

/** How far all claims are. Orders whose claims nobody knows count on neither side. */
export function progressOf(rows: readonly BoardRow[]) {
  const known = rows.filter(({ stage }) => stage)
  const done = known.filter(({ stage }) => stage === DONE).length
  const total = known.length
  return { total, done, pending: total - done, rate: total ? Math.round((done / total) * 100) : 0 }
}
