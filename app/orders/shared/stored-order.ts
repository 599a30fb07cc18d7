import type { StoredLine } from '@bridge/server'
import { ask } from '@/core'
import { numberOf, textOf } from './order-record'

/** An order as it was sent; the parts by which it is found again. */
export interface SentOrder {
  orderdate: string | null
  name: string
  number: string
  phone1: string
  comment: string
  rental_type: string
  member_id: unknown
  products: { quantity: number; buyprice: number | null; rentprice: number | null }[]
}

/** Orders of which this page knows that they were stored: none of them is the one without an answer. */
const known = new Set<number>()
export const noteStoredOrder = (num: unknown) => void known.add(Number(num))

/** A memo may come back with other line ends. */
const plainText = (text: unknown) => textOf(text).replace(/\s+/g, ' ')

const linesOf = (products: Pick<StoredLine, 'quantity' | 'buyprice' | 'rentprice'>[]): string =>
  products
    .map((line) => [line.quantity, line.buyprice, line.rentprice].map(numberOf).join())
    .sort()
    .join(' ')

/**
 * Looks for an order that was sent and never answered: the same customer, day, lines and memo. Answers its number, or
 * null when it has not arrived. Rejects when the server cannot say.
 */
export async function findStoredOrder(sent: SentOrder): Promise<number | null> {
  const day = textOf(sent.orderdate).replaceAll('-', '')
  const { orders } = await ask('GET /orders', {
    search: sent.number || sent.phone1 || sent.name,
    ...(day ? { sdate: day, edate: day } : {}),
    ...{ page: 1, contentsSize: 100 },
  })
  const candidates = orders
    .filter((row) => !known.has(Number(row.num)))
    .filter((row) => textOf(row.order_name ?? row.name) === sent.name.trim())
    .sort((one, other) => other.num - one.num)
  for (const { num } of candidates) {
    const { order, products } = await ask('GET /orderDetail/:id', { id: num })
    const isIt =
      textOf(order.number) === textOf(sent.number) &&
      textOf(order.rental_type) === sent.rental_type &&
      plainText(order.comment) === plainText(sent.comment) &&
      (order.member_id ?? sent.member_id) === sent.member_id &&
      linesOf(products) === linesOf(sent.products)
    if (isIt) return Number(num)
  }
  return null
}
