/*
 * Pairs ordered products with rows of a shop's delivery list, by product number or by similar
 * name, and merges each pair into one record. The ordered name and option come from the order, the
 * courier data and state from the row.
 */
import type { CatalogDelivery, MatchedDelivery } from '@bridge'
import type { PurchaseOrderItem } from './purchase-items'

/** The shop's product number in a product address. */
export const extractGoodsNo = (url: string): string =>
  /goodsNo=(\d+)/.exec(url)?.[1] ?? /\/goods\/(\d+)(?=[/?#]|$)/.exec(url)?.[1] ?? ''

function isSameProductName(a: string, b: string): boolean {
  const [one, other] = [a, b].map((name) => name.replace(/\s+/g, ' ').trim())
  // An empty string is part of every other, so without the check a nameless line would match the
  // first row.
  return Boolean(one && other) && (one.includes(other) || other.includes(one))
}

/** Finds the ordered products in the shop's order list. Products without a row are left out. */
export function matchDeliveriesToOrder(
  lines: PurchaseOrderItem[],
  deliveries: CatalogDelivery[],
): MatchedDelivery[] {
  return lines.flatMap((line) => {
    const goodsNo = extractGoodsNo(line.url)
    const row = deliveries.find(
      (delivery) =>
        (goodsNo && delivery.goodsNo === goodsNo) || isSameProductName(line.name, delivery.productName),
    )
    if (!row) return []
    // A row without a product number gets the one from the ordered address.
    return {
      orderedName: line.name,
      option: line.option,
      goodsNo: row.goodsNo || goodsNo,
      productName: row.productName,
      courier: row.courier,
      invoiceNo: row.invoiceNo,
      invoiceCompanySno: row.invoiceCompanySno ?? '',
      status: row.status,
      trackingLink: row.trackingLink,
    }
  })
}
