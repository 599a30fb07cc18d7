import type { Row } from '../engine'

/** What an order holds, told from its lines; `rental_type` speaks for orders whose lines do not say it. */
export interface OrderFlags {
  hasOxygenGenerator: boolean
  hasDiabetesProduct: boolean
  hasAssistanceProduct: boolean
  hasRentalProduct: boolean
}

export type OrderKind = 'oxygen' | 'diabetes' | 'assistance' | 'rental' | 'normal'

const has = (line: Row, names: string[], word: string) =>
  names.some((name) => String(line[name] ?? '').includes(word))

export function orderFlags(order: Row, lines: Row[]): OrderFlags {
  return {
    hasOxygenGenerator:
      order.rental_type === 'o' ||
      lines.some(
        (line) => has(line, ['name1', 'name'], '산소발생기') || has(line, ['name0'], '호흡(석션용품)'),
      ),
    hasDiabetesProduct: order.rental_type === 'd' || lines.some((line) => has(line, ['name0'], '당뇨용품')),
    hasAssistanceProduct: order.rental_type === 'a',
    hasRentalProduct: lines.some((line) => line.selected_target === '대여'),
  }
}

/** The first kind that applies counts. */
export function orderKind(order: Row, lines: Row[]): OrderKind {
  const flags = orderFlags(order, lines)
  if (flags.hasOxygenGenerator) return 'oxygen'
  if (flags.hasDiabetesProduct) return 'diabetes'
  if (flags.hasAssistanceProduct) return 'assistance'
  return flags.hasRentalProduct ? 'rental' : 'normal'
}
