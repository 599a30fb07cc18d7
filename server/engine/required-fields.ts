import { refuse, type Call } from './call'
import { snakeCase } from './names'
import type { Row } from './store'

const isThere = (value: unknown) => value !== undefined && value !== null && value !== ''
const isList = (value: unknown) => Array.isArray(value) && value.every((entry) => entry !== null)

/**
 * Refuses a request that lacks what its path cannot do without, and names it: `orderId` must be there, `products[]` must be
 * a list, and `products[]?` one where it is sent at all.
 */
export function checkRequired(needs: string[], { input, sent }: Call): void {
  const fields = needs.flatMap((need) => {
    const [, name, list, optional] = /^(\w+)(\[\])?(\?)?$/.exec(need)!
    const value = sent[name] ?? input[snakeCase(name)]
    const fits = !isThere(value) ? optional : !list || isList(value)
    return fits ? [] : [name]
  })
  if (fields.length)
    refuse(400, `빠졌거나 형식이 맞지 않는 항목이 있습니다: ${fields.join(', ')}`, { fields })
}

/** Fields that hold a number, by the end of their name in snake_case. */
const NUMBERS =
  /(^|_)(num|id|page|limit|months?|year|amount|amt|price|buyprice|rentprice|quantity|count|day)$/
const isRecord = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function misplaced(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(misplaced)
  if (!isRecord(value)) return []
  return Object.entries(value).flatMap(([name, field]) =>
    isRecord(field) && NUMBERS.test(snakeCase(name)) ? [name] : misplaced(field),
  )
}

/** Refuses a record where a number belongs, on every path: a database would keep it, or find nothing and say that all is well. */
export function checkNumbers({ sent }: Call): void {
  const fields = misplaced(sent)
  if (fields.length) refuse(400, `숫자가 와야 하는 항목입니다: ${fields.join(', ')}`, { fields })
}
