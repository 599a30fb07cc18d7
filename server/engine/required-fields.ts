import { refuse, type Call } from './call'
import { snakeCase } from './names'
import type { Row } from './store'

const isPresent = (value: unknown) => value !== undefined && value !== null && value !== ''
const isList = (value: unknown) => Array.isArray(value) && value.every((entry) => entry !== null)

/**
 * Refuses a request without the fields that its route requires: `orderId` must be present, `products[]` must be a list,
 * and `products[]?` must be a list if it is present.
 */
export function checkRequired(required: string[], { input, sent }: Call): void {
  const fields = required.flatMap((field) => {
    const [, name, list, optional] = /^(\w+)(\[\])?(\?)?$/.exec(field)!
    const value = sent[name] ?? input[snakeCase(name)]
    const isValid = !isPresent(value) ? optional : !list || isList(value)
    return isValid ? [] : [name]
  })
  if (fields.length)
    refuse(400, `빠졌거나 형식이 맞지 않는 항목이 있습니다: ${fields.join(', ')}`, { fields })
}

/** Fields that hold a number, by the end of their name in snake_case. */
const NUMBERS =
  /(^|_)(num|id|page|limit|months?|year|amount|amt|price|buyprice|rentprice|quantity|count|day)$/
const isRecord = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function recordsInNumberFields(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(recordsInNumberFields)
  if (!isRecord(value)) return []
  return Object.entries(value).flatMap(([name, field]) =>
    isRecord(field) && NUMBERS.test(snakeCase(name)) ? [name] : recordsInNumberFields(field),
  )
}

/** Refuses a record in a number field, on every path. The database would store it, or find nothing without an error. */
export function checkNumbers({ sent }: Call): void {
  const fields = recordsInNumberFields(sent)
  if (fields.length) refuse(400, `숫자가 와야 하는 항목입니다: ${fields.join(', ')}`, { fields })
}
