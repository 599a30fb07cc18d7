/*
 * Copies a picked client or institution into the fields of the order form, changing the passed
 * object in place. For a client, the order of steps matters: the comparison with the last customer
 * comes first, then the general copy, then the corrections for addresses, manager, name tag and
 * centre name. An institution touches just five fields.
 */
import { addressesOf } from '../../shared/addresses'
import { normalizeNameTag } from '@/core/order/name-tag'
import { textOf } from '@/core/order/order-record'
import { isSameCustomer } from '../../entry/customer'
import type { PickedClient, PickedInstitution } from '../../pickers/picked'
import type { OrderFields } from '../../shared/order-fields'

const addressFields = (record: object): Partial<OrderFields> => {
  const { postcode1, address1, detailAddress1, postcode2, address2, detailAddress2 } = addressesOf({
    ...record,
  })
  return {
    addressnum: postcode1,
    address: address1,
    addressdetail: detailAddress1,
    addressnum2: postcode2,
    address2,
    address2detail: detailAddress2,
  }
}

/** Fills in a client. No data of another customer stays. */
export function fillFromClient(fields: OrderFields, picked: PickedClient): void {
  const record = picked as unknown as Record<string, unknown>
  // Read before the copy below, which may overwrite it with an empty text.
  const { manager } = fields
  // Has to run while the fields still hold the last customer. After the copy both sides would look
  // alike and these values would stay.
  if (!isSameCustomer(fields, picked)) {
    Object.assign(fields, {
      name_tag: '',
      resident: '',
      email: '',
      guardname: '',
      guardtarget: '',
      phone1: '',
      phone2: '',
    })
  }
  // Goes through the form's own keys, so other properties of the record don't get in. Null and
  // undefined leave a field as it is, while an empty text clears it.
  for (const name of Object.keys(fields) as (keyof OrderFields)[]) {
    const value = record[name]
    if (value !== undefined && value !== null) fields[name] = textOf(value)
  }
  // Comes after the loop, so that the addresses worked out by addressesOf win over values copied
  // under the same names.
  Object.assign(fields, addressFields(record))
  // If the client has no manager, the order keeps its own.
  fields.manager ||= manager
  fields.name_tag = normalizeNameTag(fields.name_tag)
  // The record may carry the name under either key. If both are empty, the form keeps what it has.
  fields.centername = textOf(record.centername ?? record.center_name) || fields.centername
}

/** Sets the institution's name, second phone number and second address. The customer stays. */
export function fillFromInstitution(fields: OrderFields, picked: PickedInstitution): void {
  const record = picked as PickedInstitution & Record<string, unknown>
  Object.assign(fields, {
    centername: picked.company,
    phone2: picked.phone2,
    addressnum2: textOf(record.addressnum2),
    address2: picked.address2,
    address2detail: textOf(record.address2detail),
  })
}
