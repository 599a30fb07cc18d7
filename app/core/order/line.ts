import { hasConcentrator } from './oxygen-items'
import { numberOf, PER_UNIT_ID_LIMIT, wholeNumber, type Trade } from './order-record'

/** The product of a line, read-only. Missing texts are "". */
export interface Item {
  /** The company's own stock, the insurer's list, an item of a product set, or the catalogue of a supplier shop. */
  readonly from: 'stock' | 'insured' | 'set' | 'shop'
  /** Its number in that source. */
  readonly num: number | string | null
  /** Such as 당뇨용품; for insured products the insurer's class. */
  readonly category: string
  /** Such as 산소발생기. */
  readonly subcategory: string
  /** Such as 휴대용, or the name if there is none. */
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
  /** Pieces per box, otherwise 1. */
  readonly pieces: number
  readonly stock: number
  /** Minimum stock. */
  readonly safety: number
  readonly location: string
  readonly colors: readonly string[]
  readonly sizes: readonly string[]
  /** The set, and the number of the item in it. */
  readonly set: { readonly num: number | string | null; readonly name: string; readonly item: string } | null
  /** The supplier shop, with the item's page, image and options. */
  readonly shop: {
    readonly key: string
    readonly page: string
    readonly picture: string
    readonly options: readonly string[]
  } | null
}

/** Details of one piece, or of all pieces together. */
export interface Unit {
  barcode: string
  size: string
  color: string
  note: string
}

/** A line of an order, the same on all screens. The state of a screen, such as ticks, is stored separately. */
export interface OrderLine {
  readonly item: Item
  trade: Trade
  /** Unit price in won. */
  price: number
  /** Changed by `setQuantity`. Negative if collected. */
  readonly quantity: number
  /** One for each piece, or a single one for all (`hasUnits`). */
  units: Unit[]
  /** Single pieces in addition to the boxes. */
  loosePieces: number
  /** Only for shop items. */
  option: string
  /** The price when the line was added; null if unknown. */
  firstPrice: number | null
  /** Set if the line was added automatically with a client or earlier order. It is removed with them. */
  cameWith: 'client' | 'earlier order' | null
  /** Line number in the stored order; null in a new one. */
  num: number | null
}

/** A higher number is a scanned barcode or a typo. */
export const MAX_QUANTITY = 9_999

export const emptyUnit = (fields: Partial<Unit> = {}): Unit => ({
  barcode: '',
  size: '',
  color: '',
  note: '',
  ...fields,
})

/** A new piece with the first available colour and size. */
export const firstUnit = ({ colors, sizes }: Item, barcode = ''): Unit =>
  emptyUnit({ barcode, color: colors[0] ?? '', size: sizes[0] ?? '' })

/** Insured products and set items have a barcode, size, colour and note for each piece. */
const hasUnits = ({ item }: OrderLine): boolean =>
  item.from !== 'shop' && numberOf(item.num) < PER_UNIT_ID_LIMIT

/** Length of `units` for a quantity. */
export const unitCount = (line: OrderLine, quantity = line.quantity): number =>
  hasUnits(line) ? Math.min(Math.abs(quantity), MAX_QUANTITY) : 1

export const isCollected = ({ quantity }: Pick<OrderLine, 'quantity'>): boolean => quantity < 0

/** Each concentrator in stock has its own number, so a second one needs its own line. */
export const isOneDevice = (line: Pick<OrderLine, 'item' | 'trade'>): boolean =>
  line.item.from === 'stock' && line.item.barcode !== '' && hasConcentrator([line])

/** Units removed while a quantity is being typed: 3, 1, 12 must not lose the second and third barcode. */
const removedUnits = new WeakMap<OrderLine, Unit[]>()

/**
 * Sets the quantity, at least 1, and adjusts `units`. Returns false without a change if the quantity is too large, and for
 * a second piece of one device or a collected line.
 */
export function setQuantity(line: OrderLine, value: unknown): boolean {
  const quantity = Math.max(1, wholeNumber(value))
  const isRefused = quantity > MAX_QUANTITY || (isOneDevice(line) && quantity > line.quantity)
  if (isRefused || isCollected(line)) return false
  const known = [...line.units, ...(removedUnits.get(line) ?? [])]
  const count = unitCount(line, quantity)
  line.units = Array.from({ length: count }, (_, at) => known[at] ?? { ...(known.at(-1) ?? emptyUnit()) })
  removedUnits.set(line, known.slice(count))
  ;(line as { quantity: number }).quantity = quantity
  return true
}

/** Discards the removed units once the quantity is final, such as when the user leaves the field. */
export const commitQuantity = (line: OrderLine): void => void removedUnits.delete(line)

/** Adds one piece. If it has a barcode and a unit has none, that unit gets the barcode instead. */
export function addPiece(line: OrderLine, piece: Partial<Unit> = {}): boolean {
  const free = piece.barcode ? line.units.find((unit) => !unit.barcode) : undefined
  if (free) return Boolean(Object.assign(free, piece))
  if (!setQuantity(line, line.quantity + 1)) return false
  commitQuantity(line)
  if (hasUnits(line)) line.units[line.units.length - 1] = { ...firstUnit(line.item), ...piece }
  return true
}

/** Number of scanned pieces, for lines with one unit that initially had no barcode. */
const scanCounts = new WeakMap<OrderLine, number>()

/** Assigns a scan to an ordered piece that wasn't scanned yet, or adds a piece. */
export function scanPiece(line: OrderLine, piece: Unit): boolean {
  const isFirst = !hasUnits(line) && line.units.some(({ barcode }) => !barcode)
  const count = isFirst ? 0 : scanCounts.get(line)
  const isOrdered = Boolean(count) && count! < line.quantity
  if (!isOrdered && !addPiece(line, piece)) return false
  if (count !== undefined) scanCounts.set(line, count + 1)
  return true
}

export const lineTotal = ({ price, quantity }: OrderLine): number => price * quantity

/** Totals without collected lines, whose quantity is negative. */
export function sumOfLines(lines: readonly OrderLine[]): { quantity: number; total: number } {
  const current = lines.filter((line) => !isCollected(line))
  return {
    quantity: current.reduce((sum, line) => sum + line.quantity, 0),
    total: current.reduce((sum, line) => sum + lineTotal(line), 0),
  }
}

/** Whether both are the same product. Set items never match. */
export function isSameItem(one: Item, other: Item): boolean {
  if (one.from !== other.from || one.from === 'set') return false
  return one.from === 'insured' ? one.code === other.code && one.name === other.name : one.num === other.num
}

/** The error if the item cannot be ordered with this trade, otherwise "". */
export function tradeFaultOf({ item, trade }: Pick<OrderLine, 'item' | 'trade'>): string {
  const isOnly = (item.target === '구입' || item.target === '대여') && item.target !== trade
  return isOnly ? `선택하신 제품은 ${item.target} 전용 상품입니다.` : ''
}

/** One order is either a sale or a rental. */
export const mixesTrades = (line: OrderLine, lines: readonly OrderLine[]): boolean =>
  lines.some((other) => other.trade !== line.trade)
