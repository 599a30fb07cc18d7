/*
 * Tests both ways a Kakao result reaches the program: the popup whose redirect is intercepted, and
 * the deep link that is delivered or stored. The platform, the main window and the page are
 * replaced by small fakes, so no browser starts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectPage } from '../channels'
import { setPlatform, type DesktopPlatform, type MainWindow, type PopupOptions } from '../platform'
import { setMainWindow } from '../window/current'
import { deliverKakaoDeepLink, findKakaoDeepLink, takeKakaoDeepLink } from './deep-link'
import { openKakaoLoginWindow, readRedirect } from './login-window'

const AUTH = 'https://kauth.kakao.com/oauth/authorize?client_id=1'
const BACK = 'https://server.example/api/kakaoMobileCallback'

test.each([
  ['a code', `${BACK}?code=abc`, { code: 'abc' }],
  ['a trailing slash', `${BACK}/?code=abc&state=1`, { code: 'abc' }],
  ['an error', `${BACK}?error=access_denied`, { error: 'access_denied' }],
  ['nothing', BACK, { error: 'no_code' }],
  ['another path', `${BACK}/x?code=abc`, null],
  ['another host', 'https://other.example/api/kakaoMobileCallback?code=abc', null],
  ['no address', 'about:blank', null],
])('a redirect with %s', (_, address, expected) => expect(readRedirect(address, BACK)).toEqual(expected))

/** A login window controlled by the test. */
function fakeWindow(act: (options: PopupOptions, close: () => void) => void) {
  // Returned to the caller, so that a test can check that the popup was closed.
  const close = vi.fn(async () => {})
  setPlatform({
    openPopup: async (options: PopupOptions) => {
      // The timer runs the test's script only after openPopup has returned its window, when the
      // login code is already waiting for an answer or for the window to close.
      const closed = new Promise<void>((resolve) => setTimeout(act, 0, options, resolve))
      return { closed, close }
    },
  } as unknown as DesktopPlatform)
  return close
}

test('the login window returns the first result and closes', async () => {
  const close = fakeWindow(({ intercept }, closed) => {
    expect(intercept!('https://kauth.kakao.com/login')).toBe(false)
    expect(intercept!(`${BACK}?code=first`)).toBe(true)
    // The second redirect is still intercepted, but the answer keeps the first code.
    expect(intercept!(`${BACK}?code=second`)).toBe(true)
    closed()
  })
  expect(await openKakaoLoginWindow({ authUrl: AUTH, redirectUri: BACK })).toEqual({ code: 'first' })
  // The login returns its answer without waiting for the popup to close, so the call to close may
  // come slightly later.
  await vi.waitFor(() => expect(close).toHaveBeenCalled())

  // This popup closes without any redirect, which counts as canceled.
  fakeWindow((_, closed) => closed())
  expect(await openKakaoLoginWindow({ authUrl: AUTH, redirectUri: BACK })).toEqual({ canceled: true })
})

// Unreadable addresses are refused first, as 'invalid_url'. Readable ones must then use https and
// have exactly the expected host: a longer host that merely begins with it is refused.
test.each([
  ['', BACK, 'invalid_url'],
  [AUTH, 'nowhere', 'invalid_url'],
  [AUTH.replace('https', 'http'), BACK, 'invalid_auth_url'],
  ['https://kauth.kakao.com.evil.example/', BACK, 'invalid_auth_url'],
])('%s opens no window', async (authUrl, redirectUri, error) =>
  expect(await openKakaoLoginWindow({ authUrl, redirectUri })).toEqual({ error }),
)

const focus = vi.fn(async () => {})
// With a live window, only the state of the page decides whether a link is stored or sent.
beforeEach(() => setMainWindow({ alive: true, focus } as unknown as MainWindow))
afterEach(() => connectPage(null))

test('a link is stored until the page asks for it; a loaded page receives it at once', () => {
  const link = findKakaoDeepLink(['--x', 'corvanta://oauth/kakao?code=c1'])
  deliverKakaoDeepLink(link)
  expect(takeKakaoDeepLink()).toEqual({ code: 'c1', error: null })
  // The first call emptied the slot.
  expect(takeKakaoDeepLink()).toBeNull()

  const page = vi.fn()
  connectPage(page)
  deliverKakaoDeepLink('corvanta://oauth/kakao?error=denied')
  expect(page).toHaveBeenCalledWith('kakao-deeplink', { code: null, error: 'denied' })
  expect(focus).toHaveBeenCalled()
  // A link that was sent is not stored as well, so the page can't receive it twice.
  expect(takeKakaoDeepLink()).toBeNull()
})
