import { isOxygenGenerator } from './line-kinds'
import { numberOf, PER_UNIT_ID_LIMIT, wholeNumber, type Trade } from './order-record'

/** What a line is of. It is only read. Texts are empty where the item has none. */
export interface Item {
  /** The company's own stock, the insurer's list, an item of a product set, or the catalogue of a supplier shop. */
  readonly from: 'stock' | 'insured' | 'set' | 'shop'
  /** Its number there. */
  readonly num: number | string | null
  /** 당뇨용품, 보조기기; of the insurer's list its class. */
  readonly category: string
  /** 혈당측정검사지, 산소발생기. */
  readonly subcategory: string
  /** 휴대용, 가정용; the name where there is none. */
  readonly kind: string
  readonly name: string
  readonly model: string
  readonly company: string
  readonly code: string
  readonly barcode: string
  readonly insuranceCode: string
  /** How it can be ordered: "구입", "대여" or "구입 또는 대여". */
  readonly target: string
  readonly salePrice: number
  readonly rentalPrice: number
  readonly supplyPrice: number
  /** The price as the server listed it. */
  readonly listPrice: number | null
  readonly isBox: boolean
  /** Pieces in one that is ordered. */
  readonly pieces: number
  readonly stock: number
  /** The stock that should not be fallen below. */
  readonly safety: number
  readonly location: string
  /** What there is to choose from. */
  readonly colors: readonly string[]
  readonly sizes: readonly string[]
  /** The set, and the number of the item in it. */
  readonly set: { readonly num: number | string | null; readonly name: string; readonly item: string } | null
  /** The shop that sells it, the item's page and picture there, and its options. */
  readonly shop: {
    readonly key: string
    readonly page: string
    readonly picture: string
    readonly options: readonly string[]
  } | null
}

/** What is written down of one piece, or of all together. */
export interface Unit {
  barcode: string
  size: string
  color: string
  note: string
}

/** A line of an order, on whatever screen. What a screen keeps about it, a tick for instance, stays with the screen. */
export interface OrderLine {
  readonly item: Item
  trade: Trade
  /** Won for one. */
  price: number
  /** Changed by `setQuantity`. Below zero: collected. */
  readonly quantity: number
  /** One for each that is ordered, or a single one for all (`hasUnits`). */
  units: Unit[]
  /** Beside what is ordered in boxes. */
  loosePieces: number
  /** Of a shop's item. */
  option: string
  /** The price that the line came with; null where there is nothing to compare with. */
  firstPrice: number | null
  /** The line came by itself, with a client or out of an earlier order, and goes with them. */
  cameWith: 'client' | 'earlier order' | null
  /** Its number in the stored order; null in a new one. */
  num: number | null
}

/** More than this is no quantity but a barcode or a slip. */
export const MAX_QUANTITY = 9_999

export const emptyUnit = (fields: Partial<Unit> = {}): Unit => ({
  barcode: '',
  size: '',
  color: '',
  note: '',
  ...fields,
})

/** What a new piece begins with: the first colour and size that there is. */
export const firstUnit = ({ colors, sizes }: Item, barcode = ''): Unit =>
  emptyUnit({ barcode, color: colors[0] ?? '', size: sizes[0] ?? '' })

/** Items of the insurer's list and of sets have a barcode, a size, a colour and a note for every piece. */
const hasUnits = ({ item }: OrderLine): boolean =>
  item.from !== 'shop' && numberOf(item.num) < PER_UNIT_ID_LIMIT

/** How many entries `units` has for a quantity. */
export const unitCount = (line: OrderLine, quantity = line.quantity): number =>
  hasUnits(line) ? Math.min(Math.abs(quantity), MAX_QUANTITY) : 1

export const isCollected = ({ quantity }: Pick<OrderLine, 'quantity'>): boolean => quantity < 0

/** A concentrator of the own stock is one device with a number of its own: a second one is another line. */
export const isOneDevice = (item: Item): boolean =>
  item.from === 'stock' && item.barcode !== '' && isOxygenGenerator(item)

/** What was cut off while a number is being typed: 3, 1, 12 must not lose the second and third barcode. */
const removedUnits = new WeakMap<OrderLine, Unit[]>()

/**
 * Sets how many are ordered, at least one; barcodes, sizes, colours and notes follow. A number that cannot be meant
 * changes nothing and answers false: one that is too large, and a second piece of a device.
 */
export function setQuantity(line: OrderLine, value: unknown): boolean {
  const quantity = Math.max(1, wholeNumber(value))
  const isRefused = quantity > MAX_QUANTITY || (isOneDevice(line.item) && quantity > line.quantity)
  if (isRefused || isCollected(line)) return false
  const known = [...line.units, ...(removedUnits.get(line) ?? [])]
  const count = unitCount(line, quantity)
  line.units = Array.from({ length: count }, (_, at) => known[at] ?? { ...(known.at(-1) ?? emptyUnit()) })
  removedUnits.set(line, known.slice(count))
  ;(line as { quantity: number }).quantity = quantity
  return true
}

/** The number is settled (the field was left): what it cut off is let go. */
export const commitQuantity = (line: OrderLine): void => void removedUnits.delete(line)

/** One more of a line, with what is known of it. The first entry without a barcode is the piece that was meant. */
export function addPiece(line: OrderLine, piece: Partial<Unit> = {}): boolean {
  const free = piece.barcode ? line.units.find((unit) => !unit.barcode) : undefined
  if (free) return Boolean(Object.assign(free, piece))
  if (!setQuantity(line, line.quantity + 1)) return false
  commitQuantity(line)
  if (hasUnits(line)) line.units[line.units.length - 1] = { ...firstUnit(line.item), ...piece }
  return true
}

/** How many pieces were scanned of a line that came without barcodes and has one entry for all. */
const scanCounts = new WeakMap<OrderLine, number>()

/** A scanned piece is one that is ordered already and was not scanned yet, else one more. */
export function scanPiece(line: OrderLine, piece: Unit): boolean {
  const isFirst = !hasUnits(line) && line.units.some(({ barcode }) => !barcode)
  const count = isFirst ? 0 : scanCounts.get(line)
  const isMeant = Boolean(count) && count! < line.quantity
  if (!isMeant && !addPiece(line, piece)) return false
  if (count !== undefined) scanCounts.set(line, count + 1)
  return true
}

export const lineTotal = ({ price, quantity }: OrderLine): number => price * quantity

/** What the customer has and pays for: a collected line counts no more, though its quantity is below zero. */
export function sumOfLines(lines: readonly OrderLine[]): { quantity: number; total: number } {
  const held = lines.filter((line) => !isCollected(line))
  return {
    quantity: held.reduce((sum, line) => sum + line.quantity, 0),
    total: held.reduce((sum, line) => sum + lineTotal(line), 0),
  }
}

/** Whether both are one product. What belongs to a set is never the same as anything else. */
export function isSameItem(one: Item, other: Item): boolean {
  if (one.from !== other.from || one.from === 'set') return false
  return one.from === 'insured' ? one.code === other.code && one.name === other.name : one.num === other.num
}

/** Why an item cannot be ordered the way that was chosen; empty when it can. */
export function tradeFaultOf({ item, trade }: Pick<OrderLine, 'item' | 'trade'>): string {
  const isOnly = (item.target === '구입' || item.target === '대여') && item.target !== trade
  return isOnly ? `선택하신 제품은 ${item.target} 전용 상품입니다.` : ''
}

/** One order is either a sale or a rental. */
export const mixesTrades = (line: OrderLine, lines: readonly OrderLine[]): boolean =>
  lines.some((other) => other.trade !== line.trade)
