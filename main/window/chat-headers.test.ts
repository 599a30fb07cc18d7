import { expect, test } from 'vitest'
import { withoutFrameAncestors, withPageAllowed } from './chat-headers'

test('the customer-service chat may be framed; its other rules stay', () => {
  expect(
    withoutFrameAncestors([
      ['Content-Security-Policy', "default-src 'self'; Frame-Ancestors 'none'; img-src *"],
      ['content-security-policy-report-only', 'frame-ancestors a.example'],
      ['X-Other', 'frame-ancestors'],
    ]),
  ).toEqual([
    ['Content-Security-Policy', "default-src 'self'; img-src *"],
    ['content-security-policy-report-only', ''],
    ['X-Other', 'frame-ancestors'],
  ])
})

test('the page may read responses of the brand chat, unless the chat has a rule of its own', () => {
  const page = 'https://page.example'
  expect(withPageAllowed([['a', 'b']], page)).toEqual([
    ['a', 'b'],
    ['Access-Control-Allow-Origin', page],
  ])
  const own: [string, string][] = [['access-control-allow-origin', '*']]
  expect(withPageAllowed(own, page)).toBe(own)
})
