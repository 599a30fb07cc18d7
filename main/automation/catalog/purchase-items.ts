import type { CatalogOrderItem } from '@bridge'

/** One order line with all fields. */
export type PurchaseOrderItem = Required<CatalogOrderItem>

/** Pages send one line or a list, each as a record or as a URL. Lines without a web address are dropped. */
export function purchaseItems(
  items: CatalogOrderItem | string | (CatalogOrderItem | string)[],
): PurchaseOrderItem[] {
  return [items]
    .flat()
    .map((item) => (typeof item === 'string' ? { url: item } : item))
    .filter((item) => typeof item?.url === 'string' && /^https?:\/\//i.test(item.url))
    .map(({ url, option, name, quantity, memo }) => ({
      url,
      option: String(option ?? ''),
      name: String(name ?? ''),
      quantity: Number(quantity) || 0,
      memo: String(memo ?? ''),
    }))
}

/** With a URL alone, the user wants to see the product, not to order it. */
export const isUrlOnly = ({ option, name, quantity, memo }: PurchaseOrderItem) =>
  !option && !name && !quantity && !memo
