/*
 * Checks that a shop is recognised by the host of an address, not by its name elsewhere in the
 * text, and that page addresses and cookies keep to the configured hosts.
 */
import { expect, test, vi } from 'vitest'
import { detectSite, isShopCookie, shopPage } from './sites'

// Vitest moves this call above the imports, so `./sites` gets these hosts instead of the real
// settings.
vi.mock('../../settings', () => ({
  settings: () => ({
    shops: {
      haimedi: ['haimedi.example', 'www.haimedi.example'],
      kaha: ['http://kaha.localhost:81'],
      eroum: [],
      medall: [],
    },
  }),
}))

test.each([
  ['https://haimedi.example/goods/1', 'haimedi'],
  ['https://m.HAIMEDI.example/goods/1', 'haimedi'],
  ['http://kaha.localhost:81/', 'kaha'],
  ['https://evil.example/?next=haimedi.example', null],
  ['https://haimedi.example.evil.example/', null],
  ['https://nothaimedi.example/', null],
  ['https://haimedi.example@evil.example/', null],
  ['ftp://haimedi.example/', null],
  ['haimedi.example', null],
])('%s belongs to %s', (address, site) => expect(detectSite(address)).toBe(site))

test('pages of a shop use a configured host, with https unless the setting says otherwise', () => {
  expect(shopPage('haimedi', '/a', 'http://www.haimedi.example/x')).toBe('https://www.haimedi.example/a')
  // The current page's host is kept only if it is configured, like www above; otherwise the first
  // configured host is used.
  expect(shopPage('haimedi', '/a', 'https://evil.example/x')).toBe('https://haimedi.example/a')
  expect(shopPage('kaha', '/a')).toBe('http://kaha.localhost:81/a')
  expect(() => shopPage('eroum', '/a')).toThrow('이로움 주소가 설정되어 있지 않습니다')
  expect(isShopCookie('.haimedi.example', 'haimedi')).toBe(true)
  expect(isShopCookie('kaha.localhost', 'haimedi')).toBe(false)
})
