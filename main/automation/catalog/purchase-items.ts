import type { CatalogOrderItem } from '@bridge'

/** One line to order, complete. */
export type PurchaseOrderItem = Required<CatalogOrderItem>

/** The lines as the pages send them: one or a list, each a record or a bare address. Only web addresses remain. */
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

/** A line that says nothing but where the product is: the user wants to look at it, not to order it. */
export const isBareAddress = ({ option, name, quantity, memo }: PurchaseOrderItem) =>
  !option && !name && !quantity && !memo
