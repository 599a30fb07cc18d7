import { isSameItem, isCollected, type Item, type OrderLine } from '@/core/order/line'
import { getCatalogSourceLabel } from './catalog-item'

/** An order contains lines of one source and, as a rule, of one trade. */

export const OWN_STOCK = 'warehouse'

export const getSourceLabel = (source: string): string =>
  source === OWN_STOCK ? '내 창고' : getCatalogSourceLabel(source)

const sourceOf = ({ item }: OrderLine): string => item.shop?.key ?? OWN_STOCK

/** The trade that all lines share; empty if they differ or there are none. */
function sharedTrade(lines: readonly OrderLine[]): string {
  const trades = new Set(lines.map(({ trade }) => trade))
  return trades.size === 1 ? [...trades][0] : ''
}

/** The reason why an item of this source cannot be added; null if it can. */
export function sourceConflict(lines: readonly OrderLine[], source: string): string | null {
  if (!lines.length || sourceOf(lines[0]) === source) return null
  return `현재 주문에는 ${getSourceLabel(sourceOf(lines[0]))} 품목만 추가할 수 있습니다.`
}

export function tradeConflict(lines: readonly OrderLine[], trade: string): string | null {
  const shared = sharedTrade(lines)
  return shared && shared !== trade ? `현재 주문에는 ${shared} 제품만 추가할 수 있습니다.` : null
}

/** The line whose quantity a repeated pick raises; none in an order of mixed trades. */
export const lineToRaise = (lines: readonly OrderLine[], item: Item, trade: string): OrderLine | undefined =>
  sharedTrade(lines)
    ? lines.find((line) => !isCollected(line) && line.trade === trade && isSameItem(line.item, item))
    : undefined
