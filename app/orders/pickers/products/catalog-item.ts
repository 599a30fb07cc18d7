import { numberOf, CATALOG_MIN_ID, type OrderLineDraft } from '../../shared/order-record'
import { CATALOG_SITE_LABELS, isCatalogSite } from '../../shared/line-kinds'

/** An item of a supplier shop's catalogue as the server lists it. */
export interface CatalogItem {
  canonical_id?: number | string | null
  /** The shop: "haimedi", "eroum", "kaha" or "medall". */
  source?: string
  name?: string
  category?: string
  sub_category?: string
  /** Thumbnail. */
  image?: string
  main_image_url?: string
  /** Addresses, or the JSON text of a list of them. */
  detail_images?: string[] | string
  shop_price?: number | string | null
  list_price?: number | string | null
  source_price?: number | string | null
  /** Nothing or 0: free. */
  source_shipping_fee?: number | string | null
  source_code?: string
  unified_category?: string
  source_category?: string
  /** The item's page in the shop. */
  source_url?: string
  created_at?: string
  is_out_of_stock?: boolean
  online_sale_blocked?: boolean
  /** A record, or its JSON text. */
  options?: CatalogOptions | string | null
}

interface CatalogOptions {
  dimensions?: { name?: string; values?: unknown[] }[]
  /** What can be bought: one value of each dimension. */
  variants?: { select?: Record<string, unknown> }[]
}

export const getCatalogSourceLabel = (key: string | undefined): string =>
  isCatalogSite(key) ? CATALOG_SITE_LABELS[key] : key || '-'

export function parseJson(value: unknown): unknown {
  if (typeof value !== 'string') return value
  try {
    return JSON.parse(value)
  } catch {
    return null
  }
}

const listOf = <T>(value: T[] | undefined): T[] => (Array.isArray(value) ? value : [])
const texts = (values: unknown[]): string[] =>
  values.map((value) => String(value ?? '').trim()).filter(Boolean)

const optionsOf = ({ options }: CatalogItem) => (parseJson(options) ?? {}) as CatalogOptions

/** All options on one line: "색상: 블랙, 화이트 / 사이즈: M". */
export function getCatalogOptionText(item: CatalogItem): string {
  const dimensions = listOf(optionsOf(item).dimensions).map(({ name, values }) =>
    [name, texts(listOf(values)).join(', ')].filter(Boolean).join(': '),
  )
  return dimensions.filter(Boolean).join(' / ') || '-'
}

/** What can be chosen for a line of the item. */
export function catalogOptionChoices(item: CatalogItem): string[] {
  const { variants, dimensions } = optionsOf(item)
  const sold = listOf(variants)
    .map(({ select }) => texts(Object.values(select ?? {})).join(' / '))
    .filter(Boolean)
  if (sold.length) return sold
  const known = listOf(dimensions)
  return known.length === 1 ? texts(listOf(known[0].values)) : []
}

/** The same text always gives the same number, so that an item is known again in every order. */
function numberOfText(text: string): number {
  let hash = 0
  for (const character of text) hash = (Math.imul(hash, 31) + character.codePointAt(0)!) >>> 0
  return hash
}

export function toCatalogLine(item: CatalogItem): OrderLineDraft {
  const id = item.canonical_id ?? null
  const code = String(id ?? '')
  const shop = getCatalogSourceLabel(item.source)
  const price = numberOf(item.shop_price)
  const choices = catalogOptionChoices(item)
  const name = item.name ?? ''
  return {
    num: CATALOG_MIN_ID + numberOfText(code),
    code,
    bcode: code,
    catalogNum: id,
    name: item.category || shop,
    name0: item.category || shop,
    name1: item.sub_category || item.category || '',
    name2: name,
    name3: name,
    name4: '',
    color: '',
    size: '',
    pitem: '',
    pname: '',
    pcode: '',
    buyprice: price,
    price,
    unitprice: price,
    selectedPrice: price,
    setBuyprice: price,
    setUnitprice: price,
    rentprice: 0,
    supplyprice: 0,
    setRentprice: 0,
    target: '구입',
    selected_target: '구입',
    quantity: 1,
    barcodes: [''],
    colors: [''],
    sizes: [''],
    notes: [''],
    options: { bcode: [''], color: [''], size: [''], note: [''] },
    colorOptions: [],
    sizeOptions: [],
    option: choices[0] ?? '',
    optionList: choices,
    company: shop,
    isCatalogItem: true,
    source: item.source,
    source_url: item.source_url ?? '',
    main_image_url: item.image ?? '',
  }
}

/** Shown where a thumbnail cannot be loaded. */
export const catalogDefaultImage = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><rect width="40" height="40" rx="4" fill="#f1f5f9"/><path d="m9 28 7-9 5 6 3-4 7 7z" fill="#cbd5e1"/><circle cx="26" cy="14" r="3" fill="#cbd5e1"/></svg>`,
)}`

const addresses = (value: CatalogItem['detail_images']): string[] => {
  const parsed = parseJson(value)
  return Array.isArray(parsed) ? parsed : []
}

/** All pictures of an item, the main one first. */
export const galleryOf = ({ main_image_url, detail_images }: CatalogItem): string[] => [
  ...new Set([main_image_url, ...addresses(detail_images)].flatMap((address) => address || [])),
]

/** The picture that is shown first: the details say more than the main one. */
export const firstPictureOf = ({ main_image_url, detail_images }: CatalogItem): string =>
  addresses(detail_images)[0] || main_image_url || ''

/** An amount with its unit; 0 is one, nothing and words are none. */
export function amountText(value: unknown): string {
  const amount = value === '' || value === null || typeof value === 'boolean' ? NaN : Number(value)
  return Number.isNaN(amount) ? '-' : `${amount.toLocaleString('ko-KR')}원`
}
