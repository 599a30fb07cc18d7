import type { ItemCount, ListedItem } from '@bridge/server'
import {
  barcodeOf,
  colourOf,
  hashtagsOf,
  itemNameOf,
  joinLocation,
  sizeOf,
  splitLocation,
} from '../../catalogue/stock-item'

const texts = [
  ...(['name0', 'name1', 'name4', 'code', 'target', 'tax', 'icode'] as const),
  ...(['note', 'company', 'product_condition'] as const),
]
type TextField = (typeof texts)[number]

/** The fields of the edit mode. */
export interface ItemFields extends Record<TextField, string> {
  name3: string
  size: string
  color: string
  bcode: string
  place: { row: string; number: string }
  hashtags: string[]
}

export const ITEM_LABELS: Record<keyof ItemFields, string> = {
  name0: '카테고리1',
  name1: '카테고리2',
  name3: '품목명',
  name4: '모델명',
  code: '등록코드',
  target: '대상',
  size: '사이즈',
  color: '색상',
  bcode: '바코드',
  tax: '과세구분',
  icode: '보험코드',
  place: '재고 위치',
  product_condition: '상태',
  company: '거래처',
  note: '비고',
  hashtags: '해시태그',
}

export function itemFieldsOf(item: ListedItem): ItemFields {
  const [row, number] = splitLocation(item.location)
  return {
    ...(Object.fromEntries(texts.map((name) => [name, item[name] ?? ''])) as Record<TextField, string>),
    name3: itemNameOf(item),
    size: sizeOf(item),
    color: colourOf(item),
    bcode: barcodeOf(item),
    place: { row, number },
    hashtags: hashtagsOf(item),
  }
}

/** The location from its two fields. Unchanged fields keep the stored text, which may have more parts. */
function locationOf({ place: { row, number } }: ItemFields, stored: ListedItem): string {
  const [first, second] = splitLocation(stored.location)
  const isUntouched = row.trim() === first && number.trim() === second
  return isUntouched ? (stored.location ?? '') : joinLocation(row, number)
}

/** The item with changed fields, in the format of a list. */
export function withFields(item: ListedItem, fields: ItemFields): ListedItem {
  const { place: _, target, ...rest } = fields
  const { bcode, color, size } = fields
  return {
    ...item,
    ...rest,
    target: target as ListedItem['target'],
    location: locationOf(fields, item),
    options: { ...item.options, bcode: bcode ? [bcode] : [], color: [color], size: [size] },
  }
}

/**
 * All descriptive fields, as the server requires. Counts and prices are left out, because an order may be changing
 * them.
 */
export function savedFieldsOf(item: ListedItem) {
  const { place: _, hashtags, ...fields } = itemFieldsOf(item)
  return { ...fields, location: item.location ?? '', hashtags: hashtags.join(',') }
}
/** The server expects all fields with an image. These are the stored ones, not unsaved input. */
export const pictureFieldsOf = (item: ListedItem) => ({
  productId: item.num,
  identifier: identifierOf(item),
  updateExisting: 'true',
  ...savedFieldsOf(item),
})
/** Identifies the item's stored image. */
export const identifierOf = ({ code, num }: ListedItem): string | number => code || num

export const isBoxed = ({ type }: ListedItem): boolean => type === '박스'

export const MIN_COUNTS: Record<ItemCount, number> = {
  quantity: 0,
  pieces_per_box: 1,
  piece_quantity: 0,
  safety: 0,
}
export const countOf = (item: ListedItem, field: ItemCount): number => Math.trunc(Number(item[field])) || 0

/** The count after a change, at least its minimum. A negative count, caused by orders, can rise but not fall. */
export function countAfter(item: ListedItem, field: ItemCount, change: number): number {
  const count = countOf(item, field)
  return Math.max(Math.min(count, MIN_COUNTS[field]), count + change)
}
