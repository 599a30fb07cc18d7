import type { PickedClient } from '../pickers/picked'
import { splitNameTag } from '../shared/name-tag'
import { textOf } from '../shared/order-record'
import type { ClientData, CustomerIdentity, PostcodeData } from './order-draft'

const plainName = (name: unknown) => splitNameTag(name)?.name ?? textOf(name)
const plainNumber = (number: unknown) => textOf(number).replace(/[\s-]/g, '').toUpperCase()

/** Namesakes have different numbers; a tag written into the name makes nobody another person. */
export const isSameCustomer = (one: CustomerIdentity, other: CustomerIdentity): boolean =>
  plainName(one.name) === plainName(other.name) && plainNumber(one.number) === plainNumber(other.number)

type ClientRecord = Partial<PickedClient> & Record<string, unknown>

/** The first of two spellings that the record has at all, be it empty. */
const either = (record: ClientRecord, ...names: string[]) =>
  textOf(names.map((name) => record[name]).find((value) => value !== undefined && value !== null))

export const addressesOf = (record: ClientRecord): PostcodeData => ({
  postcode1: either(record, 'addressnum', 'address_num'),
  address1: either(record, 'address'),
  detailAddress1: either(record, 'addressdetail', 'address_detail'),
  postcode2: either(record, 'addressnum2', 'address_num2'),
  address2: either(record, 'address2'),
  detailAddress2: either(record, 'addressdetail2', 'address_detail2'),
})

/** What belongs to one person and is in no client record. */
export const forgetPerson = (form: ClientData) =>
  Object.assign(form, { name_tag: '', email: '', regident: '' })

/** Lets a picked client into the form; a field that the record lacks stays as it is. */
export function takeClient(form: ClientData, record: ClientRecord): void {
  for (const key of Object.keys(form) as (keyof ClientData)[]) {
    if (record[key] !== undefined && record[key] !== null) form[key] = String(record[key])
  }
  form.centername = textOf(record.centername ?? record.center_name) || form.centername
}
