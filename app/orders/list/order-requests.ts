/*
 * Requests orders, returns, repairs and their counts for a date range. Rows pass through the
 * converters of `order-row`, which remove repeated numbers, while counts come straight from the
 * response. Open ends of a range are filled before every request, and the dates are then sent
 * either as bare digits or with hyphens, depending on the path. Errors are not caught here, so
 * they reach the caller.
 */
import type { OrderQuery, Reply } from '@bridge/server'
import { ask, fetchAllPages, type AskOptions } from '@/core'
import type { DateSpan } from '@/core/text/date-text'
import type { OrderKind } from '../shared/order-kind'
import {
  toAsRows,
  toOrderRows,
  toReturnRows,
  type AsRow,
  type OrderListRow,
  type ReturnRow,
} from './order-row'

/** Covers every order. */
export const WHOLE_TIME: DateSpan = { start: '1999-01-01', end: '2099-01-01' }

/**
 * An empty string counts as open too, hence `||`: an empty start with the end 2025-03-31 begins at
 * 1999-01-01.
 */
const fillOpenEnds = ({ start, end }: DateSpan): DateSpan => ({
  start: start || WHOLE_TIME.start,
  end: end || WHOLE_TIME.end,
})

/** The range as query parameters. */
export function rangeQuery(range: DateSpan): { sdate: string; edate: string } {
  const { start, end } = fillOpenEnds(range)
  // 2025-03-01 becomes 20250301.
  return { sdate: start.replaceAll('-', ''), edate: end.replaceAll('-', '') }
}

type OrderPage = Reply<'GET /orders'>

const WHOLE_RANGE_PAGE = 100

/** All orders of a query, each once. `onFirstPage` receives the latest response for the first page. */
export async function readAllOrders(
  query: OrderQuery,
  options: AskOptions & { onFirstPage?: (page: OrderPage) => void } = {},
): Promise<OrderListRow[]> {
  const { onFirstPage, ...request } = options
  const orders = await fetchAllPages(
    async (page) => {
      // Page and size come after the query, so they override any values in it.
      const reply = await ask('GET /orders', { ...query, contentsSize: WHOLE_RANGE_PAGE, page }, request)
      if (page === 1) onFirstPage?.(reply)
      return { rows: reply.orders, totalPages: reply.totalPages, totalItems: reply.totalOrders }
    },
    ({ num }) => num,
  )
  return toOrderRows(orders)
}

export async function countOrdersOf(kind: OrderKind, range: DateSpan, options?: AskOptions): Promise<number> {
  // Only the total is needed, so a single row is requested. A missing total counts as 0.
  const query = { ...rangeQuery(range), orderType: kind, contentsSize: 1 }
  return (await ask('GET /orders', query, options)).totalOrders ?? 0
}

/** Number of orders of all kinds; null if the response lacks it. */
export async function countOrders(range: DateSpan, options?: AskOptions): Promise<number | null> {
  return (await ask('GET /orderStatusCounts', rangeQuery(range), options)).status_cnt[0] ?? null
}

/**
 * Returns and repairs take the dates under other names and with their hyphens.
 */
const daysOf = (range: DateSpan) => {
  const { start, end } = fillOpenEnds(range)
  return { startDate: start, endDate: end }
}

/** The server sends all returns and repairs at once, not by page. */
export async function readReturns(range: DateSpan, word: string, options?: AskOptions): Promise<ReturnRow[]> {
  return toReturnRows(
    (await ask('GET /getReturnOrders', { ...daysOf(range), returnSearch: word }, options)).data,
  )
}

export async function readRepairs(range: DateSpan, word: string, options?: AskOptions): Promise<AsRow[]> {
  return toAsRows((await ask('GET /getAsOrders', { ...daysOf(range), asSearch: word }, options)).data)
}
