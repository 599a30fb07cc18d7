import type { OrderChange, StoredOrder } from '@bridge/server'
import { $format } from '@/core'
import { normalizeNameTag } from '@/core/order/name-tag'
import { numberOf, plainPhone, textOf } from '@/core/order/order-record'
import { backwardsText, dayOf, endsBeforeStart, PERIODS, type Period } from './periods'

const TEXTS = [
  ...(['name', 'name_tag', 'number', 'resident', 'email', 'guardname', 'guardtarget'] as const),
  ...(['phone1', 'phone2', 'centername', 'manager', 'oxygen_type', 'install_confirm_time'] as const),
  ...(['addressnum', 'address', 'addressdetail', 'addressnum2', 'address2', 'address2detail'] as const),
] as const
const PHONES = ['phone1', 'phone2'] as const
const DAYS = [
  ...(['orderdate', 'rental_start', 'rental_end', 'oxygen_first_start', 'oxygen_start'] as const),
  ...(['oxygen_end', 'diabetes_start', 'diabetes_end', 'delivery_date'] as const),
] as const
/** Codes with their defaults, as texts for select fields. */
const CODES = { delivery_method: '1', delivery_status: '0', delivery_time: '0' }

/** Editable fields of a stored order, except lines, with the server's names. Dates are "YYYY-MM-DD" or "". */
export type OrderFields = Record<(typeof TEXTS)[number] | (typeof DAYS)[number] | keyof typeof CODES, string>

export const fieldsOf = (order: Partial<StoredOrder>): OrderFields => {
  const fields = {} as OrderFields
  for (const name of TEXTS) fields[name] = textOf(order[name])
  for (const name of PHONES) fields[name] = $format.phone(fields[name])
  for (const name of DAYS) fields[name] = dayOf(order[name])
  for (const [name, none] of Object.entries(CODES)) {
    fields[name as keyof typeof CODES] = textOf(order[name as keyof typeof CODES]) || none
  }
  return fields
}

/** The error if an edited period ends before it starts, otherwise "". Unchanged periods aren't checked. */
export function periodFault(fields: OrderFields, stored: OrderFields): string {
  const isEdited = (period: Period) =>
    ([`${period}_start`, `${period}_end`] as const).some((day) => fields[day] !== stored[day])
  const backwards = PERIODS.find((period) => isEdited(period) && endsBeforeStart(fields, period))
  return backwards ? backwardsText(backwards) : ''
}

/** The fields in the server's format. The order date is sent only if it was changed. */
export function sentFields(fields: OrderFields, stored: OrderFields): OrderChange {
  const days = Object.fromEntries(DAYS.map((name) => [name, fields[name] || null]))
  return {
    ...fields,
    ...days,
    orderdate: fields.orderdate === stored.orderdate ? null : fields.orderdate || null,
    name_tag: normalizeNameTag(fields.name_tag),
    phone1: plainPhone(fields.phone1),
    phone2: plainPhone(fields.phone2),
    business: '',
    delivery_method: numberOf(fields.delivery_method),
    delivery_status: numberOf(fields.delivery_status),
    delivery_time: numberOf(fields.delivery_time),
    install_confirm_time: fields.install_confirm_time || null,
  }
}
