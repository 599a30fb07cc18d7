import type { Row } from './store'

const known = new Map<string, string>()

/** `taxInvoiceDate` → `tax_invoice_date`; names that are already lower or all upper case stay as they are. */
export function snakeCase(name: string): string {
  let snake = known.get(name)
  if (snake === undefined) {
    snake = name.replace(/([a-z0-9])([A-Z]+)/g, (_, end, start) => `${end}_${start.toLowerCase()}`)
    // Requests may name anything; what they really name are some hundred fields.
    if (known.size < 2000) known.set(name, snake)
  }
  return snake
}

/** `tax_invoice_date` → `taxInvoiceDate`. */
function camelCase(name: string): string {
  return name.replace(/_([a-z])/g, (_, letter) => letter.toUpperCase())
}

/** The same record with every name in snake_case; only the outermost level is renamed. */
export function inSnakeCase(record: Row): Row {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [snakeCase(name), value]))
}

/** The same record with every name in camelCase; only the outermost level is renamed. */
export function inCamelCase(record: Row): Row {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [camelCase(name), value]))
}

/** The record without the named fields. */
export function without(record: Row, ...names: string[]): Row {
  return Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name)))
}
