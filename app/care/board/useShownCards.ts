import { shallowRef } from 'vue'

const STORE = 'careDashboardCardVisibility'
type Shown = Record<string, boolean>

function kept(): Shown | null {
  try {
    return JSON.parse(localStorage.getItem(STORE) ?? 'null') as Shown | null
  } catch {
    return null
  }
}

/** Which cards are in sight; the choice outlasts the program. */
export function useShownCards(keys: readonly string[]) {
  const shown = shallowRef(kept() ?? Object.fromEntries(keys.map((key) => [key, true])))
  return {
    has: (key: string) => shown.value[key] === true,
    toggle(key: string) {
      shown.value = { ...shown.value, [key]: !shown.value[key] }
      try {
        localStorage.setItem(STORE, JSON.stringify(shown.value))
      } catch {
        // It holds until the program ends.
      }
    },
  }
}
