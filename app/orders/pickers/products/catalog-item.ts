import type { CatalogItem, CatalogOptions } from '@bridge/server'
import type { OrderLine } from '@/core/order/line'
import { lineOfShopItem } from '@/core/order/line-sources'
import { CATALOG_SITE_LABELS, isCatalogSite } from '@/core/order/line-kinds'

export type { CatalogItem }

export const getCatalogSourceLabel = (key: string | undefined): string =>
  isCatalogSite(key) ? CATALOG_SITE_LABELS[key] : key || '-'

function parseJson(value: unknown): unknown {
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

/** The options of an order line for this item. */
export function catalogOptionChoices(item: CatalogItem): string[] {
  const { variants, dimensions } = optionsOf(item)
  const sold = listOf(variants)
    .map(({ select }) => texts(Object.values(select ?? {})).join(' / '))
    .filter(Boolean)
  if (sold.length) return sold
  const known = listOf(dimensions)
  return known.length === 1 ? texts(listOf(known[0].values)) : []
}

export const toCatalogLine = (item: CatalogItem): OrderLine =>
  lineOfShopItem(item, getCatalogSourceLabel(item.source), catalogOptionChoices(item))

/** Shown if a thumbnail cannot be loaded. */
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

/** The first detail picture, if any, because it shows more than the main one. */
export const firstPictureOf = ({ main_image_url, detail_images }: CatalogItem): string =>
  addresses(detail_images)[0] || main_image_url || ''

/** 0 is an amount; empty and other non-numeric values are "-". */
export function amountText(value: unknown): string {
  const amount = value === '' || value === null || typeof value === 'boolean' ? NaN : Number(value)
  return Number.isNaN(amount) ? '-' : `${amount.toLocaleString('ko-KR')}원`
}
