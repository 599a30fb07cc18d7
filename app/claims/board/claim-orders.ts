import type { RentalListRow } from '@bridge/server'
import { onActivated, onDeactivated, shallowReactive, watch } from 'vue'
import {
  abortPrevious,
  ask,
  companyKey,
  createLimiter,
  failureReason,
  fetchAllPages,
  retryTogether,
  session,
  type AskOptions,
} from '@/core'
import { retryRecording } from '../run/accepted-claims'

const AT_ONCE = 8
const VISIBLE_ROWS = 10
/** Hundreds of responses a second must not cause as many renders. */
const SHOWN_EVERY_MS = 250
const DRAWN_MS = 50
const LONG_MS = 300

/**
 * All orders of one claim kind, with their claims. The server returns the claims of one order at a time. If a request fails,
 * the last known data stays.
 */
export function claimOrders<Claims, Row extends { id: number }>(how: {
  /** Name of the kind in requests. */
  type: 'diabetes' | 'assistance'
  /** Korean name. */
  name: string
  claims: (orderId: number, options: AskOptions) => Promise<Claims>
  rows: (orders: readonly RentalListRow[], known: ReadonlyMap<number, Claims>) => Row[]
}) {
  const state = shallowReactive({
    rows: [] as readonly Row[],
    /** Nothing can be shown yet. */
    isLoading: false,
    /** All orders are loaded, though not all of their claims. */
    isWhole: false,
    /** Highest order number before the last load. Orders above it are new to the user. */
    newestBefore: Infinity,
    /** Why the list is outdated or missing. */
    error: null as string | null,
    /** Orders whose claims are still to be read. */
    left: 0,
    /** Orders whose claims could not be read. */
    unread: 0,
    load,
    refresh,
    whole: () => loading,
    /** Resolves when the first rows are shown, or after `LONG_MS`. The rest of the page can wait for it. */
    begun: () => firstRows,
    change,
    /** For the setup of a page: reloads whenever the page is shown. */
    follow() {
      // Start the first request before the page is rendered.
      void load()
      isVisible = true
      onActivated(() => {
        if (!isVisible) void load()
        isVisible = true
      })
      // Thousands of requests would delay the next page. The user's return continues them.
      onDeactivated(() => {
        isVisible = false
        begin()
      })
    },
  })

  let loading: Promise<void> = Promise.resolve()
  let firstRows: Promise<void> = loading
  let orders: readonly RentalListRow[] = []
  const known = new Map<number, Claims>()
  const due = new Set<number>()
  const failed = new Set<number>()
  const begin = abortPrevious()
  let isVisible = false
  const reportRead = retryTogether(() => isVisible && load())
  const inTurn = createLimiter(AT_ONCE)

  watch(
    () => session.number,
    () => {
      begin()
      orders = []
      for (const kept of [known, due, failed]) kept.clear()
      Object.assign(state, {
        rows: [],
        error: null,
        isLoading: false,
        isWhole: false,
        newestBefore: Infinity,
        left: 0,
        unread: 0,
      })
    },
    { flush: 'sync' },
  )

  /** Reads the list, and the claims of the `changed` orders; by default those of all orders. */
  function load(changed?: readonly number[]): Promise<void> {
    firstRows = new Promise((resolveFirstRows) => {
      setTimeout(resolveFirstRows, LONG_MS)
      loading = read(begin(), resolveFirstRows, changed).finally(resolveFirstRows)
    })
    return loading
  }

  async function read(
    signal: AbortSignal,
    resolveFirstRows: () => void,
    changed?: readonly number[],
  ): Promise<void> {
    state.isLoading = !orders.length
    if (state.isWhole) state.newestBefore = orders.reduce((newest, { num }) => Math.max(newest, num), 0)
    for (const id of changed ?? []) due.add(id)
    const claims: Promise<unknown>[] = (changed ?? []).map((id) => readClaims(id, signal))
    /** Orders of the pages read so far; some pages are read again. */
    const seen = new Set<number>(changed)
    try {
      await retryRecording()
      const readPage = async (page: number, contentsSize: number) => {
        const params = {
          rentalSearch: '',
          payment_type: '',
          rental_type: '',
          type: how.type,
          page,
          contentsSize,
          startDate: '2000-01-01',
          endDate: '2099-12-31',
          companykey: companyKey(),
          delivery_status: null,
          rental_status: null,
          skipCount: false,
        }
        const reply = await ask('POST /getRentalList', { params }, { silent: true, signal })
        signal.throwIfAborted()
        const ids = reply.rentals.map(({ num }) => num).filter((id) => !seen.has(id))
        for (const id of ids) {
          seen.add(id)
          if (!changed || !known.has(id)) due.add(id)
        }
        return { reply, ids }
      }
      if (!orders.length) {
        // Complete the visible rows before other requests.
        const { reply, ids } = await readPage(1, VISIBLE_ROWS)
        orders = reply.rentals
        const visible = ids.map((id) => readClaims(id, signal))
        show()
        await Promise.all(visible)
        signal.throwIfAborted()
        show()
        // Let them render before hundreds of responses arrive.
        await new Promise((drawn) => setTimeout(drawn, DRAWN_MS))
        signal.throwIfAborted()
      }
      resolveFirstRows()
      const readWhole = async (page: number) => {
        const { reply, ids } = await readPage(page, 100)
        if (orders.length < reply.rentals.length) {
          orders = reply.rentals
          show()
        }
        claims.push(...ids.filter((id) => due.has(id)).map((id) => readClaims(id, signal)))
        const { rentals: rows, totalPages, totalItems } = reply
        return { rows, totalPages, totalItems }
      }
      orders = await fetchAllPages(readWhole, ({ num }) => num)
      // Deleted orders are neither pending nor failed.
      const listed = new Set(orders.map(({ num }) => num))
      for (const ids of [due, failed]) for (const id of ids) if (!listed.has(id)) ids.delete(id)
      state.error = null
      state.isWhole = true
      reportRead(true)
      show()
    } catch (error) {
      if (signal.aborted) return
      console.error(`${how.name} 청구 목록 조회 실패:`, (error as Error).message)
      state.error = failureReason(error, '잠시 후 다시 시도해주세요.')
      reportRead(false)
      state.isLoading = false
    }
    await Promise.all(claims)
    // Callers that wait for `whole` must find all rows.
    if (!signal.aborted) show()
  }

  /** Only the newest request for an order counts. */
  const asked = new Map<number, symbol>()

  /** Returns whether they are up to date. A failed request is retried once. */
  function readClaims(orderId: number, signal?: AbortSignal): Promise<boolean> {
    const [mine, user] = [Symbol('question'), session.number]
    asked.set(orderId, mine)
    const isOver = () => signal?.aborted || asked.get(orderId) !== mine || session.number !== user
    return inTurn(async () => {
      for (const isLast of [false, true]) {
        if (isOver()) return false
        try {
          const claims = await how.claims(orderId, { silent: true, signal })
          if (isOver()) return false
          known.set(orderId, claims)
          failed.delete(orderId)
          break
        } catch (error) {
          if (isOver()) return false
          if (isLast) failed.add(orderId)
          if (isLast) console.error(`${how.name} 청구 정보 조회 실패:`, orderId, (error as Error).message)
        }
      }
      due.delete(orderId)
      showSoon()
      return !failed.has(orderId)
    })
  }

  /** Reloads the claims of some orders; returns the orders that failed. */
  async function refresh(ids: readonly number[]): Promise<Set<number>> {
    const isRead = await Promise.all(ids.map((id) => readClaims(id)))
    show()
    return new Set(ids.filter((_, index) => !isRead[index]))
  }

  /** Applies a known change without a request. */
  function change(changed: (row: Row, claims: Claims) => Claims): void {
    for (const row of state.rows) {
      const claims = known.get(row.id)
      if (claims) known.set(row.id, changed(row, claims))
    }
    show()
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  function show(): void {
    clearTimeout(timer)
    timer = undefined
    const [left, unread] = [due.size, failed.size]
    Object.assign(state, { rows: how.rows(orders, known), isLoading: false, left, unread })
  }
  function showSoon(): void {
    timer ??= setTimeout(show, due.size ? SHOWN_EVERY_MS : 0)
  }

  return state
}

/** What a board shows of its orders. */
export type ClaimOrders<Row extends { id: number }> = Pick<
  ReturnType<typeof claimOrders<unknown, Row>>,
  'rows' | 'isLoading' | 'isWhole' | 'newestBefore' | 'error' | 'left' | 'unread' | 'load'
>
