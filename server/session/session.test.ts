import { afterAll, beforeAll, expect, test } from 'vitest'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

test('signing in answers a token, the person and the company, which /auth repeats', async () => {
  const { status, body } = await server.ask('POST /login', { id: 'admin', password: 'corvanta' })
  expect(status).toBe(200)
  expect(body).toMatchObject({ statusCode: 200, userInfo: { id: 'admin', company_key: 1, role: 'admin' } })
  const again = await server.ask('GET /auth', {}, body.token)
  expect(again.body).toMatchObject({ isLoggedIn: true, userInfo: body.userInfo })
})

test.each([
  ['a wrong password', { id: 'admin', password: 'wrong' }],
  ['an unknown id', { id: 'nobody', password: 'corvanta' }],
  ['nothing', {}],
])('%s is refused with a message', async (_, input) => {
  const { status, body } = await server.ask('POST /login', input)
  expect([status, body.message]).toEqual([401, '아이디 또는 비밀번호가 일치하지 않습니다.'])
})
