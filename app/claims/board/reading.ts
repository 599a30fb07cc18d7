import { reactive } from 'vue'
import { abortPrevious, failureReason, type AskOptions } from '@/core'

/** Data that is reloaded whenever another order is selected. */
export interface Reading<Value> {
  phase: 'loading' | 'error' | 'read'
  value: Value
  /** Why it could not be read. */
  reason: string
  load(): Promise<void>
}

export function reading<Value>(what: string, empty: Value, read: (options: AskOptions) => Promise<Value>) {
  const begin = abortPrevious()
  const state = reactive({ phase: 'loading', value: empty, reason: '', load }) as Reading<Value>
  async function load() {
    const signal = begin()
    // The last order's value must not appear under the next one.
    Object.assign(state, { phase: 'loading', value: empty })
    try {
      const value = await read({ silent: true, signal })
      if (!signal.aborted) Object.assign(state, { value, phase: 'read' })
    } catch (error) {
      if (signal.aborted) return
      console.error(`${what} 조회 실패:`, (error as Error).message)
      Object.assign(state, { phase: 'error', reason: failureReason(error, '') })
    }
  }
  return state
}
