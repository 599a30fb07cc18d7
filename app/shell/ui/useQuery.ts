import { onScopeDispose, reactive, shallowRef } from 'vue'
import { abortPrevious, failureReason, onPageEvents, retryTogether } from '@/core'
import type { ListRequest } from './useList'

export interface Query<Found> {
  /** The last result; null until loaded. */
  readonly data: Found | null
  /**
   * Loading or error state to show instead; null once loaded: `<StateBlock v-if="firm.state" v-bind="firm.state" />`.
   */
  readonly state:
    { state: 'loading' } | { state: 'error'; text: string; hint: string; onRetry: () => void } | null
  /** Reads again. Keeps the data if that fails. */
  reload(): Promise<void>
  /** Reads again after a change. A failure replaces the outdated data by the error. */
  renew(): Promise<void>
}

/** Reads data that is neither a list nor a form. `fault` is the error text; the state adds the reason. */
export function useQuery<Found>(
  read: (request: ListRequest) => Promise<Found>,
  fault = '불러오지 못했습니다.',
): Query<Found> {
  const data = shallowRef<Found | null>(null)
  const state = shallowRef<Query<Found>['state']>(null)
  let isOutdated = true

  const reportRead = retryTogether(reload)
  const start = abortPrevious()
  onScopeDispose(() => void start())
  onPageEvents({ 'background-work-done': reload })

  async function reload(): Promise<void> {
    const signal = start()
    if (data.value === null) state.value = { state: 'loading' }
    try {
      const answer = await read({ signal, silent: true })
      if (signal.aborted) return
      data.value = answer
      state.value = null
      isOutdated = false
      reportRead(true)
    } catch (error) {
      if (signal.aborted) return
      console.error(fault, (error as Error).message)
      if (isOutdated) {
        data.value = null
        state.value = {
          state: 'error',
          text: fault,
          hint: failureReason(error, ''),
          onRetry: () => void reload(),
        }
      }
      reportRead(false)
    }
  }
  void reload()

  return reactive({
    data,
    state,
    reload,
    renew() {
      isOutdated = true
      return reload()
    },
  }) as unknown as Query<Found>
}
