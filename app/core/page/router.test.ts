// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fetchPagesAhead, guard } from './router'

// The last column is the redirect, with undefined for a navigation that passes. A signed-in user
// is sent from the login page to `/order`.
test.each([
  ['/order', true, undefined],
  ['/order', false, '/login'],
  ['/intake', false, '/login'],
  ['/login', true, '/order'],
  ['/login', false, undefined],
])('to %s, signed in: %s, leads to %s', (path, signedIn, leads) => {
  expect(guard({ path, meta: path === '/login' ? { requiresAuth: false } : {} }, signedIn)).toBe(leads)
})

test('a page that needs no login is open to everybody', () => {
  expect(guard({ path: '/gallery', meta: { requiresAuth: false } }, false)).toBeUndefined()
})

test('the code of all pages is preloaded after the first page; a failure does not stop the rest', async () => {
  vi.useFakeTimers()
  // Idle callbacks run at once, so only the preload delay of 1000 ms holds the pages back.
  vi.stubGlobal('requestIdleCallback', (idle: () => void) => idle())
  const shown = { render: () => null }
  // The failing page comes first: if its rejection ended the loop, the second would never be
  // loaded.
  const pages = [vi.fn(() => Promise.reject(new Error('offline'))), vi.fn(async () => shown)]
  const routes = pages.map((component, at) => ({ path: `/${at}`, component }))
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/', component: shown }, ...routes],
  })
  // Started before the first navigation, because it waits for the router to be ready. At 500 ms
  // nothing is loaded; at 1500 ms both pages have been requested once.
  const fetched = fetchPagesAhead(router)
  await router.push('/')
  await vi.advanceTimersByTimeAsync(500)
  expect(pages.map((load) => load.mock.calls.length)).toEqual([0, 0])
  await vi.advanceTimersByTimeAsync(1000)
  await fetched
  expect(pages.map((load) => load.mock.calls.length)).toEqual([1, 1])
  vi.unstubAllGlobals()
  vi.useRealTimers()
})
