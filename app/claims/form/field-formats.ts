import { formatPhoneNumber } from '@/core'
import { digitsOf } from '@/core/text/digits'

/** Fields that accept only certain input. */
export type FieldKind = 'day' | 'amount' | 'count' | 'decimal' | 'resident' | 'phone' | 'approval' | 'code'

/** `parse` filters the input, `format` returns the text to show. */
export const FIELD_FORMATS: {
  [Kind in FieldKind]?: {
    parse: (typed: string) => string
    format?: (value: string) => string
    keyboard?: 'decimal' | 'numeric'
    /** Most characters, without hyphens. */
    max?: number
  }
} = {
  // Keeps only the first point.
  decimal: {
    parse: (typed) => typed.replace(/[^\d.]/g, '').replace(/(?<=\..*)\./g, ''),
    keyboard: 'decimal',
  },
  resident: {
    parse: digitsOf,
    format: (number) => digitsOf(number).replace(/^(\d{6})(\d+)$/, '$1-$2'),
    keyboard: 'numeric',
    max: 13,
  },
  phone: { parse: digitsOf, format: formatPhoneNumber, keyboard: 'numeric', max: 11 },
  // The approval number of a tax invoice.
  approval: { parse: (typed) => typed.replace(/[\s-]/g, ''), max: 24 },
  code: { parse: (typed) => typed.toUpperCase().replace(/[^0-9A-Z]/g, '') },
}
