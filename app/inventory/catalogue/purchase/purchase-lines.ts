import { amountOf } from '@bridge/imports/numbers'
import { SHOPS, type CatalogOrderItem, type ShopKey } from '@bridge/index'

/** The fields of an order line that a purchase uses. */
export interface PurchaseLine {
  num?: unknown
  code?: unknown
  pcode?: unknown
  bcode?: unknown
  catalogNum?: unknown
  name?: string
  name2?: string
  name3?: string
  option?: string
  quantity?: number | string | null
  unitprice?: unknown
  buyprice?: unknown
  price?: unknown
  /** The shop's unit price when the item was selected. `unitprice` is what the customer pays. */
  shopPrice?: number | null
  /** One entry per unit, or one text for all. */
  notes?: unknown
  isCatalogItem?: boolean
  /** The key of the shop that sells it. */
  source?: string
  company?: string
  source_url?: string
  catalogSourceUrl?: unknown
}

const isShop = (key: unknown): key is ShopKey => typeof key === 'string' && Object.hasOwn(SHOPS, key)
const firstText = (...values: unknown[]): string =>
  values.map((value) => String(value ?? '').trim()).find(Boolean) ?? ''

const quantityOf = ({ quantity }: PurchaseLine): number => {
  const number = Number(quantity ?? 0)
  return Number.isFinite(number) ? number : 0
}

/** The columns of the purchase dialog. A price of 0 is valid. */
export const purchaseRowOf = (line: PurchaseLine) => ({
  code: firstText(line.code, line.catalogNum, line.pcode, line.bcode, line.num) || '-',
  name: firstText(line.name2, line.name3, line.name) || '품목명 없음',
  option: line.option || '-',
  quantity: line.quantity || 0,
  amount: (amountOf(line.unitprice ?? line.buyprice ?? line.price) ?? 0) * quantityOf(line),
})

export const totalAmountOf = (lines: readonly PurchaseLine[]): number =>
  Math.round(lines.reduce((sum, line) => sum + purchaseRowOf(line).amount, 0))

/** The total in shop prices. Lines without one count with the customer's price. */
export const shopAmountOf = (lines: readonly PurchaseLine[]): number =>
  totalAmountOf(lines.map((line) => ({ ...line, unitprice: line.shopPrice ?? line.unitprice })))

/** The requests already entered in the order, as one text. */
export function noteOf({ notes }: PurchaseLine): string {
  if (!Array.isArray(notes)) return notes ? String(notes) : ''
  return notes
    .map((note) => String(note ?? '').trim())
    .filter(Boolean)
    .join(', ')
}

/** An order goes to one shop: that of the first line with a shop. */
export const shopOf = (lines: readonly PurchaseLine[]): ShopKey | null =>
  lines.map(({ source }) => source).find(isShop) ?? null

/** The names of all shops in the lines. */
export function vendorsOf(lines: readonly PurchaseLine[]): string {
  const names = lines.map(({ source, isCatalogItem, company }) =>
    isShop(source) ? SHOPS[source] : isCatalogItem ? company : '',
  )
  return [...new Set(names.filter(Boolean))].join(', ')
}

export const isWebAddress = (address: unknown): address is string =>
  typeof address === 'string' && /^https?:\/\//i.test(address)

export interface ShopOrder {
  shop: ShopKey | null
  /** One for each product page and option. */
  items: CatalogOrderItem[]
  /** Names of the lines that are not ordered: from another shop, or without a product page. */
  skipped: string[]
}

/**
 * The order for one shop, null if no line is from a shop. Lines of other shops are skipped, so that the login is never
 * entered on another shop's page. `requests` has one text for each line.
 */
export function shopOrderOf(lines: readonly PurchaseLine[], requests: readonly string[]): ShopOrder | null {
  if (!lines.some((line) => line.isCatalogItem || isShop(line.source))) return null
  const shop = shopOf(lines)
  const items = new Map<string, CatalogOrderItem & { quantity: number; memo: string }>()
  const skipped: string[] = []
  lines.forEach((line, index) => {
    const url = firstText(line.source_url, line.catalogSourceUrl)
    const { name } = purchaseRowOf(line)
    const isOfShop = shop ? line.source === shop : line.isCatalogItem
    if (!isOfShop || !isWebAddress(url)) return skipped.push(name)
    const option = line.option ?? ''
    const memo = requests[index]?.trim() ?? ''
    const key = JSON.stringify([url, option])
    const same = items.get(key)
    if (!same) return items.set(key, { url, option, name, quantity: quantityOf(line), memo })
    same.quantity += quantityOf(line)
    if (memo !== same.memo) same.memo = [same.memo, memo].filter(Boolean).join(', ')
  })
  return { shop, items: [...items.values()], skipped }
}
