import type { ListedItem } from '@bridge/server'
import {
  barcodeOf,
  colourOf,
  OXYGEN_KINDS,
  sizeOf,
  targetOf,
  type ItemTarget,
} from '../../catalogue/stock-item'

/** All stock of one name is one line, which shows the first item of it. */
export interface BulkLine {
  /** The first item's number. */
  num: number
  items: readonly ListedItem[]
  name: string
  barcode: string
  colour: string
  size: string
  /** Fields that were set for the whole name, although its items differ and the first had the value already. */
  unified?: readonly string[]
}

export interface TargetLine extends BulkLine {
  target: ItemTarget
}

/** Amounts are null while their field is empty, which is stored as 0. */
export interface PriceLine extends BulkLine {
  kind: string
  isOxygen: boolean
  sale: number | null
  rent: number | null
  supply: number | null
}

/** "12,000원" is 12000; what is no number is 0. */
export const parsePrice = (value: unknown): number =>
  Number.parseInt(String(value ?? '').replaceAll(',', ''), 10) || 0

export const pricesOf = ({ price, price2, price3 }: ListedItem) => ({
  sale: parsePrice(price),
  rent: parsePrice(price2),
  supply: parsePrice(price3),
})
type PriceField = keyof ReturnType<typeof pricesOf>

function linesOf<More extends object>(
  items: readonly ListedItem[],
  more: (first: ListedItem) => More,
): (BulkLine & More)[] {
  const groups = new Map<string | number, ListedItem[]>()
  for (const item of new Map(items.map((item) => [item.num, item])).values()) {
    // Items without a name have nothing in common.
    const key = item.name3 || item.num
    groups.set(key, [...(groups.get(key) ?? []), item])
  }
  return [...groups.values()].map((group) => ({
    num: group[0].num,
    items: group,
    name: group[0].name3 ?? '',
    barcode: barcodeOf(group[0]),
    colour: colourOf(group[0]),
    size: sizeOf(group[0]),
    ...more(group[0]),
  }))
}

export const priceLines = (items: readonly ListedItem[]): PriceLine[] =>
  linesOf(items, (first) => ({
    kind: first.name2 ?? '',
    isOxygen: OXYGEN_KINDS.includes(first.name2 ?? ''),
    ...pricesOf(first),
  }))
export const targetLines = (items: readonly ListedItem[]): TargetLine[] =>
  linesOf(items, (first) => ({ target: targetOf(first) }))

/** What a button sets for a whole name also reaches the items that differ from the first. */
export function setForAll<Line extends BulkLine>(
  line: Line,
  fields: Partial<Line>,
  valuesOf: (item: ListedItem) => object,
): Partial<Line> {
  const differ = Object.entries(fields)
    .filter(([name, value]) =>
      line.items.some((item) => (valuesOf(item) as Record<string, unknown>)[name] !== value),
    )
    .map(([name]) => name)
  const unified = [...new Set([...(line.unified ?? []), ...differ])]
  return { ...fields, ...(line.items.length > 1 && unified.length ? { unified } : {}) }
}

/** What is stored of an item: the prices that were changed for its name, and its own, as they are now, for the rest. */
export function priceUpdate(item: ListedItem, line: PriceLine, before: PriceLine) {
  const isNewKind = line.isOxygen && line.kind !== before.kind
  const own = pricesOf(item)
  const priceOf = (field: PriceField) => {
    // The rent goes with the kind.
    const isSet =
      line[field] !== before[field] || line.unified?.includes(field) || (field === 'rent' && isNewKind)
    return isSet ? (line[field] ?? 0) : own[field]
  }
  return {
    b_product_id: item.num,
    buyprice: priceOf('sale'),
    rentprice: priceOf('rent'),
    supplyprice: priceOf('supply'),
    ...(isNewKind && { name2: line.kind }),
  }
}

export const withPrices = (item: ListedItem, update: ReturnType<typeof priceUpdate>): ListedItem => {
  const { buyprice: price, rentprice: price2, supplyprice: price3, name2 = item.name2 } = update
  return { ...item, price, price2, price3, name2 }
}
