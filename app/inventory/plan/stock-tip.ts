/*
 * Builds the text of a stock tip from the drawing and the stock counts by location code. A whole
 * shelf gets totals and items marked with their location, a single cell or location its plain
 * items.
 */
import type { DrawingNode, LocationStockSummary } from '@bridge/server'
import { $format } from '@/core'
import { isLocation, isShelf } from './drawing'

export interface StockTipContent {
  title: string
  items: { name: string; quantity: number }[]
}

/** The stock of a location, a cell or a whole shelf; null if there is none. */
export function stockTip(
  node: DrawingNode,
  cell: string | undefined,
  stock: Record<string, LocationStockSummary>,
): StockTipContent | null {
  if (isShelf(node) && cell === undefined) {
    // Codes without a stock entry are dropped here, so the lookups below can't fail.
    const held = Object.values(node.cellMap).filter((code) => stock[code])
    const items = held.flatMap((code) =>
      stock[code].items.map(({ name, quantity }) => ({ name: `[${code}] ${name}`, quantity })),
    )
    const sum = (field: 'itemCount' | 'stockCount') =>
      held.reduce((total, code) => total + stock[code][field], 0)
    const title = `${node.shelfName} (총 ${sum('itemCount')}품목, ${$format.price(sum('stockCount'))}개)`
    return items.length ? { title, items } : null
  }
  // A shelf without a cell has already returned, so `cell` is set here.
  const code = isShelf(node) ? node.cellMap[cell!] : isLocation(node) ? node.location : ''
  const { items = [], itemCount } = stock[code] ?? {}
  return items.length ? { title: `${code} (${itemCount}품목)`, items } : null
}
