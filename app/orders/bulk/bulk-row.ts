import { $format, stableStringify, todayInKorea } from '@/core'
import type { PickedClient, PickedInstitution } from '../pickers/picked'
import { addPiece, isSameItem, type OrderLine } from '@/core/order/line'
import { isRental } from '@/core/order/line-kinds'
import { hasConcentrator } from '@/core/order/oxygen-items'
import { endsBeforeStart, missingRentalDays } from '../shared/periods'
import { newSubmission, type OrderSubmission } from '../shared/store-new-order'
import { textOf } from '@/core/order/order-record'

/** One row of the table: an order with its own customer, address, lines and periods. Days are "YYYY-MM-DD" or empty. */
export interface BulkOrderRow {
  /** Key of the row on the screen. */
  id: number
  orderdate: string
  name: string
  /** Recognition number or resident registration number. */
  number: string
  phone1: string
  addressnum: string
  address: string
  addressdetail: string
  products: OrderLine[]
  /** The client that was picked last, and the institution's name. */
  clientData: PickedRecord | null
  rental_start: string
  rental_end: string
  oxygen_start: string
  oxygen_end: string
  /** "success" is final. */
  _status: 'pending' | 'submitting' | 'success' | 'error'
  _errorMsg: string
  _selected: boolean
  _delivery: OrderSubmission
}

export type PickedRecord = Partial<PickedClient> & { centername?: string; resident?: string; email?: string }

export const createEmptyRow = (id: number): BulkOrderRow => ({
  id,
  orderdate: todayInKorea(),
  name: '',
  number: '',
  phone1: '',
  addressnum: '',
  address: '',
  addressdetail: '',
  products: [],
  clientData: null,
  rental_start: '',
  rental_end: '',
  oxygen_start: '',
  oxygen_end: '',
  _status: 'pending',
  _errorMsg: '',
  _selected: false,
  _delivery: newSubmission(),
})

export const isSent = (row: BulkOrderRow): boolean => row._status === 'success'
/** Sent or being sent, so later input would not be in the order. */
export const isLocked = (row: BulkOrderRow): boolean => isSent(row) || row._status === 'submitting'
/** Unchanged since it was added, except for its date. */
export const isUntouched = (row: BulkOrderRow): boolean => {
  const { orderdate, _delivery, _selected } = row
  return (
    stableStringify(row) === stableStringify({ ...createEmptyRow(row.id), orderdate, _delivery, _selected })
  )
}
/** Contains neither a customer nor an item. */
export const isBlank = (row: BulkOrderRow): boolean =>
  !row.products.length && ![row.name, row.number, row.phone1, row.address].some(textOf)
export const hasCustomer = (row: BulkOrderRow): boolean =>
  textOf(row.name) !== '' || textOf(row.number) !== ''

export const hasRentalProduct = (row: BulkOrderRow): boolean => row.products.some(isRental)
export const hasOxygenProduct = (row: BulkOrderRow): boolean => hasConcentrator(row.products)

const RENTAL_DAYS = { rental_start: '대여시작일', rental_end: '대여종료일' }

/** Labels of the missing fields. */
export const validateRow = (row: BulkOrderRow): string[] => [
  ...(textOf(row.name) ? [] : ['고객명']),
  ...(row.products.length ? [] : ['품목']),
  ...(hasRentalProduct(row) ? missingRentalDays(row).map((day) => RENTAL_DAYS[day]) : []),
]

/** Labels of end dates that are before their start. */
export const backwardDays = (row: BulkOrderRow): string[] => [
  ...(hasRentalProduct(row) && endsBeforeStart(row, 'rental') ? [RENTAL_DAYS.rental_end] : []),
  ...(hasOxygenProduct(row) && endsBeforeStart(row, 'oxygen') ? ['처방종료일'] : []),
]

/** The validation message, or an empty string. */
export function faultOf(row: BulkOrderRow): string {
  const [missing, backwards] = [validateRow(row), backwardDays(row)].map((items) => items.join(', '))
  return missing ? `${missing} 필수` : backwards && `${backwards}이 시작일보다 빠릅니다`
}

/** Lines and dates of the row stay. */
export function fillFromClient(row: BulkOrderRow, client: PickedClient): void {
  Object.assign(row, {
    name: client.name || '',
    number: client.number || '',
    phone1: $format.phone(client.phone1 || ''),
    addressnum: client.address_num || '',
    address: client.address || '',
    addressdetail: client.address_detail || '',
    clientData: { ...client },
  })
}

/**
 * The institution becomes the customer. The number stays, and so do postcode and detail address, unless they belong to
 * a client's address.
 */
export function fillFromInstitution(
  row: BulkOrderRow,
  { company, phone2, address2 }: PickedInstitution,
): void {
  if (row.address && row.clientData?.address === row.address) {
    Object.assign(row, { addressnum: '', addressdetail: '' })
  }
  const clientData = { ...row.clientData, centername: company }
  Object.assign(row, { name: company, phone1: $format.phone(phone2), address: address2, clientData })
}

/** Adds one piece if the product already has a line. Items of a set keep separate lines. */
export function addLine(row: BulkOrderRow, picked: OrderLine): void {
  const isSame = ({ item, trade }: OrderLine) => trade === picked.trade && isSameItem(item, picked.item)
  const known = row.products.find(isSame)
  if (known) addPiece(known)
  else row.products.push(picked)
}
