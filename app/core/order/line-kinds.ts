import { SHOPS, type ShopKey } from '@bridge/index'
import { hasConcentrator, type ItemNames } from './oxygen-items'
import type { Item, OrderLine } from './line'
import type { RentalType } from './order-record'
import { sensorProductIn } from './sensor-products'

/** Classifies items in the same way for all screens. */

type CatalogSite = ShopKey
export const CATALOG_SITE_LABELS: Record<CatalogSite, string> = SHOPS
export const CATALOG_SITES = Object.keys(SHOPS) as CatalogSite[]
export const isCatalogSite = (key: unknown): key is CatalogSite => CATALOG_SITES.includes(key as CatalogSite)

export const isRental = ({ trade }: Pick<OrderLine, 'trade'>): boolean => trade === '대여'

/** Only this exact category opens the diabetes panel of the order form. */
export const opensDiabetesPanel = ({ category }: Item): boolean => category === '당뇨용품'

export const isDiabetesItem = ({ from, category, subcategory, kind, name }: Item): boolean =>
  category.startsWith('당뇨용품') ||
  subcategory === '당뇨용품' ||
  kind.includes('당뇨용품') ||
  name.includes('당뇨') ||
  (from === 'insured' && category.includes('당뇨'))

const isAssistiveItem = ({ subcategory, kind }: Item): boolean =>
  subcategory === '보조기기' || /보조기기|지팡이|목발|워커/.test(kind)

/** Categories, name and model as one text to search. */
export const wordsOf = ({ category, subcategory, kind, name, model }: Required<ItemNames>): string =>
  [category, subcategory, kind, name, model].join(' ')

/** Continuous glucose monitoring sensors, not those of oximeters. Some are registered only by product name. */
export function isSensor(item: Required<ItemNames>): boolean {
  const words = wordsOf(item)
  return (/연속혈당|센서/.test(words) && !/산소\s*포화/.test(words)) || sensorProductIn(words) !== null
}

export const isInsulinItem = ({ category, subcategory, name }: Item): boolean =>
  [category, subcategory, name].some((text) => text.includes('인슐린관련용품'))

/** Diabetes consumables and sensors, which the support calculation includes. */
export const isDiabetesSupply = (item: Item): boolean =>
  isDiabetesItem(item) || item.subcategory.includes('연속혈당측정용')

/** The order type: oxygen if a concentrator is rented, otherwise that of the first line that has one. */
export function kindOfLines(lines: readonly OrderLine[]): RentalType {
  if (hasConcentrator(lines)) return 'o'
  for (const { item } of lines) {
    if (isDiabetesItem(item)) return 'd'
    if (isAssistiveItem(item)) return 'a'
  }
  return ''
}
