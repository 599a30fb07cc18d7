/*
 * Follows sessions from login to their end: wrong credentials, suspension, password reset, logout,
 * shared companies and super-administrators. The tests share one server and leave changes behind:
 * company 3 stays suspended, and `staff` and `staff2` keep the password `next`. A new test that
 * signs in to these accounts has to reckon with that.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

test('a login returns token, user and company, and /auth returns the same user', async () => {
  const { status, body } = await server.ask('POST /login', { id: 'admin', password: 'corvanta' })
  expect(status).toBe(200)
  expect(body).toMatchObject({ statusCode: 200, userInfo: { id: 'admin', company_key: 43, role: 'admin' } })
  // Searches the whole response as text, so a password field would be found at any depth.
  expect(JSON.stringify(body)).not.toContain('"password"')
  // `ask` takes a token in place of an account name.
  const again = await server.ask('GET /auth', {}, body.token)
  expect(again.body).toMatchObject({ isLoggedIn: true, userInfo: body.userInfo })
})

// The three cases must be indistinguishable from outside. With no input the id becomes empty text
// and finds no account.
test.each([
  ['a wrong password', { id: 'admin', password: 'wrong' }],
  ['an unknown id', { id: 'nobody', password: 'corvanta' }],
  ['nothing', {}],
])('%s is refused with a message', async (_, input) => {
  const { status, body } = await server.ask('POST /login', input)
  expect([status, body.message]).toEqual([401, '아이디 또는 비밀번호가 일치하지 않습니다.'])
})

test('a suspended company gets the reason, and a forged token is refused', async () => {
  server.as(3).allRecords.change('companies', 3, { status: 400 })
  const { status, body } = await server.ask('POST /login', { id: 'maker', password: 'corvanta' })
  expect([status, body.code]).toEqual([403, 'COMPANY_SUSPENDED'])

  // Header and claims stay genuine and only the signature is replaced, so the 401 can come only
  // from checking the signature.
  const [head, claims] = (await server.token('admin')).split('.')
  expect((await server.ask('GET /auth', {}, `${head}.${claims}.forged`)).status).toBe(401)
})

test('a new password needs the proof from the check, which works once', async () => {
  const person = { id: 'staff2', name: '강태오', phone: '01000020002' }
  const { userNum, resetToken } = (await server.ask('POST /api/verify-for-reset', person)).body.data
  // `fields` comes last and can replace `userNum`. Requests use names such as `newPassword`, which
  // the handler reads as `new_password`.
  const reset = (fields: object) =>
    server.ask('POST /api/reset-password', { userNum, newPassword: 'next', ...fields })

  // The order matters: no proof, then the proof with another account's number, then the right
  // pair, then the same pair again. The third call succeeds only if the refused second one did not
  // use up the proof.
  expect((await reset({})).status).toBe(403)
  expect((await reset({ userNum: 1, resetToken })).status).toBe(403)
  expect((await reset({ resetToken })).status).toBe(200)
  expect((await reset({ resetToken })).status).toBe(403)
  expect((await server.ask('POST /login', { id: 'staff2', password: 'next' })).status).toBe(200)
})

test('a logout ends one session, a new password all sessions of the account', async () => {
  const signIn = async (id: string, password = 'corvanta') =>
    (await server.ask('POST /login', { id, password })).body.token as string
  const isOpen = async (token: string) => (await server.ask('GET /auth', {}, token)).status === 200
  // Each sign-in without an earlier session gets its own session id, so `here` and `elsewhere` are
  // separate sessions of one account.
  const [here, elsewhere, colleague] = [await signIn('staff'), await signIn('staff'), await signIn('admin')]
  await server.ask('POST /logout', {}, here)
  expect(await Promise.all([here, elsewhere, colleague].map(isOpen))).toEqual([false, true, true])

  const { id } = server.as().allRecords.first('staff', { userId: 'staff' })!
  const account = { userId: 'staff', name: '직원' }
  // An update without a password leaves the stored hash alone, and the open session goes on. The
  // second update changes the hash, and the fingerprint in the old token no longer fits.
  await server.ask(`PUT /updateManager/${id}`, account, colleague)
  expect(await isOpen(elsewhere)).toBe(true)
  await server.ask(`PUT /updateManager/${id}`, { ...account, password: 'next' }, colleague)
  expect(await isOpen(elsewhere)).toBe(false)
  expect(await isOpen(await signIn('staff', 'next'))).toBe(true)
})

test('users of a company that shares data are plain users in the other one, and only while it is shared', async () => {
  // `as` is an account name or, for a guest on the way back, a token.
  const enter = (as: string, targetCompanyKey: number) =>
    server.ask('POST /switchCompany', { targetCompanyKey }, as)
  expect((await enter('admin', 2)).status).toBe(403)

  // Sharing needs both sides: company 43 asks, and company 2 approves. The approval takes the
  // number of the request from the list of incoming ones.
  await server.ask('POST /registerSharedCompany', { searchTerm: '새롬의료기' }, 'admin')
  const { incoming } = (await server.ask('GET /getShareRequests', {}, 'admin2')).body.data
  await server.ask('POST /approveShareRequest', { requestNum: incoming[0].num }, 'admin2')

  const guest = (await enter('admin', 2)).body
  // An administrator at home is a plain user here, so the attempt to rename the company below gets
  // 403.
  expect(guest.userInfo).toMatchObject({ id: 'admin', company_key: 2, role: 'user', isAdmin: false })
  expect((await server.ask('PUT /updateCompanyInfo', { name: '바뀜' }, guest.token)).status).toBe(403)
  // The page header sends the key of the home company, while the session belongs to the other.
  const shared = await server.ask('GET /getSharedCompanies', { companykey: 43 }, guest.token)
  expect(shared.body.data).toEqual([{ num: 2, id: 2, name: '새롬의료기', bnum: '3058600226' }])
  // Entering with the guest's token works because the user's home is read from the account, not
  // from the token.
  expect((await enter(guest.token, 43)).body.userInfo).toMatchObject({ company_key: 43, role: 'admin' })

  await server.ask('DELETE /deleteSharedCompany/2/43', {}, 'admin2')
  // The guest's token has not expired; it is refused because the sharing is looked up again
  // whenever a token is used.
  expect((await server.ask('GET /auth', {}, guest.token)).status).toBe(401)
  expect((await enter('admin', 2)).status).toBe(403)
})

test('a super-administrator enters any company', async () => {
  const { userInfo, token } = (
    await server.ask('POST /api/superadmin/impersonate', { targetCompanyKey: 2 }, 'super')
  ).body
  // Inside a company the role is `admin` and `isSuperadmin` is false, so the app treats the
  // visitor as that company's administrator.
  expect(userInfo).toMatchObject({ company_key: 2, role: 'admin', isSuperadmin: false })
  expect((await server.ask('GET /getManagers', {}, token)).body.data).toHaveLength(2)
})
