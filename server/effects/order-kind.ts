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

export const isRentalLine = (line: Row) => line.selected_target === '대여'

/** An item or line in the category 산소발생기 with the kind of a home or portable device. */
export const isConcentrator = ({ name, name0, name1, name2 }: Row) =>
  [name, name0, name1].includes('산소발생기') &&
  ['가정용', '휴대용'].some((kind) => [name1, name2].includes(kind))

const isNamedOxygen = ({ name, name0, name1, name2, name3 }: Row) =>
  /산소\s*발생기/.test([name, name0].join()) ||
  /산소(?!\s*포화)|oxygen/i.test([name1 || name0 || name, name2, name3].join())

/** The rented concentrators among the lines of an order. Names count only if no line is in their category. */
export function concentratorsOf(lines: Row[]): Row[] {
  const rented = lines.filter(isRentalLine)
  const registered = rented.filter(isConcentrator)
  return registered.length ? registered : rented.filter(isNamedOxygen)
}

/** Kinds of the lines, such as "oxygen,rental". Orders store them as `line_kinds`. */
export function lineKinds(lines: Row[]): string {
  const kinds = {
    oxygen: concentratorsOf(lines),
    diabetes: lines.filter((line) => has(line, ['name0', 'name'], '당뇨용품')),
    rental: lines.filter(isRentalLine),
  }
  return Object.entries(kinds)
    .filter(([, found]) => found.length)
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
