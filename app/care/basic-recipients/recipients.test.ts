// @vitest-environment happy-dom
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { $globalState, ask } from '@/core'
import { startForTest, type TestServer } from '../../../server/testing/server'
import { changeClass, clientsOf, endRecipients, RECIPIENT } from './recipients'

let server: TestServer
beforeAll(async () => {
  server = await startForTest()
  // `ask` has to reach this server as the admin, and with the company whose records `server.as()`
  // reads; otherwise the checks would look at other data than the requests change.
  window.corvantaSettings = { serverOrigin: server.url } as typeof window.corvantaSettings
  localStorage.setItem('token', await server.token('admin'))
  $globalState.company_key = server.as().company
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterAll(() => server.close())

const NAMESAKES = ['3307101000001', '5602251000002']
/** Two recipients with the same name. */
async function addNamesakes() {
  const { records } = server.as()
  // Removes what the previous test left, so that each test starts with exactly these two
  // recipients.
  records.remove('clients', { name: '김영수' })
  records.remove('basic_recipients', {})
  // Registered one after the other: the tests expect `rows[0]` to belong to the first number.
  for (const number of NAMESAKES)
    await server.ask(
      'POST /registerRecipient',
      {
        name: '김영수',
        number,
        customer_type: '산소',
        sub_type: '기초',
      },
      'admin',
    )
  return (await ask('GET /getBasicRecipients', {})).data
}
/**
 * In the order of `NAMESAKES`; undefined for a client that no longer exists.
 */
const classes = () => NAMESAKES.map((digits) => server.as().records.first('clients', { digits })?.sub_type)
const listed = async () => (await ask('GET /getBasicRecipients', {})).data.length

let rows: Awaited<ReturnType<typeof addNamesakes>>
beforeEach(async () => void (rows = await addNamesakes()))

test('a recipient becomes an ordinary client again, a namesake does not', async () => {
  expect(await endRecipients([rows[0]])).toMatchObject({ removed: [rows[0]], failed: [], changed: 1 })
  expect([classes(), await listed()]).toEqual([['일반', '기초'], 1])
})

test('namesakes are not changed if only their name is known', async () => {
  // Without `client_id` only the name can be compared. It fits both clients, so both rows are
  // unclear and nothing is changed or removed.
  const nameless = rows.map(({ num, patient_name }) => ({ num, patient_name }))
  expect(await endRecipients(nameless)).toEqual({ removed: [], failed: [], changed: 0, unclear: nameless })
  expect([classes(), await listed()]).toEqual([['기초', '기초'], 2])
  // A missing name must not match a client whose name is empty.
  expect(clientsOf({ num: 1, patient_name: null }, [{ id: 1, name: '' }])).toEqual([])
})

test('a recipient that cannot be removed does not stop the others', async () => {
  // Hits the first deletion, that of `rows[0]`. A 409 counts as failed, while a 404 would count as
  // removed.
  server.next('DELETE /deleteBasicRecipient', { refused: 409, reply: { message: '처리 중입니다.' } })
  const { removed, failed } = await endRecipients(rows)
  expect([removed, failed]).toEqual([[rows[1]], [rows[0]]])
})

test('no recipient is removed if the class cannot be changed', async () => {
  // The class is changed before the first deletion, and its error is not caught, so both
  // recipients stay listed.
  server.next('PUT /bulkUpdateTarget', { refused: 400 })
  await expect(endRecipients(rows)).rejects.toThrow()
  expect([classes(), await listed()]).toEqual([['기초', '기초'], 2])
})

test('a client deleted by a colleague is not counted as changed', async () => {
  const { records } = server.as()
  const [gone, here] = NAMESAKES.map((digits) => records.first('clients', { digits })!.id)
  records.remove('clients', { id: gone })
  // Two ids are sent, but the server reports one affected row. The fallback to the number of ids
  // would give 2.
  expect(await changeClass([gone, here], RECIPIENT)).toBe(1)
})
