import type { Row } from '../engine'

/** The first flag that is set is the order's kind; without any it is a plain sale. */
interface OrderFlags {
  hasOxygenGenerator: boolean
  hasDiabetesProduct: boolean
  hasAssistanceProduct: boolean
  hasRentalProduct: boolean
}

type OrderKind = 'oxygen' | 'diabetes' | 'assistance' | 'rental' | 'normal'

const has = (line: Row, names: string[], word: string) =>
  names.some((name) => String(line[name] ?? '').includes(word))

export const isOxygenLine = (line: Row) =>
  has(line, ['name1', 'name'], '산소발생기') || has(line, ['name0', 'name'], '호흡(석션용품)')

export const isRentalLine = (line: Row) => line.selected_target === '대여'

/** Kinds of the lines, such as "oxygen,rental". Orders store them as `line_kinds`. */
export function lineKinds(lines: Row[]): string {
  const kinds = {
    oxygen: isOxygenLine,
    diabetes: (line: Row) => has(line, ['name0', 'name'], '당뇨용품'),
    rental: isRentalLine,
  }
  return Object.entries(kinds)
    .filter(([, applies]) => lines.some(applies))
    .map(([kind]) => kind)
    .join(',')
}

/** Needs no lines: `rental_type` is the button with which the order was created, `line_kinds` sums up its lines. */
export function orderFlags(order: Row): OrderFlags {
  const holds = (kind: string) => String(order.line_kinds ?? '').includes(kind)
  // Staff can mark a concentrator as rented without the insurer.
  const isPrivate = Boolean(order.private_rental)
  return {
    hasOxygenGenerator: !isPrivate && (order.rental_type === 'o' || holds('oxygen')),
    hasDiabetesProduct: order.rental_type === 'd' || holds('diabetes'),
    hasAssistanceProduct: order.rental_type === 'a',
    hasRentalProduct: isPrivate || holds('rental'),
  }
}

export function orderKind(order: Row): OrderKind {
  const flags = orderFlags(order)
  if (flags.hasOxygenGenerator) return 'oxygen'
  if (flags.hasDiabetesProduct) return 'diabetes'
  if (flags.hasAssistanceProduct) return 'assistance'
  return flags.hasRentalProduct ? 'rental' : 'normal'
}
