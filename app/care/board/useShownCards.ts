import { shallowRef } from 'vue'

const STORE = 'careDashboardCardVisibility'
type Shown = Record<string, boolean>

function readStored(): Shown | null {
  try {
    return JSON.parse(localStorage.getItem(STORE) ?? 'null') as Shown | null
  } catch {
    return null
  }
}

/** Which cards are shown. The choice is stored on this computer. */
export function useShownCards(keys: readonly string[]) {
  const shown = shallowRef(readStored() ?? Object.fromEntries(keys.map((key) => [key, true])))
  return {
    has: (key: string) => shown.value[key] === true,
    toggle(key: string) {
      shown.value = { ...shown.value, [key]: !shown.value[key] }
      try {
        localStorage.setItem(STORE, JSON.stringify(shown.value))
      } catch {
        // The choice still holds until the program is closed.
      }
    },
  }
}
