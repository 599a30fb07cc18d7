import { formatPhoneNumber } from '@/core'
import { digitsOf } from '@/core/text/digits'

/** What a field of a claim holds, where it is not any text. */
export type FieldKind = 'day' | 'amount' | 'count' | 'decimal' | 'resident' | 'phone' | 'code'

/** What is taken of the typing, and how it is shown. */
export const FIELD_FORMATS: {
  [Kind in FieldKind]?: { read: (typed: string) => string; write?: (text: string) => string; most?: number }
} = {
  count: { read: digitsOf },
  // One point is enough.
  decimal: { read: (typed) => typed.replace(/[^\d.]/g, '').replace(/(?<=\..*)\./g, '') },
  resident: {
    read: (typed) => digitsOf(typed).slice(0, 13),
    write: (number) => digitsOf(number).replace(/^(\d{6})(\d+)$/, '$1-$2'),
    most: 14,
  },
  phone: { read: digitsOf, write: formatPhoneNumber, most: 13 },
  code: { read: (typed) => typed.toUpperCase().replace(/[^0-9A-Z]/g, '') },
}
