import { comparePeople } from '@bridge/imports/person'
import { normalizeNameTag } from '@/core/order/name-tag'
import type { OrderListRow } from '../order-row'
import { customerName, listedConcentrators, typesOf, type Concentrator } from './concentrators'

/** Orders of one customer that together contain a home and a portable concentrator. */
export interface MergeGroup {
  name: string
  orders: MergeOrder[]
}

interface MergeOrder {
  order: OrderListRow
  units: Concentrator[]
  /** Documents were issued for the order itself. It can only be the one that stays. */
  hasDocuments?: boolean
}

export interface MergeRequest {
  targetOrderId: number
  sourceOrderIds: number[]
  /** For messages only. */
  name: string
}

/** Whether two orders under one name belong to different people, by their numbers, phones or name tags. */
function differ({ order: one }: MergeOrder, { order: other }: MergeOrder): boolean {
  const [tag, otherTag] = [one, other].map((order) => normalizeNameTag(order.name_tag))
  const [person, otherPerson] = [one, other].map(({ number, phone1, phone2 }) => ({
    name: '-',
    number,
    phone1,
    phone2,
  }))
  return Boolean(tag && otherTag && tag !== otherTag) || comparePeople(person, otherPerson) === 'different'
}

/** Groups orders of one name by customer. Omits an order that could belong to two people. */
function groupByCustomer(namesakes: MergeOrder[]): MergeOrder[][] {
  const customers: MergeOrder[][] = []
  for (const order of namesakes) {
    const alike = namesakes.filter((other) => !differ(order, other))
    if (alike.some((one) => alike.some((other) => differ(one, other)))) continue
    const own = customers.find(([first]) => !differ(first, order))
    if (own) own.push(order)
    else customers.push([order])
  }
  return customers
}

export function toMergeGroups(rows: readonly OrderListRow[]): MergeGroup[] {
  const byName = new Map<string, MergeOrder[]>()
  for (const order of rows) {
    const [name, units] = [customerName(order), listedConcentrators(order)]
    if (name && units.length) byName.set(name, [...(byName.get(name) ?? []), { order, units }])
  }
  return [...byName].flatMap(([name, namesakes]) =>
    groupByCustomer(namesakes)
      .filter((orders) => {
        const types = typesOf(orders.flatMap(({ units }) => units))
        return orders.length > 1 && types.includes('가정용') && types.includes('휴대용')
      })
      .map((orders) => ({ name, orders })),
  )
}
