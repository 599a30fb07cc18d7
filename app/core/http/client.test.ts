// @vitest-environment happy-dom
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import type { IpcApiResponse } from '@bridge/index'
import { dialogRequests, settleDialog } from '../dialogs/dialog'
import { isReported, showFailure } from '../dialogs/failure'
import { dismissNoticeOnLoginPage, SESSION_EXPIRED_MESSAGE } from '../session/expired'
import { session } from '../session/session'
import { $http } from './client'
import { refusalOf, type HttpError } from './error'
import { sendDirectly } from './direct'

/** A small central server. The keys are its paths. */
const answers: Record<string, (request: IncomingMessage, body: string) => [status: number, body: unknown]> = {
  '/api/echo': ({ method, url, headers }, body) => [
    200,
    { method, url, body, auth: headers.authorization ?? null },
  ],
  '/api/conflict': () => [409, { message: '이미 대여 중입니다.' }],
  '/api/broken': () => [500, { message: '재고 서버가 멈췄습니다.' }],
  '/api/crashed': () => [502, 'Bad Gateway'],
  '/api/login': () => [401, { message: '비밀번호가 다릅니다.' }],
  '/api/private': ({ headers }) =>
    headers.authorization === 'Bearer fresh' ? [200, { rows: 3 }] : [401, { message: 'jwt expired' }],
  '/api/refreshToken': () => (
    ++refreshes,
    refreshable ? [200, { statusCode: 200, token: 'fresh' }] : [401, {}]
  ),
}
/**
 * Adds the environment's own `happyDOM` object to the type of `window`; nothing is created here.
 */
declare const window: Window & { happyDOM: { setURL(url: string): void } }
/**
 * Both are set in `beforeAll`, since the port is known only once the server listens.
 */
let server: Server, base: string
/**
 * Counts calls of "/api/refreshToken". The answers above may use these variables before their
 * declaration, because they read them only when a request arrives.
 */
let refreshes = 0
/**
 * While false, renewing the token is refused, so a 401 response ends the session.
 */
let refreshable = false

beforeAll(async () => {
  server = createServer((request, reply) => {
    // Answers are chosen by path alone, without the query.
    const path = request.url!.split('?')[0]
    // The body arrives in parts and is complete only at "end".
    let body = ''
    request.on('data', (part) => (body += part))
    request.on('end', () => {
      // Never responds: on a busy machine any response could arrive before the timeout.
      if (path === '/api/slow') return
      // Paths without an entry, such as "/api/orders", are echoed, which lets a test see exactly
      // what was sent.
      const [status, data] = (answers[path] ?? answers['/api/echo'])(request, body)
      // A plain string also goes out under the JSON type, so the reply of "/api/crashed" cannot be
      // parsed as its header claims.
      reply.writeHead(status, { 'content-type': 'application/json' })
      reply.end(typeof data === 'string' ? data : JSON.stringify(data))
    })
  })
  // Port 0 lets the system pick a free one, so parallel test runs do not collide.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  // The page has the same origin, because happy-dom loses a timeout during a CORS preflight.
  window.happyDOM.setURL(`${base}/`)
})
afterAll(() => void server.close())

/** The host as the page sees it. A failure without a response has no status. */
const host = {
  isDesktop: true,
  updateBranchId: () => {},
  uploadFile: vi.fn(async () => ({ success: true, data: 'stored', status: 200, headers: {} })),
  // Sends a real request to the test server, so both editions meet the same answers. It never
  // rejects: a failure becomes a value with `success: false`, as errors lose their class and
  // fields on the way between processes.
  async apiRequest(
    method: string,
    url: string,
    data: unknown,
    headers: object,
    timeout: number,
  ): Promise<IpcApiResponse> {
    try {
      const reply = await sendDirectly({ method, url, data, headers: { ...headers }, timeout })
      return { success: true, data: reply.data, status: reply.status, headers: reply.headers }
    } catch (failure) {
      // `response` is missing after a timeout or a failed connection, which leaves `status`
      // undefined.
      const { message, response } = failure as HttpError
      return { success: false, error: message, status: response?.status, data: response?.data }
    }
  },
}

/**
 * Returns the error of a request that has to fail; an accepted request fails the test.
 */
const failing = (work: Promise<unknown>) =>
  work.then(
    () => expect.fail('was accepted'),
    (error: HttpError) => error,
  )
/**
 * The texts of the open alerts; other dialogs appear by their type, so an unexpected one is
 * noticed too.
 */
const shown = () => dialogRequests.map((request) => (request.type === 'alert' ? request.text : request.type))
const closeAll = () => dialogRequests.slice().forEach(({ id }) => settleDialog(id, undefined))
/**
 * Starts all requests before the first reply can arrive, which is what the tests of "once" depend
 * on.
 */
const together = <T>(count: number, work: () => Promise<T>) =>
  Promise.all(Array.from({ length: count }, work))

// Runs the whole group twice. The presence of `DesktopBridge`, set below, makes the difference.
describe.each(['browser', 'desktop'])('in the %s', (edition) => {
  beforeEach(() => {
    window.corvantaSettings = { serverOrigin: base, brandSite: `${base}/brand`, imageStorage: '' }
    window.DesktopBridge = edition === 'desktop' ? (host as never) : undefined
    vi.spyOn(console, 'error').mockImplementation(() => {})
    localStorage.clear()
    // "/api/private" refuses this token and accepts only "fresh".
    localStorage.setItem('token', 'old')
    // Not the login page, where the notice about an ended session would be dismissed.
    location.hash = '#/order'
    refreshes = 0
    refreshable = false
  })
  // The order matters: the notice goes away only once the hash names the login page. The pause of
  // one microtask lets reactions to the closed dialogs run while the spies are still in place.
  afterEach(async () => {
    location.hash = '#/login'
    dismissNoticeOnLoginPage()
    closeAll()
    await Promise.resolve()
    vi.restoreAllMocks()
  })

  test('the token is sent to the server only; empty values are left out of the query', async () => {
    // `null` is left out of the query, but 0 is a value and stays. The parameters follow the
    // `sort` that is already in the URL.
    const params = { search: '홍 길동', none: null, page: 0 }
    const { data } = await $http.get(`${base}/api/orders?sort=a`, { params })
    expect(data).toMatchObject({
      auth: 'Bearer old',
      url: '/api/orders?sort=a&search=%ED%99%8D+%EA%B8%B8%EB%8F%99&page=0',
    })
    // The same origin, but outside "/api": the path counts as well when the token is added.
    expect((await $http.post(`${base}/brand/item`, { number: 1 })).data).toMatchObject({
      auth: null,
      body: '{"number":1}',
    })
    localStorage.removeItem('token')
    // What a caller builds by joining "Bearer " with a missing token. Such a header must not reach
    // the server.
    const headers = { Authorization: 'Bearer null' }
    expect((await $http.get(`${base}/api/orders`, { headers })).data).toMatchObject({ auth: null })
    // A DELETE request takes its body from `data` in the options, since it has no argument for it.
    const file = { data: { id: 7 } }
    expect((await $http.delete(`${base}/api/files`, file)).data).toMatchObject({ body: '{"id":7}' })
  })

  test('a refusal is reported by the page, once', async () => {
    const error = await failing($http.put(`${base}/api/conflict`, {}))
    expect(error).toMatchObject({ response: { status: 409 } })
    // Not marked as handled, so `showFailure` below still opens its dialog, with the server's
    // message in place of the general text.
    expect(error._globallyHandled).toBeUndefined()
    expect(shown()).toEqual([])
    void showFailure(error, '저장 실패', '다시 시도해주세요.')
    expect(shown()).toEqual(['이미 대여 중입니다.'])
  })

  // The first server error brings a readable message; the second has a plain text for a body and
  // gets the general one.
  test.each([
    ['/api/broken', '재고 서버가 멈췄습니다.'],
    ['/api/crashed', '서버 내부 오류가 발생했습니다. 잠시 후 다시 시도해주세요.'],
  ])('a server error at %s is reported once, and not again by the page', async (path, text) => {
    const errors = await together(5, () => failing($http.get(base + path)))
    // Each page reports its own error again, yet the one dialog remains the only one.
    errors.forEach((error) => void showFailure(error, '조회 실패', '다시 시도해주세요.'))
    expect(shown()).toEqual([text])
  })

  test('an unreachable server is reported once', async () => {
    // Expects that nothing listens on this local port, so the connection itself fails and there is
    // no response.
    const errors = await together(5, () => failing($http.get('http://127.0.0.1:9/api/orders')))
    expect(errors.every((error) => error._globallyHandled)).toBe(true)
    expect(shown()).toHaveLength(1)
  })

  test('a timeout is reported once; that of a silent request is left to the caller', async () => {
    // The silent request goes first, while no dialog is open that could hide a wrong one. Its
    // error is unmarked, so the caller can still report it.
    const silent = await failing($http.get(`${base}/api/slow`, { timeout: 30, silent: true }))
    expect([shown(), silent._globallyHandled]).toEqual([[], undefined])
    await failing($http.get(`${base}/api/slow`, { timeout: 30 }))
    expect(shown()).toHaveLength(1)
  })

  test('a cancelled request rejects at once and shows nothing', async () => {
    const control = new AbortController()
    const cancelled = failing($http.get(`${base}/api/slow`, { signal: control.signal }))
    control.abort()
    // "/api/slow" never answers, so this resolves only if cancelling rejects the request by
    // itself.
    const error = await cancelled
    expect(error).toMatchObject({ name: 'CanceledError', code: 'ERR_CANCELED' })
    await showFailure(error, '조회 실패', '다시 시도해주세요.')
    // A signal that was aborted beforehand has the same effect as one aborted on the way.
    await expect($http.get(base, { signal: control.signal })).rejects.toThrow('canceled')
    expect(shown()).toEqual([])
  })

  test('five simultaneous 401 responses end the session with one dialog that opens the login page', async () => {
    localStorage.setItem('userInfo', '{"id":"kim"}')
    // The token is old and renewing it is refused, so all five fail for the same reason.
    const errors = await together(5, () => failing($http.get(`${base}/api/private`)))
    errors.forEach((error) => void showFailure(error, '조회 실패', '다시 시도해주세요.'))
    expect(refusalOf(errors[4]).message).toBe(SESSION_EXPIRED_MESSAGE)
    expect(shown()).toEqual([SESSION_EXPIRED_MESSAGE])
    // Once the session has ended, a later server error must not put a second dialog over the
    // notice.
    await failing($http.get(`${base}/api/broken`))
    expect(shown()).toEqual([SESSION_EXPIRED_MESSAGE])

    // Replaced so that the browser edition does not really leave the page during the test.
    const assign = vi.spyOn(location, 'assign').mockImplementation(() => {})
    closeAll()
    // Closing the dialog clears the storage a little later, hence the wait.
    await vi.waitFor(() => expect(localStorage).toHaveLength(0))
    // The desktop edition changes the hash within the loaded page, the browser loads "/login"
    // anew.
    if (edition === 'desktop') expect(location.hash).toBe('#/login')
    else expect(assign).toHaveBeenCalledWith('/login')
  })

  test('a wrong password does not end the session, and a silent check shows nothing', async () => {
    // This 401 is an answer to the login itself, so the stored token is kept.
    const error = await failing($http.post(`${base}/api/login`, {}))
    expect(refusalOf(error).message).toBe('비밀번호가 다릅니다.')
    expect(localStorage.getItem('token')).toBe('old')
    // The session still ends and the token is removed; only the dialog is left out.
    await failing($http.get(`${base}/api/private`, { silentUnauthorized: true }))
    expect(localStorage.getItem('token')).toBeNull()
    expect(shown()).toEqual([])
  })

  // Covers a success, a server error and a 401. Even the success rejects, because its data belongs
  // to a user who is no longer logged in.
  test.each(['/api/echo', '/api/broken', '/api/private'])(
    'a late response of %s to the last user does not affect the next one',
    async (path) => {
      const late = failing($http.get(base + path))
      // Raised while the request is under way, as if someone else had logged in meanwhile.
      session.number++
      localStorage.setItem('token', 'next user')
      expect(isReported(await late)).toBe(true)
      expect(shown()).toEqual([])
      expect(localStorage.getItem('token')).toBe('next user')
    },
  )
})

// The counterpart to the ended session: here the renewal succeeds, and each refused request is
// repeated with the new token.
test('a browser renews its token once for all requests that were refused together', async () => {
  window.DesktopBridge = undefined
  localStorage.setItem('token', 'old')
  refreshes = 0
  refreshable = true
  const replies = await together(5, () => $http.get(`${base}/api/private`))
  expect(replies.map(({ data }) => data)).toEqual(Array(5).fill({ rows: 3 }))
  // Five refusals share one renewal.
  expect(refreshes).toBe(1)
  expect(localStorage.getItem('token')).toBe('fresh')
})

describe('forms in the desktop program', () => {
  // A new form for each call, with a text and a file, so both kinds of entry are covered.
  const form = (file = new File(['%PDF-1'], '처방전.pdf', { type: 'application/pdf' })) => {
    const data = new FormData()
    data.append('memo', '확인')
    data.append('file', file)
    return data
  }
  beforeEach(() => {
    window.DesktopBridge = host as never
    localStorage.setItem('token', 'old')
    // The host is shared by all tests, so calls from an earlier one would be counted here.
    host.uploadFile.mockClear()
  })
  afterEach(closeAll)

  test('order images are sent through the upload service with their order id', async () => {
    const { data } = await $http.post(`${base}/api/orderImageUpload/123`, form())
    // "stored" is what `uploadFile` returns; an echo here would mean that the form took the
    // ordinary way.
    expect(data).toBe('stored')
    const [type, payload, config] = host.uploadFile.mock.calls[0] as unknown as [string, any, object]
    // The order id is the last part of the URL.
    expect([type, config]).toEqual(['orderImages', { orderId: '123', token: 'old' }])
    // The size 6 is the length of "%PDF-1".
    expect(payload).toMatchObject({
      memo: '확인',
      file: { isFile: true, fileName: '처방전.pdf', fileSize: 6 },
    })
  })

  test('other forms reach the host with all files and are sent to the URL of the request', async () => {
    const data = form()
    // A second file under the same field name: a plain object of fields would keep just one of
    // them.
    data.append('file', new File(['%PDF-2'], '신분증.pdf'))
    const { data: reply } = await $http.post(`${base}/api/comment/7`, data)
    // The echo returns the body as the host sent it, which shows the form as a list of pairs in
    // their original order.
    const { formParts } = JSON.parse((reply as { body: string }).body)
    // The content must appear in base64. `stringContaining` leaves room for a prefix before it.
    const file = (fileName: string, text: string) =>
      expect.objectContaining({ isFile: true, fileName, fileData: expect.stringContaining(btoa(text)) })
    expect(formParts).toEqual([
      ['memo', '확인'],
      ['file', file('처방전.pdf', '%PDF-1')],
      ['file', file('신분증.pdf', '%PDF-2')],
    ])
    expect(host.uploadFile).not.toHaveBeenCalled()
  })

  test('a file that is too large is refused with one message', async () => {
    const file = new File([], '스캔.pdf', { type: 'application/pdf' })
    // Claims 40 MB without allocating them: 40 × 1024 × 1024 bytes, shown as "40.00MB" in the
    // message.
    Object.defineProperty(file, 'size', { value: 40 * 1024 * 1024 })
    // Walking a form now yields this very file object, so the overridden size is the one that gets
    // checked, whatever the form itself contains.
    vi.spyOn(FormData.prototype, Symbol.iterator).mockImplementation(function* () {
      yield ['file', file]
    } as never)
    const error = await failing($http.post(`${base}/api/documents/upload`, form()))
    const reason = 'PDF 파일 크기가 너무 큽니다: 스캔.pdf (40.00MB > 30MB)'
    // Marked as handled, because the reason has already been shown and the page must not repeat
    // it.
    expect(error).toMatchObject({ message: reason, code: 'ERR_NETWORK', _globallyHandled: true })
    expect(shown()).toEqual([reason])
    // Refused before anything is handed to the host.
    expect(host.uploadFile).not.toHaveBeenCalled()
  })
})
