import type { Reply, ScannedItem } from '@bridge/server'
import { textOf } from '@/core/order/order-record'

export const nameOfMatch = ({ name, name2, name3 }: ScannedItem): string => textOf(name3 || name2 || name)

/** The reply holds a list of products, a single one, or none. */
export const matchesOf = (data: Reply<'POST /ProductCodeMapping'>['data']): ScannedItem[] =>
  data?.products ?? (data ? [data] : [])
