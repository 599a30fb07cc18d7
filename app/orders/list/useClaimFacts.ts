import { onActivated, onDeactivated, onScopeDispose, shallowReactive, watch } from 'vue'
import { abortPrevious, afterPaint, ask, isCanceled } from '@/core'
import { orderKind } from '../shared/order-kind'
import { claimFactsOf, claimStateOf, needsFacts, type ClaimFacts } from './claim-status'
import type { OrderListRow } from './order-row'

/** Number of parallel requests. */
const AT_ONCE = 6
/** Colleagues change claims, too, so their data is reloaded after this time. */
const FRESH_FOR_MS = 5 * 60_000

interface Known {
  facts: ClaimFacts | null
  /** The state of the claim at that time. Another state means new records. */
  state: string
  readAt: number
}

/**
 * Loads and caches data from the claim records of the listed orders. Each order needs its own request, so only rows that
 * show the data are loaded, a few at a time. Loading stops when the rows change.
 */
export function useClaimFacts(rows: () => readonly OrderListRow[]) {
  const known = shallowReactive(new Map<number, Known>())
  const start = abortPrevious()

  const isFresh = (order: OrderListRow) => {
    const entry = known.get(order.num)
    return !!entry && entry.state === claimStateOf(order) && Date.now() - entry.readAt < FRESH_FOR_MS
  }

  async function read(order: OrderListRow, signal: AbortSignal): Promise<void> {
    const kind = orderKind(order) === 'diabetes' ? 'diabetes' : 'oxygen'
    let facts: ClaimFacts | null = null
    try {
      const claims = { orderId: order.num }
      const { data } = await ask(`GET /${kind}ClaimData/:orderId`, claims, { signal, silent: true })
      facts = claimFactsOf(kind, data)
    } catch (error) {
      if (isCanceled(error)) return
      console.error(`청구 정보 조회 실패 (${order.num}):`, (error as Error).message)
    }
    known.set(order.num, { facts, state: claimStateOf(order), readAt: Date.now() })
  }

  async function load(): Promise<void> {
    const signal = start()
    await afterPaint()
    const waiting = rows().filter((order) => needsFacts(order) && !isFresh(order))
    const work = async () => {
      for (let order; !signal.aborted && (order = waiting.shift());) await read(order, signal)
    }
    await Promise.all(Array.from({ length: AT_ONCE }, work))
  }

  watch(rows, load, { immediate: true, flush: 'post' })
  onActivated(load)
  onDeactivated(start)
  onScopeDispose(start)

  return {
    factsOf: (order: OrderListRow) => known.get(order.num)?.facts,
    /** Reloads the data of one order, or of all, with the next load. Until then the old data is shown. */
    markStale(num?: number) {
      for (const [order, entry] of known) if (num === undefined || order === num) entry.readAt = 0
    },
  }
}

export type ClaimFactsOf = ReturnType<typeof useClaimFacts>['factsOf']
