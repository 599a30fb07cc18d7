import { onActivated, onBeforeUnmount, onDeactivated, onMounted } from 'vue'
import { companyKey } from '../session/global-state'
import { secretStorage } from '../session/secret-storage'
import { session } from '../session/session'
import { storedToken } from '../session/token'

/**
 * Stores a page's filters and position across program starts:
 * `const { restored } = usePageState('orderPage', () => ({ search: search.value }))`. `restored` is null after a reload
 * of the open page, for another company and on the first visit. Saved when the page is left, and by `save()`.
 */
export function usePageState<State extends object>(page: string, snapshot: () => State) {
  const stateKey = `${page}State`
  const visitKey = `${page}Visited`
  const sessionNumber = session.number

  const restored = restore()
  const markVisit = () => sessionStorage.setItem(visitKey, 'true')

  function restore(): (Partial<State> & { lastVisit?: number }) | null {
    const reloaded = sessionStorage.getItem(visitKey) === 'true'
    const kept = secretStorage.getItem(stateKey)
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
    secretStorage.removeItem(stateKey)
    sessionStorage.removeItem(visitKey)
  }

  /** A page that closes after the logout must not store the user's input again. */
  function save() {
    if (!storedToken() || session.number !== sessionNumber) return
    const state = { ...snapshot(), companyKey: companyKey(), lastVisit: Date.now() }
    secretStorage.setItem(stateKey, JSON.stringify(state))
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

/** Called when a kept-alive page is shown again: its data may be outdated. */
export function onReactivated(callback: () => unknown): void {
  let wasLeft = false
  onDeactivated(() => (wasLeft = true))
  onActivated(() => {
    if (wasLeft) void callback()
    wasLeft = false
  })
}
