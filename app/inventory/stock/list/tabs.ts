import { SHOPS, type ShopKey } from '@bridge/index'

/** Tabs for the company's stock, followed by tabs for supplier shops. */
export const STOCK_TABS = [
  { key: 'purchase', label: '전체' },
  { key: 'diabetes', label: '당뇨용품' },
  { key: 'oxygen', label: '산소발생기' },
  { key: 'assist', label: '보조기기' },
] as const
export type StockTab = (typeof STOCK_TABS)[number]['key']
export const SHOP_TABS = [
  { key: 'himedi', label: SHOPS.haimedi },
  { key: 'eroum', label: SHOPS.eroum },
  { key: 'kaha', label: SHOPS.kaha },
  { key: 'medall', label: SHOPS.medall },
] as const
export type ShopTab = (typeof SHOP_TABS)[number]['key']

export const isShopTab = (tab: StockTab | ShopTab): tab is ShopTab => SHOP_TABS.some(({ key }) => key === tab)
export const shopOfTab = (tab: ShopTab): ShopKey => (tab === 'himedi' ? 'haimedi' : tab)

export const ASSISTIVE = '보조기기'
const TAB_CATEGORIES: Record<StockTab, string> = {
  purchase: '',
  diabetes: '당뇨용품',
  oxygen: '호흡(석션용품)',
  assist: ASSISTIVE,
}
/** Categories with their own tab are not offered as chips. */
export const TABBED_CATEGORIES = [ASSISTIVE, TAB_CATEGORIES.diabetes]

/** The active filters; "" for none. */
export interface StockFilter {
  tab: StockTab
  category: string
  /** A subcategory of assistive devices. */
  subcategory: string
  location: string
}

/** The categories to request for the list and for bulk edits. */
export const requestedCategories = ({ tab, category, subcategory }: Omit<StockFilter, 'location'>) => ({
  category: category || TAB_CATEGORIES[tab],
  subcategory: tab === 'oxygen' ? '산소발생기' : subcategory,
})
