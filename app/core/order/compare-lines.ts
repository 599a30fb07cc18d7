import type { StoredLine } from '@bridge/server'
import { numberOf } from './order-record'

/** A line as it is sent or as it is stored. */
export type AnyLine = Pick<StoredLine, 'quantity'> & Partial<Omit<StoredLine, 'id'>> & { id?: unknown }

/** A sent line has its item number in `id`, a stored line in other fields. */
export const itemNumberOf = (line: AnyLine) =>
  line.product_set_id || line.catalogNum || line.b_product_id || line.product_id || line.id

export const UNIT_FACTS = ['bcode', 'size', 'color', 'note'] as const
type UnitFacts = readonly (typeof UNIT_FACTS)[number][]

/** Quantity and prices, then these facts of its units. */
export const lineFacts = (line: AnyLine, names: UnitFacts) => [
  ...[line.quantity, line.buyprice, line.rentprice].map(numberOf),
  ...names.map((name) => [line.options?.[name] ?? []].flat().filter(Boolean).join()),
]

/** Equal for the same order lines in any order, sent or stored. */
export const linesText = (lines: readonly AnyLine[], names: UnitFacts = ['bcode']): string =>
  lines
    .map((line) => [itemNumberOf(line), ...lineFacts(line, names)].join())
    .sort()
    .join(' ')
