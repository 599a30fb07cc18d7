import { onScopeDispose, reactive, shallowRef } from 'vue'
import { abortPrevious, failureReason, retryTogether } from '@/core'
import type { ListRequest } from './useList'

export interface Query<Found> {
  /** As it was read last; null until then. */
  readonly data: Found | null
  /** What is said in its place; null as soon as it is known: `<StateBlock v-if="firm.state" v-bind="firm.state" />`. */
  readonly state:
    { state: 'loading' } | { state: 'error'; text: string; hint: string; onRetry: () => void } | null
  /** Reads again. What stands there stays if that fails. */
  reload(): Promise<void>
  /** The same after a change: what stands there is known to be old, and goes if that fails. */
  renew(): Promise<void>
}

/** What a card or a window shows that is neither a list nor a form. `fault` says that it could not be read, the state why. */
export function useQuery<Found>(
  read: (request: ListRequest) => Promise<Found>,
  fault = '불러오지 못했습니다.',
): Query<Found> {
  const data = shallowRef<Found | null>(null)
  const state = shallowRef<Query<Found>['state']>(null)
  let isOld = true

  const tellRead = retryTogether(reload)
  const start = abortPrevious()
  onScopeDispose(() => void start())

  async function reload(): Promise<void> {
    const signal = start()
    if (data.value === null) state.value = { state: 'loading' }
    try {
      const answer = await read({ signal, silent: true })
      if (signal.aborted) return
      data.value = answer
      state.value = null
      isOld = false
      tellRead(true)
    } catch (error) {
      if (signal.aborted) return
      console.error(fault, (error as Error).message)
      if (isOld) {
        data.value = null
        state.value = {
          state: 'error',
          text: fault,
          hint: failureReason(error, ''),
          onRetry: () => void reload(),
        }
      }
      tellRead(false)
    }
  }
  void reload()

  return reactive({
    data,
    state,
    reload,
    renew() {
      isOld = true
      return reload()
    },
  }) as unknown as Query<Found>
}
