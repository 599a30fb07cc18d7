/*
 * Turns the server's product records into one row shape for the picker. Separate mappers handle
 * own items, new items, insured items and sets. Each spreads the record first and then overrides
 * the fields that need a common meaning, so the remaining server fields stay on the row. Rows from
 * different sources can then be merged by distinctRows, while the small helpers at the end read
 * finished rows. Nothing here keeps state or calls the server.
 */
import type { InsuredItem, ListedItem } from '@bridge/server'
import type { Item } from '@/core/order/line'
import { itemOfInsured, itemOfStock } from '@/core/order/line-sources'
import { numberOf, OWN_STOCK_MIN_ID, wholeNumber } from '@/core/order/order-record'

/** A row of the own-stock tab: an own item, a set or an insured item. It keeps all fields of the response. */
export interface StockRow {
  item: Item
  num?: number | string | null
  id?: number | string | null
  code?: string | null
  bcode?: string | null
  icode?: string | null
  name: string
  name0?: string
  name1?: string
  /** The item's name. */
  name2: string
  name3?: string
  size?: string | null
  color?: string | null
  target: string
  selected_target?: string
  price?: number
  selectedPrice?: number
  buyprice: number
  rentprice: number
  isSet?: boolean
  set_name?: string
  set_items?: object[]
  image_url?: string
  [field: string]: unknown
}

/** The server sends colours and sizes as text, as a list or as a list of records. */
export function normalizeField(value: unknown): string | null {
  const textMember = (member: unknown) => typeof member === 'string' && member !== ''
  function entry(one: unknown): unknown {
    if (typeof one !== 'object' || !one) return one
    const { name, value, label, size, color }: Record<string, unknown> = { ...one }
    // The first filled member wins, in this order. Without one, the first non-empty text among the
    // record's values is used.
    return name || value || label || size || color || Object.values(one).find(textMember)
  }
  const pieces = Array.isArray(value) ? value.map(entry) : String(value || '').split(',')
  // Blank pieces disappear: 'S, ,M' becomes 'S, M'. If nothing is left, the result is null, not an
  // empty text.
  const texts = pieces.map((piece) => String(piece ?? '').trim()).filter(Boolean)
  return texts.join(', ') || null
}

/**
 * Each name falls back to the other, so a record with just one of them fills both. A buyprice of 0
 * also gives way to price, and a rentprice of 0 to price2.
 */
export const toOwnRow = (item: ListedItem): StockRow => ({
  ...item,
  item: itemOfStock(item),
  name: item.name2 || item.name3 || '',
  name2: item.name3 || item.name2 || '',
  size: normalizeField(item.size),
  color: normalizeField(item.color),
  buyprice: item.buyprice || item.price || 0,
  rentprice: item.rentprice || item.price2 || 0,
  target: item.target || '구입',
  bcode: item.bcode ?? null,
  icode: item.icode ?? null,
  isSet: item.isSet ?? false,
  set_items: item.set_items ?? [],
})

/**
 * Unlike toOwnRow, it takes names, size and colour as they come and has no second source for the
 * prices.
 */
export const toNewRow = (item: ListedItem): StockRow => ({
  ...item,
  item: itemOfStock(item),
  name: item.name2 ?? '',
  name2: item.name3 ?? '',
  size: item.size ?? null,
  color: item.color ?? null,
  buyprice: item.buyprice || 0,
  rentprice: item.rentprice || 0,
  target: item.target || '구입',
})

/**
 * Insured records name their fields differently, so pitem, pname and pcode are mapped to the row's
 * names. They also stay under their own names, with null turned into an empty text.
 */
export const toInsuredRow = (item: InsuredItem): StockRow => ({
  ...item,
  item: itemOfInsured(item),
  name: item.pitem || '',
  name2: item.pname || '',
  size: normalizeField(item.size),
  color: normalizeField(item.color),
  buyprice: wholeNumber(item.buy_price),
  rentprice: wholeNumber(item.rent_price),
  target: item.target || '구입',
  code: item.pcode || null,
  company_name: item.company_name ?? '',
  state: item.state ?? '',
  tax: item.tax ?? '',
  pitem: item.pitem ?? '',
  pname: item.pname ?? '',
  pcode: item.pcode ?? '',
})

/**
 * A set is for sale whatever target its record has. With buyprice 0, price 0 and total_price
 * 30000, both price and buyprice become 30000.
 */
export function toSetRow(item: ListedItem): StockRow {
  const price = item.price || item.total_price || 0
  return {
    ...item,
    item: itemOfStock(item),
    name: item.name0 || '세트',
    name2: item.set_name || item.name3 || item.name2 || '',
    buyprice: item.buyprice || price,
    rentprice: item.rentprice || 0,
    target: '구입',
    price,
    isSet: true,
    set_items: item.set_items ?? [],
  }
}

/** Drops rows without a name and repeated products. */
export function distinctRows(rows: StockRow[]): StockRow[] {
  const known = new Set<string>()
  return rows.filter(({ name2, size, color, bcode }) => {
    // JSON would write undefined as null, so a missing bcode becomes [] to keep it apart from one
    // that is null.
    const key = JSON.stringify([name2, size, color, bcode === undefined ? [] : bcode])
    // Set.add returns the set, which is truthy, so the first row with a key is remembered and kept
    // in one step.
    return name2 && !known.has(key) && known.add(key)
  })
}

export const stockKey = ({ num, code, bcode, name2, size, color }: StockRow): string =>
  [num, code, bcode, name2, size, color].join('|')

export const isOwnStock = ({ num }: StockRow): boolean => numberOf(num) >= OWN_STOCK_MIN_ID

/** For diabetes supplies, the insurance code follows in brackets. */
export function shownCode({ icode, name0 }: StockRow, code: string): string {
  const isDiabetes = name0?.startsWith('당뇨용품')
  // Filtering removes an unused bracket part and its space: code 'A1' with icode '77' gives 'A1
  // (77)', otherwise just 'A1'.
  return [code, isDiabetes && icode && `(${icode})`].filter(Boolean).join(' ')
}
