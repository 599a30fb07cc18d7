import { $format } from '@/core'
import { splitNameTag } from '@/core/order/name-tag'
import { textOf } from '@/core/order/order-record'
import type { PickedClient } from '../pickers/picked'
import type { ClientData, CustomerIdentity } from './order-draft'

const nameWithoutTag = (name: unknown) => splitNameTag(name)?.name ?? textOf(name)
const plainNumber = (number: unknown) => textOf(number).replace(/[\s-]/g, '').toUpperCase()

/** Compares name and number. Ignores a name tag, as in "김하늘A". */
export const isSameCustomer = (one: CustomerIdentity, other: CustomerIdentity): boolean =>
  nameWithoutTag(one.name) === nameWithoutTag(other.name) &&
  plainNumber(one.number) === plainNumber(other.number)

type ClientRecord = Partial<PickedClient> & Record<string, unknown>

/** Client records lack these fields, so `fillFromClient` does not replace them. */
export const clearPersonalFields = (form: ClientData) =>
  Object.assign(form, { name_tag: '', email: '', regident: '', eligibility: '', delivery_request: '' })

/** Fields that the record lacks stay unchanged. */
export function fillFromClient(form: ClientData, record: ClientRecord): void {
  const { manager } = form
  for (const key of Object.keys(form) as (keyof ClientData)[]) {
    if (record[key] !== undefined && record[key] !== null) form[key] = String(record[key])
  }
  form.manager ||= manager
  form.phone1 = $format.phone(form.phone1)
  form.phone2 = $format.phone(form.phone2)
  form.centername = textOf(record.centername ?? record.center_name) || form.centername
}
