import { SHOPS, type CatalogOrderItem, type ShopKey } from '@bridge/index'

/** A line of an order, as far as a purchase reads it. */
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
  /** The shop's price for one when the item was picked. `unitprice` is what the customer pays. */
  shopPrice?: number | null
  /** One entry per unit, or one text for all. */
  notes?: unknown
  isCatalogItem?: boolean
  /** The shop that sells it. */
  source?: string
  company?: string
  source_url?: string
  catalogSourceUrl?: unknown
}

const isShop = (key: unknown): key is ShopKey => typeof key === 'string' && Object.hasOwn(SHOPS, key)
const firstText = (...values: unknown[]): string =>
  values.map((value) => String(value ?? '').trim()).find(Boolean) ?? ''

/** The number in a text such as "12,000원"; null when there is none. */
export function amountIn(value: unknown): number | null {
  const text = String(value ?? '').replace(/[^\d.-]/g, '')
  const amount = Number(text)
  return text && Number.isFinite(amount) ? amount : null
}

const quantityOf = ({ quantity }: PurchaseLine): number => {
  const number = Number(quantity ?? 0)
  return Number.isFinite(number) ? number : 0
}

/** What the purchase window shows of a line. A price of 0 is a price. */
export const purchaseRowOf = (line: PurchaseLine) => ({
  code: firstText(line.code, line.catalogNum, line.pcode, line.bcode, line.num) || '-',
  name: firstText(line.name2, line.name3, line.name) || '품목명 없음',
  option: line.option || '-',
  quantity: line.quantity || 0,
  amount: (amountIn(line.unitprice ?? line.buyprice ?? line.price) ?? 0) * quantityOf(line),
})

export const totalAmountOf = (lines: readonly PurchaseLine[]): number =>
  Math.round(lines.reduce((sum, line) => sum + purchaseRowOf(line).amount, 0))

/** What the shop takes from the balance, as far as its prices are known. */
export const shopAmountOf = (lines: readonly PurchaseLine[]): number =>
  totalAmountOf(lines.map((line) => ({ ...line, unitprice: line.shopPrice ?? line.unitprice })))

/** The request that stands in the order already. */
export function firstNoteOf({ notes }: PurchaseLine): string {
  if (!Array.isArray(notes)) return notes ? String(notes) : ''
  return notes
    .map((note) => String(note ?? '').trim())
    .filter(Boolean)
    .join(', ')
}

/** The shop where the order is placed: that of the first line which names one. */
export const shopOf = (lines: readonly PurchaseLine[]): ShopKey | null =>
  lines.map(({ source }) => source).find(isShop) ?? null

/** The shops of all lines, as they are called. */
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
  /** Names of the lines that stay behind: of another shop, or without a product page. */
  left: string[]
}

/**
 * What goes to the shop; null when no line comes from one. Login and lines belong to one and the same shop, so that no
 * password is typed into another's page. `requests` stand at the places of their lines.
 */
export function shopOrderOf(lines: readonly PurchaseLine[], requests: readonly string[]): ShopOrder | null {
  if (!lines.some((line) => line.isCatalogItem || isShop(line.source))) return null
  const shop = shopOf(lines)
  const items = new Map<string, CatalogOrderItem & { quantity: number; memo: string }>()
  const left: string[] = []
  lines.forEach((line, index) => {
    const url = firstText(line.source_url, line.catalogSourceUrl)
    const { name } = purchaseRowOf(line)
    const isOfShop = shop ? line.source === shop : line.isCatalogItem
    if (!isOfShop || !isWebAddress(url)) return left.push(name)
    const option = line.option ?? ''
    const memo = requests[index]?.trim() ?? ''
    const key = JSON.stringify([url, option])
    const same = items.get(key)
    if (!same) return items.set(key, { url, option, name, quantity: quantityOf(line), memo })
    same.quantity += quantityOf(line)
    if (memo !== same.memo) same.memo = [same.memo, memo].filter(Boolean).join(', ')
  })
  return { shop, items: [...items.values()], left }
}
