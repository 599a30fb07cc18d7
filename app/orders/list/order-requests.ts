import { $apiUrls, $http, companyKey } from '@/core'
import type { DateSpan } from '@/core/date-text'
import type { OrderKind } from '../shared/order-kind'
import {
  toAsRows,
  toOrderRows,
  toReturnRows,
  type AsRow,
  type OrderListRow,
  type ReturnRow,
} from './order-row'

type Query = Record<string, unknown>
export interface ReadOptions {
  signal?: AbortSignal
  /** No dialog when the server does not answer. */
  silent?: boolean
}

async function read<Reply>(path: string, query: Query, options?: ReadOptions): Promise<Reply> {
  const params = { companykey: companyKey(), ...query }
  const { data } = await $http.get<Reply>(`${$apiUrls.corvanta}/${path}`, { params, ...options })
  return data
}

/** As far as orders can reach. */
export const WHOLE_TIME: DateSpan = { start: '1999-01-01', end: '2099-01-01' }

const closed = ({ start, end }: DateSpan): DateSpan => ({
  start: start || WHOLE_TIME.start,
  end: end || WHOLE_TIME.end,
})

/** A range as the list of orders takes it. */
export function rangeQuery(range: DateSpan): { sdate: string; edate: string } {
  const { start, end } = closed(range)
  return { sdate: start.replaceAll('-', ''), edate: end.replaceAll('-', '') }
}

/** What the server answers to a page of the list. */
export interface OrderPage {
  orders?: OrderListRow[]
  currentPage?: number
  totalPages?: number
  totalOrders?: number
  /** Its first number counts the orders of all kinds. */
  status_cnt?: number[]
}

export const readOrderPage = (query: Query, options?: ReadOptions) =>
  read<OrderPage>('orders', query, options)

/** When a whole range is read: rows of a request, and how many requests run side by side. */
const WHOLE_RANGE_PAGE = 100
const PAGES_AT_ONCE = 6

/** Every order that a query finds, each once, in the list's order. `onFirstPage` hears the first answer. */
export async function readAllOrders(
  query: Query,
  options: ReadOptions & { onFirstPage?: (page: OrderPage) => void } = {},
): Promise<OrderListRow[]> {
  const { onFirstPage, ...request } = options
  const readPage = (page: number) =>
    readOrderPage({ ...query, contentsSize: WHOLE_RANGE_PAGE, page }, request)
  const first = await readPage(1)
  onFirstPage?.(first)
  const orders = [...(first.orders ?? [])]
  let total = first.totalPages ?? 1
  for (let page = 2; page <= total; page += PAGES_AT_ONCE) {
    const batch = Array.from({ length: Math.min(PAGES_AT_ONCE, total - page + 1) }, (_, index) =>
      readPage(page + index),
    )
    for (const { orders: more = [], totalPages = total } of await Promise.all(batch)) {
      orders.push(...more)
      total = totalPages
    }
  }
  return toOrderRows(orders)
}

export async function countOrdersOf(
  kind: OrderKind,
  range: DateSpan,
  options?: ReadOptions,
): Promise<number> {
  const query = { ...rangeQuery(range), orderType: kind, contentsSize: 1 }
  return (await readOrderPage(query, options)).totalOrders ?? 0
}

/** The orders of all kinds; null when the server does not say. */
export async function countOrders(range: DateSpan, options?: ReadOptions): Promise<number | null> {
  type Counts = { success?: boolean; status_cnt?: number[] }
  const reply = await read<Counts>('orderStatusCounts', rangeQuery(range), options)
  return reply?.success ? (reply.status_cnt?.[0] ?? null) : null
}

interface Listed {
  success?: boolean
  data?: Record<string, any>[]
}

/** Returns and repairs come whole, not page by page. */
async function readRequests(path: string, range: DateSpan, search: Query, options?: ReadOptions) {
  const { start, end } = closed(range)
  const reply = await read<Listed>(path, { ...search, startDate: start, endDate: end }, options)
  if (!reply?.success) throw new Error(`${path} was refused`)
  return reply.data ?? []
}

export const readReturns = async (
  range: DateSpan,
  word: string,
  options?: ReadOptions,
): Promise<ReturnRow[]> =>
  toReturnRows(await readRequests('getReturnOrders', range, { returnSearch: word }, options))

export const readRepairs = async (range: DateSpan, word: string, options?: ReadOptions): Promise<AsRow[]> =>
  toAsRows(await readRequests('getAsOrders', range, { asSearch: word }, options))
