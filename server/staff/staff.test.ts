/*
 * Checks the routes for staff, companies, certificates and services against one running test
 * server. A request names its route, its input and the user who asks, and the test then reads
 * status and body of the reply. Some steps go straight to the records, to learn an id, to set up a
 * role or to look at stored text. The tests share the server and its data, so accounts and roles
 * changed by one stay changed for those after it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

/**
 * Routes for managers take the record's id in the path, while tests know the sign-in id. An
 * unknown sign-in id makes the test fail here with a TypeError.
 */
const idOf = (userId: string) => server.as().allRecords.first('staff', { userId })!.id

test('colleagues see names, administrators also contacts and payee accounts, nobody a password', async () => {
  // Both requests run at once, but `Promise.all` keeps their order, so `seen` is the reply to the
  // employee and `whole` that to the administrator.
  const [seen, whole] = await Promise.all(
    ['staff', 'admin'].map((as) => server.ask('GET /getManagers', {}, as)),
  )
  expect(seen.body.data[0]).toMatchObject({ userId: 'admin', name: '한지우', department: '대표' })
  expect(seen.body.data[0]).not.toHaveProperty('resident_number')
  // Collects the ids of rows with a phone or an email. The single id shows that an employee gets
  // contacts in the own row alone.
  expect(seen.body.data.flatMap(({ userId, phone, email }: Row) => (phone || email ? userId : []))).toEqual([
    'staff',
  ])
  expect(whole.body.data[0]).toHaveProperty('resident_number')
  expect(JSON.stringify(whole.body)).not.toContain('"password"')
})

test('an account keeps its password when none is sent, and no id is used twice', async () => {
  // The spaces around the id and the role are deliberate input: later requests use "fresh", and
  // the login must report the role "user".
  const account = { userId: ' fresh ', name: '새 담당자', password: 'secret', role: 'superadmin' }
  expect((await server.ask('POST /addManager', account, 'admin')).status).toBe(200)
  expect((await server.ask('POST /addManager', account, 'admin2')).status).toBe(409)
  const change = { userId: 'fresh', name: '바뀐 이름', password: '' }
  expect((await server.ask(`PUT /updateManager/${idOf('fresh')}`, change, 'admin')).status).toBe(200)
  const { body } = await server.ask('POST /login', { id: 'fresh', password: 'secret' })
  expect(body.userInfo).toMatchObject({ name: '바뀐 이름', role: 'user' })
})

test('the last administrator cannot be deleted or demoted', async () => {
  // A function, because the same request is sent three times while the roles around it change.
  const demote = () => server.ask(`PUT /updateManagerRole/${idOf('admin2')}`, { role: 'user' }, 'admin2')
  expect((await server.ask(`DELETE /deleteManager/${idOf('admin2')}`, {}, 'admin2')).status).toBe(409)
  expect((await demote()).status).toBe(409)
  // The app treats a "master" as an employee.
  server.as(2).records.change('staff', idOf('staff2'), { role: 'master' })
  // Still refused, as a master does not count as a second administrator. The promotion of staff2
  // below is what lets the next attempt pass.
  expect((await demote()).status).toBe(409)
  await server.ask(`PUT /updateManagerRole/${idOf('staff2')}`, { role: 'admin' }, 'admin2')
  expect((await demote()).status).toBe(200)
})

test('the operator registers an office with a random password and grants features', async () => {
  const office = { name: '새 제조사', user_name: 'maker2', role: 'manufacturer' }
  // The server makes up the password, so the login below can only take it from this reply.
  const { companykey, initialPassword } = (await server.ask('POST /registerCompany', office, 'operator')).body
    .data
  await server.ask(
    'POST /registerCompanyFeature',
    { companyId: companykey, featureType: 'assistive' },
    'operator',
  )
  const { userInfo } = (await server.ask('POST /login', { id: 'maker2', password: initialPassword })).body
  expect(userInfo).toMatchObject({ role: 'manufacturer', company_features: ['assistive'] })
})

test('only administrators read the certificate, and passwords are stored encrypted', async () => {
  const seen = await server.ask('GET /getCompanyInfo', {}, 'staff')
  expect(seen.body.data).toHaveProperty('name')
  for (const name of ['certificate_pw', 'ceo_phone', 'ceo_email'])
    expect(seen.body.data).not.toHaveProperty(name)
  const whole = await server.ask('GET /getCompanyInfo', {}, 'admin')
  expect(whole.body.data.certificate_pw).toBe('demo-only')
  await server.ask(
    'POST /saveCatalogAccount',
    { site_id: 'kaha', login_id: 'a', login_pw: 'very-secret' },
    'admin',
  )
  const { data } = (await server.ask('GET /getCatalogAccounts', {}, 'staff')).body
  expect(data.find((login: { site_id: string }) => login.site_id === 'kaha').login_pw).toBe('very-secret')
  // Reads the `rest` columns with plain SQL. Both secrets came back readable through the routes
  // above, so their absence here shows that they are stored in another form.
  const stored = JSON.stringify(
    server.as().records.file.all('select rest from shop_logins union all select rest from companies'),
  )
  expect(stored).not.toMatch(/very-secret|demo-only/)
})

test('a service has one record, even after a change of its type, and a company needs a name', async () => {
  const services = async () =>
    (await server.ask('GET /getApiList', {}, 'admin')).body.data as { id: number; apiType: string }[]
  const before = await services()
  // Gives the first service the type of the second, and then registers that type once more. The
  // list of types must come out as before, without a duplicate or a gap.
  await server.ask(`PUT /updateApi/${before[0].id}`, { apiType: before[1].apiType }, 'admin')
  await server.ask('POST /registerApi', { apiType: before[1].apiType }, 'admin')
  expect((await services()).map(({ apiType }) => apiType)).toEqual(before.map(({ apiType }) => apiType))
  expect((await server.ask('PUT /updateCompanyInfo', { name: ' ' }, 'admin')).status).toBe(400)
})
