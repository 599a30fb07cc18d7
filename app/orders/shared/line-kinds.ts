import { SHOPS, type ShopKey } from '@bridge/index'
import { CATALOG_MIN_ID, numberOf, textOf, type OrderLineDraft } from './order-record'

/** What kind of thing a line is. Every screen asks here, so that all agree. */
type Line = Partial<OrderLineDraft>

export type CatalogSite = ShopKey
export const CATALOG_SITE_LABELS: Record<CatalogSite, string> = SHOPS
export const CATALOG_SITES = Object.keys(SHOPS) as CatalogSite[]
export const isCatalogSite = (key: unknown): key is CatalogSite => CATALOG_SITES.includes(key as CatalogSite)

/** The trade of a line: the one chosen for it, else the only one that its item allows. */
export const tradeOf = (line: Line): string => line.selected_target || line.target || ''

export const isCatalogRow = (line: Line): boolean =>
  Boolean(line.isCatalogItem || line.catalog_product_id) || numberOf(line.num) >= CATALOG_MIN_ID

/** A line that can be ordered at a supplier shop. */
export const isPurchasable = (line: Line): boolean => isCatalogRow(line) || isCatalogSite(line.source)

export const isRentalLine = (line: Line): boolean => Boolean(line.rental_id) || tradeOf(line) === '대여'

/** An oxygen concentrator: every unit of it is a line of its own. */
export const isOxygenDeviceLine = (line: Line): boolean =>
  textOf(line.name1).includes('산소발생기') ||
  textOf(line.name).includes('산소발생기') ||
  textOf(line.name0).includes('호흡(석션용품)')

/** Shows the oxygen dates of the order form. */
export const isOxygenGenerator = (line: Line): boolean =>
  line.name1 === '산소발생기' || line.name === '산소발생기'

/** Shows the diabetes panel of the order form: this one category, to the letter. */
export const opensDiabetesPanel = (line: Line): boolean => line.name0 === '당뇨용품'

export const isDiabetesLine = (line: Line): boolean =>
  textOf(line.name0).startsWith('당뇨용품') ||
  line.name1 === '당뇨용품' ||
  textOf(line.name).includes('당뇨용품') ||
  textOf(line.name2).includes('당뇨') ||
  textOf(line.pitem).includes('당뇨')

const nameHas = (line: Line, ...words: string[]) => words.some((word) => textOf(line.name).includes(word))

/** Anything for oxygen therapy, the concentrators and what goes with them. */
export const isOxygenLine = (line: Line): boolean => line.name1 === '산소발생기' || nameHas(line, '산소')

export const isAssistiveLine = (line: Line): boolean =>
  line.name1 === '보조기기' || nameHas(line, '보조기기', '지팡이', '목발', '워커')

/** The item's own name. A stored line of the own stock bears its category in `name`. */
export const itemNameOf = (line: Line): string => line.name2 || line.name3 || line.name || ''

/** All that a line calls itself, in one text to search. */
export const wordsOf = (line: Line): string =>
  [line.name0, line.name1, line.name, line.name2, line.name3, line.name4, line.pname, line.pitem]
    .filter(Boolean)
    .join(' ')

/** Continuous glucose monitoring sensors. */
export const isSensorLine = (line: Line): boolean => /연속혈당|센서/.test(wordsOf(line))

export const isInsulinLine = (line: Line): boolean =>
  [line.name1, line.pitem, line.pname].filter(Boolean).join(' ').includes('인슐린관련용품')

/** Diabetes consumables and their sensors: what the support calculation counts. */
export const isDiabetesSupplyLine = (line: Line): boolean =>
  isDiabetesLine(line) || textOf(line.name1).includes('연속혈당측정용')
