import type { Row } from '../engine'
import { barcodesOf } from '../effects/holdings'
import { isRentalLine, lineKinds } from '../effects/order-kind'

const isOwn = (line: Row) => Boolean(line.b_product_id)

/** The name of a line in lists. */
export const lineName = (line: Row): string =>
  String((isOwn(line) && line.name3) || line.catalogName || line.name2 || line.name3 || line.name || '')

/** The revenue of a line. Collected devices still count with their rent, returned goods don't count. */
export const lineAmount = (line: Row) =>
  isRentalLine(line)
    ? (Number(line.rentprice) || 0) * Math.abs(line.quantity)
    : (Number(line.buyprice) || 0) * Math.max(line.quantity, 0)

const distinct = (values: unknown) =>
  [...new Set([values ?? []].flat().map((value) => String(value ?? '').trim()))].filter(Boolean).join('/')

/** One entry for each line, separated by commas; "" if all are empty. */
function commaList(lines: Row[], entryOf: (line: Row) => unknown): string {
  const entries = lines.map((line) => String(entryOf(line) ?? '').replaceAll(',', ' '))
  return entries.some(Boolean) ? entries.join(',') : ''
}

/** Summary of the lines, stored in the order so that lists query one table. `writeLines` and `summarize` update it. */
export function summaryOf(lines: Row[]): Row {
  const own = (name: string) => commaList(lines, (line) => (isOwn(line) ? line[name] : ''))
  const sum = (amountOf: (line: Row) => number) => lines.reduce((total, line) => total + amountOf(line), 0)
  const held = sum((line) => Math.max(line.quantity, 0))
  const returned = sum((line) => Math.max(-line.quantity, 0))
  const targets = new Set(lines.map((line) => line.selected_target).filter(Boolean))
  const sets = new Set(lines.map((line) => line.set_name).filter(Boolean))
  return {
    line_kinds: lineKinds(lines),
    product_names: commaList(lines, lineName),
    b_name0: own('name0'),
    b_name1: own('name1'),
    b_name2: own('name2'),
    b_name3: own('name3'),
    b_name4: own('name4'),
    name2: commaList(lines, (line) => (isOwn(line) || line.isCatalogItem ? '' : line.name2)),
    hub_name1: '',
    catalog_name: commaList(lines, (line) => line.catalogName),
    catalog_source: commaList(lines, (line) => line.catalogSource),
    bcode: commaList(lines, (line) => [...new Set(barcodesOf(line))].join(' ')),
    size: commaList(lines, (line) => distinct(line.options?.size)),
    note: commaList(lines, (line) => distinct(line.options?.note)),
    item_quantities: lines.map((line) => line.quantity).join(','),
    quantity: lines[0]?.quantity ?? 0,
    // Negative once everything is collected.
    total_quantity: returned && !held ? -returned : held + returned,
    returned_quantity: held ? returned : 0,
    total_amount: sum(lineAmount),
    target: targets.size > 1 ? '구입 또는 대여' : ([...targets][0] ?? ''),
    hasSetProduct: sets.size > 0,
    set_names: [...sets].join(', '),
  }
}
