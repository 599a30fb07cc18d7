import type { ListedItem } from '@bridge/server'
import {
  barcodeOf,
  colourOf,
  OXYGEN_KINDS,
  parseWon,
  sizeOf,
  targetOf,
  type ItemTarget,
} from '../../catalogue/stock-item'

/** All items with the same name. Shows the values of the first. */
export interface BulkLine {
  /** The number of the first item. */
  num: number
  items: readonly ListedItem[]
  name: string
  barcode: string
  colour: string
  size: string
  /** Fields set for all items of the name, although the first already had the value. */
  unified?: readonly string[]
}

export interface TargetLine extends BulkLine {
  target: ItemTarget
}

/** An empty price is null and stored as 0. */
export interface PriceLine extends BulkLine {
  kind: string
  isOxygen: boolean
  sale: number | null
  rent: number | null
  supply: number | null
}

export const pricesOf = ({ price, price2, price3 }: ListedItem) => ({
  sale: parseWon(price),
  rent: parseWon(price2),
  supply: parseWon(price3),
})
type PriceField = keyof ReturnType<typeof pricesOf>

function linesOf<More extends object>(
  items: readonly ListedItem[],
  more: (first: ListedItem) => More,
): (BulkLine & More)[] {
  const groups = new Map<string | number, ListedItem[]>()
  for (const item of new Map(items.map((item) => [item.num, item])).values()) {
    // Items without a name are not grouped.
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

/** The changes to a line when `fields` are set for all its items, including items that differ from the first. */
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

/** The prices to store for an item: changed ones from its line, the others as they are stored now. */
export function priceUpdate(item: ListedItem, line: PriceLine, before: PriceLine) {
  const isNewKind = line.isOxygen && line.kind !== before.kind
  const own = pricesOf(item)
  const priceOf = (field: PriceField) => {
    // A new kind also sets the rent.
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
