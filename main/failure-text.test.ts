/*
 * Checks that differently shaped errors each get the expected Korean text from `failureText`.
 */
import { expect, test } from 'vitest'
import { failureText } from './failure-text'

const coded = (code: string, message = code) => Object.assign(new Error(message), { code })
/**
 * Has no code of its own, so `failureCode` must go on to `cause`.
 */
const wrapped = (cause: unknown) => new TypeError('fetch failed', { cause })

// `CERT_NOT_YET_VALID` also matches the later `CERT` pattern, so its row depends on the order of
// `BY_PATTERN`.
test.each<[string, unknown, RegExp]>([
  [
    'a full disk',
    coded('ENOSPC', 'ENOSPC: no space left on device, write'),
    /디스크 공간이 부족.*\(ENOSPC\)/,
  ],
  ['a broken connection', wrapped(coded('UND_ERR_SOCKET', 'other side closed')), /연결이 끊어졌습니다/],
  ['a wrong clock, or a forged server', wrapped(coded('CERT_NOT_YET_VALID')), /날짜와 시간/],
  ['an invalid URL', wrapped(new Error('not implemented... yet...')), /주소가 올바르지 않습니다/],
  [
    'a timeout, with the code that pages look for',
    wrapped(coded('UND_ERR_HEADERS_TIMEOUT')),
    /응답하지 않았습니다.*timeout/,
  ],
  ['anything else', new Error('x is not a function'), /^작업을 마치지 못했습니다\. \(x is not a function\)$/],
  [
    'a Korean message',
    new Error('청구 번호가 올바르지 않습니다.\n    at x'),
    /^청구 번호가 올바르지 않습니다\.$/,
  ],
])('%s has a Korean text', (_, error, text) => expect(failureText(error)).toMatch(text))
