import type { OrderKind } from '../shared/order-kind'

/** The numbers must not change, because they are stored for the next program start. */
export const Tab = {
  all: 0,
  oxygen: 1,
  diabetes: 2,
  assistance: 3,
  returns: 5,
  repairs: 6,
  delivery: 7,
} as const
export type OrderTab = (typeof Tab)[keyof typeof Tab]

/** The kind of orders in the table, '' for all; null for returns, repairs and the delivery board. */
export function kindOfTab(tab: OrderTab): OrderKind | '' | null {
  const kinds: Partial<Record<OrderTab, OrderKind | ''>> = {
    [Tab.all]: '',
    [Tab.oxygen]: 'oxygen',
    [Tab.diabetes]: 'diabetes',
    [Tab.assistance]: 'assistance',
  }
  return kinds[tab] ?? null
}
