import type { InspectionTarget, RetrievalInspection } from '@bridge/server'
import { todayInKorea } from '@/core'
import { dayOf } from '@/core/text/days'
import { groupBy } from '@/core/group-by'
import { addMonths } from '../visit-cycles'
import { CHECK_NAMES } from '../returned/retrieval-record'
import { distinctParts, textOf } from '../texts'

/** Inspections at patients' homes and of returned units. Dates are "YYYY-MM-DD", unknown values "". */

export const INSPECTION_STATUSES = ['대기', '진행중', '완료']
export const RETRIEVAL_STATUSES = ['미점검', '점검완료']

export interface Target {
  num: number
  inspectionType: string
  name: string
  visitCycle: string
  replaceDate: string
  /** One per unit. */
  productNames: string[]
  barcodes: string[]
  ssn: string
  address: string
  status: string
  isUrgent: boolean
}

/** Due within a month, or overdue. */
export const isUrgent = (day: string, today = todayInKorea()): boolean =>
  day !== '' && day <= addMonths(today, 1)

const targetOf = (today: string) => (target: InspectionTarget) => {
  const replaceDate = dayOf(target.replace_date)
  return {
    num: target.num,
    inspectionType: textOf(target.inspection_type),
    name: textOf(target.patient_name),
    visitCycle: textOf(target.visit_cycle),
    replaceDate,
    productNames: distinctParts(target.oxy_name),
    barcodes: distinctParts(target.oxy_number),
    ssn: textOf(target.patient_ssn),
    address: textOf(target.address),
    status: textOf(target.status),
    isUrgent: isUrgent(replaceDate, today),
  }
}

/** Urgent targets come first, sorted by date. */
export function targetsOf(records: readonly InspectionTarget[], today = todayInKorea()): Target[] {
  const targets = records.map(targetOf(today))
  const urgent = targets.filter((target) => target.isUrgent)
  return [
    ...urgent.sort((a, b) => a.replaceDate.localeCompare(b.replaceDate)),
    ...targets.filter((target) => !target.isUrgent),
  ]
}

/** Rows without a date come last. Rows with the same date keep their order. */
export const latestFirst = <Row>(rows: readonly Row[], dayOfRow: (row: Row) => string): Row[] =>
  [...rows].sort((a, b) => dayOfRow(b).localeCompare(dayOfRow(a)))

const isFilled = (value: unknown) => !['', '-'].includes(textOf(value))

/** The newest inspection of a returned unit. */
export interface Retrieval {
  num: number
  inspectionDate: string
  returnDate: string
  inspector: string
  productName: string
  productBarcode: string
  status: string
  record: RetrievalInspection
}

const retrievalOf = (record: RetrievalInspection): Retrieval => ({
  num: record.num,
  inspectionDate: dayOf(record.inspection_date),
  returnDate: dayOf(record.return_date),
  inspector: textOf(record.inspector),
  productName: textOf(record.product_name),
  productBarcode: textOf(record.product_barcode),
  status:
    CHECK_NAMES.some((name) => isFilled(record[name])) && isFilled(record.judgment)
      ? RETRIEVAL_STATUSES[1]
      : RETRIEVAL_STATUSES[0],
  record,
})

/** The server lists a unit's newest inspection last. Records without a barcode are not grouped. */
export const retrievalsOf = (records: readonly RetrievalInspection[]): Retrieval[] =>
  [...groupBy(records, ({ num, product_barcode }) => textOf(product_barcode) || num).values()].map((own) =>
    retrievalOf(own.at(-1)!),
  )
