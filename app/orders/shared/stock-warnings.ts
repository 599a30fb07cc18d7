/*
 * Turns the stock shortages reported for saved orders into one warning toast. `mergeStockWarnings`
 * first combines the entries of several orders by product, and `showStockWarnings` builds the text
 * and shows it, if there is any.
 */
import type { StockWarning } from '@bridge/server'
import { $toast } from '@/core'
import { numberOf } from '@/core/order/order-record'

/** Message about products of a saved order that exceed the stock. */
export function buildStockWarningMessage(warnings: unknown): { title: string; description: string } | null {
  if (!Array.isArray(warnings) || warnings.length === 0) return null
  const lines = (warnings as StockWarning[]).map((warning) => {
    const label = warning.productName || `품목 ${warning.productId}`
    // A stock below zero counts as none: with -2 in stock and 5 ordered, 5 are short, not 7.
    const before = Math.max(0, numberOf(warning.before))
    const stock = before > 0 ? `재고 ${before}개` : '재고 없음'
    return `${label} ${numberOf(warning.requested) - before}개 부족 (${stock} · 주문 ${warning.requested}개)`
  })
  return {
    title:
      warnings.length > 1
        ? `재고가 부족한 품목이 ${warnings.length}개 있어요`
        : '재고가 부족한 품목이 있어요',
    description: [...lines, '입고되면 재고 관리에서 수량을 맞춰 주세요.'].join('\n'),
  }
}

/** One entry per product, for the shortages of many orders saved in one go. */
export function mergeStockWarnings(warnings: StockWarning[] = []): StockWarning[] {
  // Keeps `before` of the first entry, the stock ahead of all these orders, and adds up
  // `requested`. With 3 in stock, orders of 5 and 4 give 9 requested and 6 short. The spread
  // leaves the caller's objects unchanged.
  const merged = new Map<StockWarning['productId'], StockWarning>()
  for (const warning of warnings) {
    const first = merged.get(warning.productId)
    merged.set(
      warning.productId,
      first ? { ...first, requested: first.requested + warning.requested, after: warning.after } : warning,
    )
  }
  return [...merged.values()]
}

/**
 * Returns whether a warning was shown.
 */
export function showStockWarnings(warnings: unknown): boolean {
  const message = buildStockWarningMessage(warnings)
  if (message) $toast.warning(message.title, message.description)
  return message !== null
}
