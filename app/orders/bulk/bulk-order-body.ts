import { comparePeople } from '@bridge/imports/person'
import type { OrderLine } from '@/core/order/line'
import { plainPhone, type RentalType } from '@/core/order/order-record'
import type { ClientOfOrder } from '@bridge/server'
import { $globalState, companyKey } from '@/core'
import { kindOfLines } from '@/core/order/line-kinds'
import { CUSTOMER_TYPES } from '../shared/register-clients'
import { toSentLines } from '../shared/sent-lines'
import { hasOxygenProduct, hasRentalProduct, type BulkOrderRow, type PickedRecord } from './bulk-row'

/** The picked client. Empty if the row now names another person, who must not get the client's guardian or phone. */
function pickedRecordOf({ clientData: picked, name, number }: BulkOrderRow): PickedRecord {
  if (!picked) return {}
  const isOther = picked.name && comparePeople({ name, number }, picked) === 'different'
  return isOther ? {} : picked
}

/** The row's customer, to register as a new client. */
function toNewClient(row: BulkOrderRow): ClientOfOrder {
  const picked = pickedRecordOf(row)
  return {
    name: row.name,
    number: row.number,
    address: row.address,
    address_detail: row.addressdetail,
    address_num: row.addressnum,
    address2: '',
    address_detail2: '',
    guard_name: picked.guardname ?? '',
    guard_target: picked.guardtarget ?? '',
    manager: picked.manager ?? '',
    phone1: plainPhone(row.phone1),
    phone2: plainPhone(picked.phone2),
    customer_type: CUSTOMER_TYPES[kindOfLines(row.products)],
  }
}

/** The customers with a name and number, each once. */
export function newClientsOf(rows: BulkOrderRow[]): ClientOfOrder[] {
  const clients = new Map<string, ClientOfOrder>()
  for (const row of rows) {
    const key = JSON.stringify([row.name, row.number])
    if (row.name && row.number && !clients.has(key)) clients.set(key, toNewClient(row))
  }
  return [...clients.values()]
}

/** Goods of 보조기기 that are sold to a client of 보장구 are claimed, whatever their second category. */
function kindOf(row: BulkOrderRow): RentalType {
  const isAid = ({ item, trade }: OrderLine) => trade === '구입' && item.category === '보조기기'
  const isClaimed = pickedRecordOf(row).customer_type === '보장구' && row.products.some(isAid)
  return kindOfLines(row.products) || (isClaimed ? 'a' : '')
}

/** The order as sent to the server. Fields without a column get fixed values. */
export function buildOrderData(row: BulkOrderRow) {
  const picked = pickedRecordOf(row)
  const home = !row.address || row.address === picked.address ? picked : {}
  // The row keeps the dates of removed lines, but they are not sent.
  const rents = hasRentalProduct(row)
  const rentalDay = (day: string) => (rents && day) || null
  const oxygenDay = (day: string) => (hasOxygenProduct(row) && rentalDay(day)) || null
  return {
    orderdate: row.orderdate,
    name: row.name,
    number: row.number,
    resident: picked.resident ?? '',
    addressnum: row.addressnum || home.address_num || '',
    address: row.address || home.address || '',
    addressdetail: row.addressdetail || home.address_detail || '',
    addressnum2: '',
    address2: '',
    address2detail: '',
    email: picked.email ?? '',
    guardname: picked.guardname ?? '',
    guardtarget: picked.guardtarget ?? '',
    phone1: plainPhone(row.phone1 || picked.phone1),
    phone2: plainPhone(picked.phone2),
    centername: row.clientData?.centername ?? '',
    manager: picked.manager ?? '',
    rental_start: rentalDay(row.rental_start),
    rental_end: rentalDay(row.rental_end),
    oxygen_start: oxygenDay(row.oxygen_start),
    oxygen_end: oxygenDay(row.oxygen_end),
    oxygen_first_start: oxygenDay(row.oxygen_start),
    diabetes_start: rentalDay(row.rental_start),
    diabetes_end: rentalDay(row.rental_end),
    rental_type: kindOf(row),
    business: '',
    delivery_method: 0,
    delivery_status: 2,
    delivery_date: null,
    delivery_time: 0,
    comment: '',
    payment: '현금',
    products: toSentLines(row.products),
    member_id: $globalState.id,
    companykey: companyKey(),
  }
}
