import { expect } from 'vitest'

/**
 * What the page's modules ask of a window while they work out things: its address, its events, its storage. With it most
 * tests need no page, which would take longer to set up than they take to run. Only what is drawn needs one, and says so at
 * the head of its file: `// @vitest-environment happy-dom`.
 */
const isOfPage = expect.getState().testPath?.includes('/app/')
if (isOfPage && typeof document === 'undefined') {
  const events = new EventTarget()
  const kept = new Map<string, string>()
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: unknown) => void kept.set(key, String(value)),
    removeItem: (key: string) => void kept.delete(key),
    clear: () => kept.clear(),
  }
  Object.assign(globalThis, {
    window: globalThis,
    location: new URL('http://localhost/'),
    addEventListener: events.addEventListener.bind(events),
    removeEventListener: events.removeEventListener.bind(events),
    dispatchEvent: events.dispatchEvent.bind(events),
  })
  Object.defineProperty(globalThis, 'localStorage', { value: storage, configurable: true })
}
