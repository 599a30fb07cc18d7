/*
 * Checks how the server treats a request before its body arrives, and how a test can disturb
 * responses on purpose. The size checks use `node:http` directly, because they announce a length
 * without sending that many bytes. The disturbances are planned with `server.next` or `POST /next`
 * and apply to later requests for the same path.
 */
import { request } from 'node:http'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startForTest, type TestServer } from './server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

const order = { name: '김하늘', phone1: '01000001001', products: [{ name: '품목', quantity: 1 }] }
const orders = () => server.as().records.count('orders')

/** Response status for a body of that size, before any of it is sent. */
const answerToSize = (path: string, bytes: number, headers = {}) =>
  new Promise<number>((resolve, reject) => {
    const asked = request(`${server.url}/api${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'Content-Length': bytes, ...headers },
    })
    // The promise is settled before the connection is cut, so an error caused by `destroy` no
    // longer matters.
    asked.on('error', reject).on('response', (reply) => {
      resolve(reply.statusCode!)
      asked.destroy()
    })
    // Node holds the headers back until the first write or the end of the body. Neither happens
    // here, so without this line nothing would be sent.
    asked.flushHeaders()
  })

test('a body is read only with a session and up to its limit', async () => {
  const megabyte = 1024 ** 2
  expect(await answerToSize('/order', 10)).toBe(401)
  expect(await answerToSize('/login', 700 * megabyte)).toBe(413)
  const Authorization = `Bearer ${await server.token('admin')}`
  expect(await answerToSize('/order', 700 * megabyte, { Authorization })).toBe(413)
})

test('files need a session', async () => {
  const form = new FormData()
  form.append('id', new Blob(['x'.repeat(100)]), 'id.txt')
  // Login works without a session, but only with a JSON body.
  expect((await server.ask('POST /login', form)).status).toBe(400)
})

test('responses can be lost, late, refused or changed, once or several times', async () => {
  const before = orders()
  server.next('POST /order', { lost: true })
  await expect(server.ask('POST /order', order, 'admin')).rejects.toThrow()
  // A lost response still means a saved order: only the answer is missing.
  expect(orders()).toBe(before + 1)

  server.next('POST /order', { refused: 503, reply: { message: '점검 중' }, times: 2 })
  for (const status of [503, 503, 200]) {
    expect((await server.ask('POST /order', order, 'admin')).status).toBe(status)
  }
  // The two refused requests saved nothing. The lost one and the third one here make two.
  expect(orders()).toBe(before + 2)

  const { num } = server.as().records.add('orders', { name: '늦음' })
  await server.ask(
    'POST /next',
    { on: `GET /orderDetail/${num}`, late: 200, reply: { order: { name: '' } } },
    'admin',
  )
  const start = performance.now()
  const { body } = await server.ask(`GET /orderDetail/${num}`, {}, 'admin')
  // `num` shows that the planned reply is merged into the real one instead of replacing it. The
  // limit is a little below 200 to allow for timer inaccuracy.
  expect([performance.now() - start > 190, body.order.num, body.order.name]).toEqual([true, num, ''])
})
