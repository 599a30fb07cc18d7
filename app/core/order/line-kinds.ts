import { SHOPS, type ShopKey } from '@bridge/index'
import type { Item, OrderLine } from './line'
import type { RentalType } from './order-record'

/** What kind of thing an item is. Every screen asks here, so that all agree. */

type CatalogSite = ShopKey
export const CATALOG_SITE_LABELS: Record<CatalogSite, string> = SHOPS
export const CATALOG_SITES = Object.keys(SHOPS) as CatalogSite[]
export const isCatalogSite = (key: unknown): key is CatalogSite => CATALOG_SITES.includes(key as CatalogSite)

export const isRental = ({ trade }: Pick<OrderLine, 'trade'>): boolean => trade === '대여'

/** An oxygen concentrator, or what belongs to one: asked for among the rented devices before it is ordered. */
export const isOxygenDevice = ({ category, subcategory, kind }: Item): boolean =>
  category.includes('호흡(석션용품)') || [subcategory, kind].some((text) => text.includes('산소발생기'))

/** Shows the oxygen dates of the order form. */
export const isOxygenGenerator = ({ subcategory, kind }: Item): boolean =>
  subcategory === '산소발생기' || kind === '산소발생기'

/** Shows the diabetes panel of the order form: this one category, to the letter. */
export const opensDiabetesPanel = ({ category }: Item): boolean => category === '당뇨용품'

export const isDiabetesItem = ({ from, category, subcategory, kind, name }: Item): boolean =>
  category.startsWith('당뇨용품') ||
  subcategory === '당뇨용품' ||
  kind.includes('당뇨용품') ||
  name.includes('당뇨') ||
  (from === 'insured' && category.includes('당뇨'))

/** Anything for oxygen therapy, the concentrators and what goes with them. */
export const isOxygenItem = ({ subcategory, kind }: Item): boolean =>
  subcategory === '산소발생기' || kind.includes('산소')

const isAssistiveItem = ({ subcategory, kind }: Item): boolean =>
  subcategory === '보조기기' || /보조기기|지팡이|목발|워커/.test(kind)

/** All that an item calls itself, in one text to search. */
export const wordsOf = ({ category, subcategory, kind, name, model }: Item): string =>
  [category, subcategory, kind, name, model].join(' ')

/** Continuous glucose monitoring sensors. */
export const isSensor = (item: Item): boolean => /연속혈당|센서/.test(wordsOf(item))

export const isInsulinItem = ({ category, subcategory, name }: Item): boolean =>
  [category, subcategory, name].some((text) => text.includes('인슐린관련용품'))

/** Diabetes consumables and their sensors: what the support calculation counts. */
export const isDiabetesSupply = (item: Item): boolean =>
  isDiabetesItem(item) || item.subcategory.includes('연속혈당측정용')

/** The kind of order that lines make: the first of them that is of one decides. */
export function kindOfLines(lines: readonly OrderLine[]): RentalType {
  for (const { item } of lines) {
    if (isOxygenItem(item)) return 'o'
    if (isDiabetesItem(item)) return 'd'
    if (isAssistiveItem(item)) return 'a'
  }
  return ''
}
