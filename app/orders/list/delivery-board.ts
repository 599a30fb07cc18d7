/*
 * Arranges orders into sections by delivery method and cuts a section into pages of cards.
 * deliverySections builds the sections; sectionPages and cardsOfPage then work on one of them with
 * the same page size.
 */
import { DELIVERY_METHODS } from '@/core'
import { numberOf } from '@/core/order/order-record'
import type { OrderListRow } from './order-row'

interface DeliverySection {
  code: number
  label: string
  orders: OrderListRow[]
}

const CARDS_PER_PAGE = 7

const unassigned = { code: -1, label: '미지정' }

/** Groups orders by delivery method. Omits methods without an order. */
export function deliverySections(orders: readonly OrderListRow[]): DeliverySection[] {
  const sections = new Map(
    [...DELIVERY_METHODS, unassigned].map(({ code, label }) => [
      code,
      { code, label, orders: [] as OrderListRow[] },
    ]),
  )
  for (const row of orders) {
    // A method without a section of its own falls to the unassigned one, which the map was built
    // with.
    const section = sections.get(numberOf(row.delivery_method)) ?? sections.get(unassigned.code)!
    section.orders.push(row)
  }
  return [...sections.values()].filter((section) => section.orders.length)
}

/**
 * At least 1, even without orders; 8 orders give 2 pages.
 */
export const sectionPages = (section: DeliverySection): number =>
  Math.max(1, Math.ceil(section.orders.length / CARDS_PER_PAGE))

/**
 * Pages count from 1, so page 2 takes indexes 7 to 13.
 */
export const cardsOfPage = (section: DeliverySection, page: number): OrderListRow[] =>
  section.orders.slice((page - 1) * CARDS_PER_PAGE, page * CARDS_PER_PAGE)
