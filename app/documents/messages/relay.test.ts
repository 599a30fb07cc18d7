// @vitest-environment happy-dom
import { effectScope } from 'vue'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { $globalState, $getErrorMessage, failureReason } from '@/core'
import { startForTest, type TestServer } from '../../../server/testing/server'
import { sendFax, sendNotice, sendPicture, sendText } from './relay'
import { useMessage } from './useMessage'

let server: TestServer
const to = { name: '환자갑', number: '01000001001' }
/**
 * Asks the server directly, so the check doesn't depend on the code under test.
 */
const journal = async () => (await server.ask('GET /journal', {}, 'admin')).body.data

beforeAll(async () => {
  server = await startForTest()
  window.corvantaSettings = { serverOrigin: server.url } as typeof window.corvantaSettings
  localStorage.setItem('token', await server.token('admin'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterAll(() => server.close())
// Runs before each test because some tests change the account to 'test', which would refuse the
// sends of the next one.
beforeEach(() => {
  const { bnum, phone, fax, name, ceo_name } = server.as().allRecords.get('companies', server.as().company)!
  Object.assign($globalState, { company_bnum: bnum, company_phone: phone, company_fax: fax, popbill_id: '' })
  Object.assign($globalState, { id: 'admin', company: name, company_ceo_name: ceo_name })
})

const photo = () => new File(['jpeg'], '처방전.jpg', { type: 'image/jpeg' })
/**
 * Each key is both the test's name and the route whose next response the test manipulates.
 */
const sendings = {
  'POST /popbill/sms/sendSMS': (text: string) => sendText(to, text),
  'POST /popbill/mms/sendMMS': (text: string) => sendPicture(to, text, photo()),
  'POST /popbill/kakao/sendATS': (text: string) => sendNotice(to, text),
  'POST /popbill/fax/sendFax': (text: string) => sendFax(to, text, [photo()]),
}

test.each(Object.entries(sendings))('%s: retries send no second message', async (on, sendOne) => {
  // The last seven characters, such as "sendSMS", keep the texts of the four kinds apart in the
  // shared journal.
  const send = (text: string) => sendOne(`${text} ${on.slice(-7)}`)
  const sent = async (text: string) =>
    (await journal()).filter((entry: { text: string }) => entry.text === `${text} ${on.slice(-7)}`)
  // Only the first response is lost. `deliver` repeats the request at once with the same number,
  // so the caller gets a receipt and the journal has one entry.
  server.next(on, { lost: true })
  const receipt = await send('한 번')
  expect(await sent('한 번')).toMatchObject([
    { receipt_num: receipt, receiver: to.number, receiver_name: to.name },
  ])

  // After two lost responses the user gets an error and may retry.
  server.next(on, { lost: true, times: 2 })
  // The request number stays noted after this error, so the next call repeats it instead of
  // creating a second message.
  await expect(send('다시')).rejects.toThrow()
  await send('다시')
  expect(await sent('다시')).toHaveLength(1)
  // The first response is lost and the immediate repeat is refused. The refusal doesn't prove that
  // the first attempt failed, so the number must stay noted for the next call.
  server.next(on, { lost: true })
  server.next(on, { refused: 400 })
  await expect(send('거절된 확인')).rejects.toThrow()
  await send('거절된 확인')
  expect(await sent('거절된 확인')).toHaveLength(1)
  // After a response, the same text is a new message.
  await send('다시')
  expect(await sent('다시')).toHaveLength(2)

  // Without a lost response before it, a refusal is final and nothing may reach the journal.
  server.next(on, { refused: 400 })
  await expect(send('거절')).rejects.toSatisfy(
    (error) => $getErrorMessage(error) === '요청이 거절되었습니다.',
  )
  expect(await sent('거절')).toEqual([])

  // The demo account is refused before the sending request goes out.
  $globalState.id = 'test'
  await expect(send('시연')).rejects.toSatisfy((error) => failureReason(error, '').includes('시연용'))
  expect(await sent('시연')).toEqual([])
})

test('a message without a response is recognised after a restart, but the same text is sent again a day later', async () => {
  const send = () => sendText(to, '약속 알림')
  const sent = async () =>
    (await journal()).filter((entry: { text: string }) => entry.text === '약속 알림').length
  server.next('POST /popbill/sms/sendSMS', { lost: true, times: 2 })
  await expect(send()).rejects.toThrow()
  // Simulates the restart: the import below evaluates the modules again, so whatever they held
  // only in memory is gone.
  vi.resetModules()
  const restarted = await import('./relay')
  const { $globalState: state } = await import('@/core')
  // The new copy of the core module has its own state, which `beforeEach` didn't fill.
  Object.assign(state, $globalState)
  await restarted.sendText(to, '약속 알림')
  expect(await sent()).toBe(1)

  server.next('POST /popbill/sms/sendSMS', { lost: true, times: 2 })
  await expect(send()).rejects.toThrow()
  // Only the date is faked, so that timers keep running during the request.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 24 * 60 * 60 * 1000 })
  await send()
  vi.useRealTimers()
  // One message from the first half, one whose responses were lost, and one a day later, when the
  // old number is no longer reused.
  expect(await sent()).toBe(3)
})

test('a rejection with status 200 counts as not sent', async () => {
  // The refusal is only in the body's negative code, and its message must reach the user.
  server.next('POST /popbill/sms/sendSMS', { reply: { code: -11000001, message: '잔액 부족' } })
  await expect(sendText(to, '안내')).rejects.toSatisfy((error) => $getErrorMessage(error) === '잔액 부족')
})

// Null means refused. The note "(딸)" is accepted because no digit follows it, while "010-1234" has
// seven digits, one fewer than the minimum.
test.each([
  ['010-1234-5678', '01012345678'],
  [' 010 1234 5678 (딸)', '01012345678'],
  ['010-1234-5678 / 02-123-4567', null],
  ['02-123-4567~8', null],
  ['010-1234', null],
])('a message to "%s" goes to %s', async (number, reached) => {
  // The number also serves as the text or title, so that the journal can be filtered by it below.
  for (const [on, sendTo] of Object.entries({
    sms: () => sendText({ name: '번호', number }, number),
    mms: () => sendPicture({ name: '번호', number }, number, photo()),
    notice: () => sendNotice({ name: '번호', number }, number),
    fax: () => sendFax({ name: '번호', number }, number, [photo()]),
  })) {
    if (reached) await sendTo()
    else await expect(sendTo(), on).rejects.toThrow('번호 하나가 아닙니다')
  }
  const sent = (await journal()).filter((entry: { text: string }) => entry.text === number)
  expect(sent.map(({ receiver }: { receiver: string }) => receiver)).toEqual(
    reached ? Array(4).fill(reached) : [],
  )
})

// The ordinary account's title contains the file name without its extension. The demo account's
// title must not show it.
test.each([
  ['admin', '[회사] 환자갑 처방전'],
  ['test', '[회사] 테스트 서류 송부'],
])('the fax title that %s sees is %s', (id, title) => {
  Object.assign($globalState, { id, company: '회사' })
  const files = [{ fileName: '환자갑 처방전.pdf', url: '', selected: true }]
  // The composable runs outside a component here, so the scope takes the place of one for its
  // effects.
  const message = effectScope().run(() => useMessage({ name: to.name, phone: to.number, files }))!
  expect(message.title).toBe(title)
})
