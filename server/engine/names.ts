import type { Row } from './store'

const snakeNames = new Map<string, string>()

/** `taxInvoiceDate` → `tax_invoice_date`; names that are already lower or all upper case stay as they are. */
export function snakeCase(name: string): string {
  let snake = snakeNames.get(name)
  if (snake === undefined) {
    snake = name.replace(/([a-z0-9])([A-Z]+)/g, (_, end, start) => `${end}_${start.toLowerCase()}`)
    // Limited, because requests can contain any name; real fields number a few hundred.
    if (snakeNames.size < 2000) snakeNames.set(name, snake)
  }
  return snake
}

/** `tax_invoice_date` → `taxInvoiceDate`. */
function camelCase(name: string): string {
  return name.replace(/_([a-z])/g, (_, letter) => letter.toUpperCase())
}

/** Renames only the outermost level. */
export function inSnakeCase(record: Row): Row {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [snakeCase(name), value]))
}

/** Renames only the outermost level. */
export function inCamelCase(record: Row): Row {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [camelCase(name), value]))
}

export function without(record: Row, ...names: string[]): Row {
  return Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name)))
}
