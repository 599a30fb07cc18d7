import { decimalOf } from '@bridge/imports/numbers'
import type { ItemTarget, ItemUnit, ListedItem, StockItem } from '@bridge/server'
import { $apiUrls } from '@/core'
import { OXYGEN_DEFAULT_RENT } from '@/core/order/insured-share'

export type { ItemTarget, ItemUnit }

export const ITEM_TARGETS: { value: ItemTarget; label: string }[] = [
  { value: '구입', label: '구입' },
  { value: '대여', label: '대여' },
  { value: '구입 또는 대여', label: '구입/대여' },
]
export const ITEM_UNITS: { value: ItemUnit; label: string }[] = [
  { value: '낱개', label: 'EA (낱개)' },
  { value: '박스', label: 'BOX (박스)' },
]
export const PRICES = [
  { key: 'price', label: '판매가' },
  { key: 'price2', label: '대여가' },
  { key: 'price3', label: '공급가' },
] as const
export const TAX_CLASSES = ['과세', '영세', '비과세']

/** Monthly rent by kind of oxygen concentrator. */
export const OXYGEN_RENTS: Record<string, number> = {
  가정용: OXYGEN_DEFAULT_RENT.home,
  휴대용: OXYGEN_DEFAULT_RENT.mobile,
}
export const OXYGEN_KINDS = Object.keys(OXYGEN_RENTS)

const amount = (value: unknown) => Number(value ?? 0) || 0
type Count = number | string | null | undefined
interface Counted {
  type?: ItemUnit
  quantity?: Count
  pieces_per_box?: Count
  piece_quantity?: Count
}

/** Pieces of a new item. Boxes count only once their content is known. */
export const totalOf = ({ type, quantity, pieces_per_box, piece_quantity }: Counted): number =>
  type === '박스' ? amount(quantity) * amount(pieces_per_box) + amount(piece_quantity) : amount(quantity)

/** Pieces in stock. A box with unknown content counts as one piece. */
export const pieceCountOf = (item: Counted): number =>
  item.type === '낱개' || amount(item.pieces_per_box) > 0
    ? totalOf(item)
    : amount(item.quantity) + amount(item.piece_quantity)

/** "가", "1" → "가-1" */
export const joinLocation = (...parts: string[]): string =>
  parts
    .map((part) => part.trim())
    .filter(Boolean)
    .join('-')

export function splitLocation(location: string | undefined): [row: string, number: string] {
  const [row = '', number = ''] = (location ?? '').split('-')
  return [row.trim(), number.trim()]
}

/** Keywords without duplicates. The server sends a list or one text, and both can contain commas. */
export function hashtagsOf({ hashtags }: Pick<StockItem, 'hashtags'>): string[] {
  const words = [hashtags ?? []].flat().flatMap((text) => text.split(','))
  return [...new Set(words.map((word) => word.trim()).filter(Boolean))]
}

/** The price in whole won from 12000, "12,000원" or `{ price }`; 0 without one. */
export function parseWon(value: unknown): number {
  const price = typeof value === 'object' && value !== null ? (value as { price?: unknown }).price : value
  return Math.trunc(decimalOf(price) ?? 0)
}

export const itemNameOf = ({ name3, name }: ListedItem): string => name3 || name || ''
export const barcodeOf = ({ bcode, options }: StockItem): string => bcode || options?.bcode?.[0] || ''
export const colourOf = ({ color, options }: StockItem): string => color || options?.color?.[0] || ''
export const sizeOf = ({ size, options }: StockItem): string => size || options?.size?.[0] || ''
export const targetOf = ({ target }: StockItem): ItemTarget => target || '구입'

/** The URL of the item's image. */
export const ownPictureOf = ({ imageUrl, image_url, image, img }: StockItem): string =>
  imageUrl || image_url || image || img || ''
/** A changed image can keep its URL. A new `time` makes the browser load it again. */
export const bypassCache = (address: string, time: number): string =>
  /^https?:/.test(address) ? `${address}${address.includes('?') ? '&' : '?'}t=${time}` : address
/** Shown for items without an image, or with a broken one. */
export const defaultPicture = (): string => `${$apiUrls.s3Bucket}/Product-image/icon.png`
