// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { guard } from './router'

test.each([
  ['/order', true, undefined],
  ['/order', false, '/login'],
  ['/intake', false, '/login'],
  ['/login', true, '/order'],
  ['/login', false, undefined],
])('to %s, signed in: %s, leads to %s', (path, signedIn, leads) => {
  // Only the login page is marked as open here; the others pass an empty `meta`, which shows that
  // a page without the mark requires a login.
  expect(guard({ path, meta: path === '/login' ? { requiresAuth: false } : {} }, signedIn)).toBe(leads)
})

test('a page that needs no login is open to everybody', () => {
  expect(guard({ path: '/gallery', meta: { requiresAuth: false } }, false)).toBeUndefined()
})
