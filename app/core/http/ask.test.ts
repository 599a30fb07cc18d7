// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dialogRequests, settleDialog } from '../dialogs/dialog'
import { $getErrorMessage } from '../dialogs/failure'
import { $globalState } from '../session/global-state'
import { ask } from './ask'
import { refusalOf, type HttpError } from './error'
import { serverNow } from './server-clock'
import { isOutcomeUnknown } from './write'

/**
 * A function, because the body of a `Response` can be read only once and some tests send several
 * requests.
 */
let answer: () => Response
let sent: { url: string; method?: string; body?: unknown }[]
const json = (body: unknown, status = 200) =>
  new Response(JSON.stringify(body), { status, headers: { 'content-type': 'application/json' } })
/**
 * Turns the expected rejection into a value. `expect.fail` stands in the first handler, so its own
 * error is not caught by the second one and fails the test.
 */
const failure = (work: Promise<unknown>) =>
  work.then(
    (reply) => expect.fail(`took ${JSON.stringify(reply)} for an answer`),
    (error: HttpError) => error,
  )

beforeEach(() => {
  window.corvantaSettings = { serverOrigin: 'http://central', brandSite: '', imageStorage: '' }
  // Comes back as `companykey=7` in the query below.
  $globalState.company_key = 7
  sent = []
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Records what would go over the network and replies with whatever the current test has put into
  // `answer`.
  vi.stubGlobal('fetch', async (url: string, { method, body }: RequestInit) => {
    sent.push({ url, method, body })
    return answer()
  })
})

// Open dialogs would otherwise carry over into the next test. Walks a copy, since settling a
// request changes the list.
afterEach(() => dialogRequests.slice().forEach(({ id }) => settleDialog(id, undefined)))

test('one record gives path, query, body and company; the response is unwrapped', async () => {
  answer = () => json({ status: 'success', data: { success: true, data: [{ id: 3 }] } })
  expect((await ask('GET /getAllFeedbacks', {})).data).toEqual([{ id: 3 }])
  await ask('PUT /updateFeedback/:id', { id: '3/4', readStatus: 1 })
  // The id is used up by the path, where its slash is escaped, and does not appear in the body
  // again. The company is added to the query of the GET request, but not to this PUT.
  expect(sent).toEqual([
    { method: 'GET', url: 'http://central/api/getAllFeedbacks?companykey=7', body: undefined },
    { method: 'PUT', url: 'http://central/api/updateFeedback/3%2F4', body: '{"readStatus":1}' },
  ])
})

test('the clock follows the responses of the server', async () => {
  const date = 'Sat, 02 Jan 2027 03:00:00 GMT'
  answer = () => {
    const response = json({ status: 'success', data: { success: true, data: [] } })
    response.headers.set('date', date)
    return response
  }
  await ask('GET /getAllFeedbacks', {})
  // The minute of tolerance covers the time between the response and this line.
  expect(Math.abs(serverNow() - Date.parse(date))).toBeLessThan(60_000)
})

// Both replies have status 200, so only their content tells them from a file.
test.each([
  ['a refusal', () => json({ success: false, message: '권한이 없습니다.' }), '권한이 없습니다.'],
  [
    'a page',
    () => new Response('<p>', { headers: { 'content-type': 'text/html' } }),
    '응답을 읽을 수 없습니다',
  ],
])('%s is no workbook', async (_, reply, words) => {
  answer = reply
  const sheet = { name: '목록', headers: [], rows: [] }
  const error = await failure(ask('POST /downloadCareDashboardExcel', sheet, { silent: true }))
  expect($getErrorMessage(error)).toContain(words)
})

const html = '<!doctype html><title>점검 중</title>'
// None of these has the expected envelope and data, so status 200 proves nothing: it may come from
// something between the page and the server.
test.each<[string, () => Response]>([
  ['a page of a proxy', () => new Response(html, { headers: { 'content-type': 'text/html' } })],
  ['an empty response', () => new Response('')],
  ['a message of a proxy', () => json({ message: '점검 중' })],
  ['a response of another type', () => json({ status: 'success', data: { success: true, data: {} } })],
])('%s with status 200 is an error with an unknown outcome', async (_, reply) => {
  answer = reply
  const error = await failure(ask('GET /getAllFeedbacks', {}))
  // The error carries 502 in place of the 200 that was received.
  expect([error.response?.status, isOutcomeUnknown(error)]).toEqual([502, true])
  // Matches an array of exactly one, so a second dialog would fail the test.
  expect(dialogRequests).toMatchObject([
    { text: expect.stringMatching(/응답을 읽을 수 없습니다|다른 장치나 프로그램/) },
  ])
})

test('a page of a proxy is not taken for a successful change', async () => {
  answer = () => new Response(html)
  const error = await failure(ask('PUT /updateFeedback/:id', { id: 1, readStatus: 1 }, { silent: true }))
  // The request was a write, so the message warns that it may already have been carried out. Being
  // silent, it opens no dialog.
  expect($getErrorMessage(error)).toContain('이미 처리되었을 수 있으니')
  expect(dialogRequests).toEqual([])
})

// The two numbers are the status that is sent and the one the error reports. They differ in one
// case: a `code` of 409 in the body outranks the 200 around it.
test.each<[string, unknown, number, number]>([
  ['by its status', { message: '이미 처리된 요청입니다.' }, 409, 409],
  ['in a text of fixed width', { message: '이미 처리된 요청입니다.   ' }, 409, 409],
  ['inside a success', { success: false, message: '이미 처리된 요청입니다.' }, 200, 200],
  ['by a code inside a success', { code: 409, message: '이미 처리된 요청입니다.' }, 200, 409],
  [
    'in the inner envelope',
    { status: 'success', data: { success: false, message: '이미 처리된 요청입니다.' } },
    200,
    200,
  ],
])('a refusal %s carries the message of the server, for the page to show', async (_, body, status, told) => {
  answer = () => json(body, status)
  const error = await failure(ask('PUT /updateFeedback/:id', { id: 1, readStatus: 1 }))
  // A refusal is a definite answer, so the outcome is known, unlike for the unreadable responses
  // above.
  expect([error.response?.status, isOutcomeUnknown(error)]).toEqual([told, false])
  // Without the trailing spaces of the text of fixed width.
  expect(refusalOf(error).message).toBe('이미 처리된 요청입니다.')
  // The request was not silent, and still no dialog opens: showing a refusal is left to the page.
  expect(dialogRequests).toEqual([])
})
