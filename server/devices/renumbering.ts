/*
 * Gives a unit a new number wherever the old one is stored. Plain columns are changed first, then
 * the barcodes in order lines, and each order found is summarized again after its lines.
 */
import type { Records } from '../engine'
import { barcodesOf } from '../effects'
import { summarize } from '../orders/lines'

/** Fields that contain a unit's number. */
const fields: [table: string, name: string][] = [
  ['oxygen_devices', 'oxy_number'],
  ['oxygen_history', 'oxy_number'],
  ['oxygen_schedules', 'oxy_number'],
  ['electric_discounts', 'oxy_number'],
  ['inspection_targets', 'oxy_number'],
  ['retrieval_inspections', 'product_barcode'],
  ['care_cards', 'device_number'],
  ['stock_items', 'bcode'],
  ['oxygen_claims', 'home_oxygen_number'],
  ['oxygen_claims', 'mobile_oxygen_number'],
]

/** Changes a unit's number everywhere, so that it keeps its history, rental and documents. */
export function renumberUnit(records: Records, from: string, to: string): void {
  // Each column has its own pass, so a claim with the number in both of its columns is changed
  // twice, once for each.
  for (const [table, name] of fields) {
    for (const row of records.list(table, { [name]: from })) {
      records.change(table, row[records.key(table)], { [name]: to })
    }
  }
  // This search is only a rough selection: '123' is also contained in '1234'. The exact comparison
  // with the codes of each line decides.
  for (const { num } of records.list('orders', { bcode: { contains: from } })) {
    for (const line of records.list('order_lines', { order_id: num })) {
      const codes = barcodesOf(line)
      if (!codes.includes(from)) continue
      // Other units on the same line keep their place: renaming A1 to C3 turns A1, B2 into C3, B2.
      const bcode = codes.map((code) => (code === from ? to : code))
      records.change('order_lines', line.id, {
        bcode: line.bcode === from ? to : line.bcode,
        options: { ...line.options, bcode },
      })
    }
    summarize(records, num)
  }
}
