import { expect } from 'vitest'

/**
 * The browser globals that page modules need without a DOM: location, events, storage. Most tests run faster without a
 * DOM; those that render start with `// @vitest-environment happy-dom`.
 */
const isPageTest = expect.getState().testPath?.includes('/app/')
if (isPageTest && typeof document === 'undefined') {
  const events = new EventTarget()
  const stored = new Map<string, string>()
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: unknown) => void stored.set(key, String(value)),
    removeItem: (key: string) => void stored.delete(key),
    clear: () => stored.clear(),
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
