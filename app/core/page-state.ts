import { onActivated, onBeforeUnmount, onDeactivated, onMounted } from 'vue'
import { companyKey } from './global-state'
import { session } from './session/session'
import { storedToken } from './session/token'

/**
 * Filters and position of a page between program starts. `usePageState('orderPage', () => ({ search: search.value }))`
 * gives back in `restored` what an earlier instance left, or null: after a reload of the open page, for another
 * company, or when there is nothing. It saves by itself when the page is left; `save()` does so at any time.
 */
export function usePageState<State extends object>(page: string, snapshot: () => State) {
  const stateKey = `${page}State`
  const visitKey = `${page}Visited`
  const sessionNumber = session.number

  const restored = restore()
  const markVisit = () => sessionStorage.setItem(visitKey, 'true')

  function restore(): (Partial<State> & { lastVisit?: number }) | null {
    const reloaded = sessionStorage.getItem(visitKey) === 'true'
    const kept = localStorage.getItem(stateKey)
    if (!reloaded && kept) {
      try {
        const { companyKey: owner, ...state } = JSON.parse(kept)
        if (String(owner) === String(companyKey())) return state
      } catch (error) {
        console.error('상태 복원 중 오류 발생:', error)
      }
    }
    discard()
    return null
  }

  function discard() {
    localStorage.removeItem(stateKey)
    sessionStorage.removeItem(visitKey)
  }

  /** A page that outlives its user must not write that user's search words back. */
  function save() {
    if (!storedToken() || session.number !== sessionNumber) return
    const state = { ...snapshot(), companyKey: companyKey(), lastVisit: Date.now() }
    try {
      localStorage.setItem(stateKey, JSON.stringify(state))
    } catch (error) {
      console.warn('화면 상태를 저장하지 못했습니다:', error)
    }
    markVisit()
  }

  onMounted(markVisit)
  onActivated(markVisit)
  onDeactivated(save)
  onBeforeUnmount(() => {
    save()
    sessionStorage.removeItem(visitKey)
  })

  return { restored, save, discard }
}

/** Calls back whenever a page that was left comes into sight again: others may have changed what it shows. */
export function onReactivated(callback: () => unknown): void {
  let wasLeft = false
  onDeactivated(() => (wasLeft = true))
  onActivated(() => {
    if (wasLeft) void callback()
    wasLeft = false
  })
}
