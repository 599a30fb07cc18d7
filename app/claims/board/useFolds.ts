import { reactive } from 'vue'

/** Stores which sections are folded under the key `name`. Use `v-bind="folds('info')"` on a section. */
export function useFolds(name: string) {
  const folded = reactive(stored())
  function stored(): Record<string, boolean> {
    try {
      const kept: unknown = JSON.parse(localStorage.getItem(name) ?? '{}')
      return kept && typeof kept === 'object' && !Array.isArray(kept) ? { ...kept } : {}
    } catch {
      return {}
    }
  }
  function fold(section: string, isOpen: boolean) {
    folded[section] = !isOpen
    try {
      localStorage.setItem(name, JSON.stringify(folded))
    } catch {
      // It stays folded until the next reload.
    }
  }
  return (section: string) => ({
    open: folded[section] !== true,
    'onUpdate:open': (isOpen: boolean) => fold(section, isOpen),
  })
}
