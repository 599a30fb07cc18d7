import { formatPhoneNumber } from '@/core'
import { digitsOf } from '@/core/text/digits'

/** Fields that accept only certain input. */
export type FieldKind = 'day' | 'amount' | 'count' | 'decimal' | 'resident' | 'phone' | 'code'

/** `parse` filters the input, `format` returns the text to show. */
export const FIELD_FORMATS: {
  [Kind in FieldKind]?: {
    parse: (typed: string) => string
    format?: (value: string) => string
    maxLength?: number
  }
} = {
  // Keeps only the first point.
  decimal: { parse: (typed) => typed.replace(/[^\d.]/g, '').replace(/(?<=\..*)\./g, '') },
  resident: {
    parse: (typed) => digitsOf(typed).slice(0, 13),
    format: (number) => digitsOf(number).replace(/^(\d{6})(\d+)$/, '$1-$2'),
    maxLength: 14,
  },
  phone: { parse: digitsOf, format: formatPhoneNumber, maxLength: 13 },
  code: { parse: (typed) => typed.toUpperCase().replace(/[^0-9A-Z]/g, '') },
}
