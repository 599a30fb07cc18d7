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

/** What the edit mode changes; a place stands in two boxes. */
export interface ItemFields extends Record<TextField, string> {
  name3: string
  size: string
  color: string
  bcode: string
  location1: string
  location2: string
  hashtags: string[]
}

export function itemFieldsOf(item: ListedItem): ItemFields {
  const [location1, location2] = splitLocation(item.location)
  return {
    ...(Object.fromEntries(texts.map((name) => [name, item[name] ?? ''])) as Record<TextField, string>),
    name3: itemNameOf(item),
    size: sizeOf(item),
    color: colourOf(item),
    bcode: barcodeOf(item),
    location1,
    location2,
    hashtags: hashtagsOf(item),
  }
}

/** The place that the two boxes say; untouched it stays as it is stored, also where it has more parts. */
function locationOf({ location1, location2 }: ItemFields, stored: ListedItem): string {
  const [first, second] = splitLocation(stored.location)
  const isUntouched = location1.trim() === first && location2.trim() === second
  return isUntouched ? (stored.location ?? '') : joinLocation(location1, location2)
}

/** The item with its changed fields, as a list would have it. */
export function withFields(item: ListedItem, fields: ItemFields): ListedItem {
  const { location1: _, location2: __, target, ...rest } = fields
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
 * The descriptive fields as the server wants them, none left out. Counts and prices are changed apart and stay as they are: an
 * order may be taking something in this very moment.
 */
export function savedFieldsOf(item: ListedItem) {
  const { location1: _, location2: __, hashtags, ...fields } = itemFieldsOf(item)
  return { ...fields, location: item.location ?? '', hashtags: hashtags.join(',') }
}
/** A picture travels with the fields that are stored: what is being typed has not been saved. */
export const pictureFieldsOf = (item: ListedItem) => ({
  productId: item.num,
  identifier: identifierOf(item),
  updateExisting: 'true',
  ...savedFieldsOf(item),
})
/** The name of an item's stored picture. */
export const identifierOf = ({ code, num }: ListedItem): string | number => code || num

export const isBoxed = ({ type }: ListedItem): boolean => type === '박스'

/** Counts that can be changed by hand, and the least that each can be. */
export const LEAST: Record<ItemCount, number> = {
  quantity: 0,
  pieces_per_box: 1,
  piece_quantity: 0,
  safety: 0,
}
export const countOf = (item: ListedItem, field: ItemCount): number => Math.trunc(Number(item[field])) || 0

/** What a count becomes when something is added or taken. What orders took too much of is made up for first. */
export function countAfter(item: ListedItem, field: ItemCount, change: number): number {
  const count = countOf(item, field)
  return Math.max(Math.min(count, LEAST[field]), count + change)
}
