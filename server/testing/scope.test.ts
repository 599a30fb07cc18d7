/*
 * Checks that an account reaches only the records, files and functions meant for its company and
 * role. The setup gives two companies matching records, 5001 for the company of `admin` and 5002
 * for that of `admin2`, and the tests then use 5002 from the wrong side: reading, changing,
 * linking and joining. The later tests cover roles, manufacturers and guests, and add companies
 * and accounts of their own. All tests share one server, and changes made by one stay for those
 * after it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { HANBIT, SAEROM } from '../demo/firms'
import type { Row } from '../engine'
import { startForTest, type TestServer } from './server'

let server: TestServer
beforeAll(async () => {
  server = await startForTest()
  // The name tells the owner in a reply: "우리" is the own company, "남" the other one.
  for (const [company, owner, num] of [
    [HANBIT, '우리', 5001],
    [SAEROM, '남', 5002],
  ] as const) {
    const { records, files } = server.as(company)
    // `order_id` ties each record to the order with the same number in the same company.
    const common = { name: owner, patient_name: owner, order_id: num, oxy_number: `OXY-${num}` }
    for (const table of [
      'orders',
      'ledger_entries',
      'inspection_targets',
      'oxygen_claims',
      'rental_history',
    ]) {
      records.add(table, { ...common, num })
    }
    records.add('staff', { id: num, userId: `staff-${num}`, name: owner })
    records.add('automation_failures', { ...common, num })
    records.add('clients', { ...common, id: num })
    records.add('basic_recipients', { num, client_id: num })
    records.add('patient_signatures', { ...common, resident_number: '1', signature_data: owner })
    // Gives "0" for 5001 and "1" for 5002, so that even a summary by status differs between the
    // companies.
    records.add('oxygen_devices', { ...common, num, oxy_status: String(num - 5001) })
    files.store(
      { name: `${owner}.pdf`, bytes: Buffer.from('%PDF-1.4') },
      { kind: 'company paper', owner: company },
    )
  }
})
afterAll(() => server.close())

// These requests contain no company, so the session must decide.
test.each<[string, Row?]>([
  ['GET /payment/getDeposits'],
  ['GET /getInspectionList'],
  ['GET /automationFailure'],
  ['GET /searchRecipientsBrief', { search: '' }],
  ['GET /getOxygenStatusSummary'],
  ['GET /getManagers'],
  ['GET /patient/signature', { patientName: '남', residentNumber: '1' }],
  ['GET /getRentalHistory/5002'],
  ['GET /oxygenClaimData/5002'],
  ['GET /getOxygenClaimDataById/5002'],
  ['POST /orderDetailsBatch', { orderIds: [5001, 5002] }],
])('%s shows nothing of another company', async (on, fields) => {
  const [own, other] = await Promise.all([server.ask(on, fields, 'admin'), server.ask(on, fields, 'admin2')])
  expect(own.status).toBe(200)
  // With its quotes this finds "남" only as a complete value, not as part of a longer text.
  expect(JSON.stringify(own.body)).not.toContain('"남"')
  // Guards against a test that proves nothing: if both accounts got the same empty reply, the
  // check above would pass as well.
  expect(own.body).not.toEqual(other.body)
})

test.each<[string, Row?]>([
  ['PUT /order/5002', { name: '바뀜' }],
  ['DELETE /order/5002'],
  ['DELETE /payment/deleteDeposit/5002'],
  ['PUT /updateInspectionStatus', { num: 5002, status: '완료' }],
  ['PUT /oxygenClaimData/5002', { name: '바뀜' }],
  ['DELETE /oxygenClaimData/5002'],
  ['DELETE /deleteManager/5002'],
  ['DELETE /deleteOxygen', { num: 5002 }],
])('%s changes nothing of another company', async (on, fields) => {
  // Taken from the other company's side, because a 404 alone would not prove that nothing was
  // written.
  const before = snapshot()
  expect((await server.ask(on, fields, 'admin')).status).toBe(404)
  expect(snapshot()).toEqual(before)
})

// The first three requests change the account's own record 5001 but point it to a record of the
// other company. The rest name the foreign record directly.
test.each<[string, Row]>([
  ['POST /updateOxygen', { num: 5001, order_id: 5002 }],
  ['PUT /oxygenClaimData/5001', { orderId: 5002 }],
  ['PUT /updateBasicRecipient', { num: 5001, clientId: 5002 }],
  ['POST /oxygenSuspension', { orderId: 5002, action: '중지' }],
  ['POST /savePaymentHistory', { orderId: 5002 }],
  ['POST /claimGroup', { oxygenDataId: 5002, groupType: 'basic' }],
  ['POST /addElectricDiscounts', { targets: [{ order_id: 5002, oxy_number: 'X' }] }],
])('%s links no record of another company', async (on, fields) => {
  const { status, body } = await server.ask(on, fields, 'admin')
  expect([status, typeof body.message]).toEqual([404, 'string'])
})

test('lists never join records of another company, even if a record refers to one', async () => {
  const { allRecords } = server.as()
  allRecords.change('orders', 5002, { address: '남의 집' })
  // Requests refuse such a reference, as the test above shows, so it is written directly through
  // `allRecords`. It remains for the tests below.
  for (const table of ['oxygen_devices', 'oxygen_claims']) allRecords.change(table, 5001, { order_id: 5002 })
  for (const path of ['getOxygenList', 'getAllOxygenPatients']) {
    const { body } = await server.ask(`GET /${path}`, {}, 'admin')
    // The list must still contain the company's own record. An empty list would hide the address
    // too, without showing that the join is limited.
    expect([path, body.data.length > 0, JSON.stringify(body).includes('남의 집')]).toEqual([
      path,
      true,
      false,
    ])
  }
})

/**
 * The records of company 2, the one that the requests of `admin` must not touch. A table missing
 * from this list is not watched.
 */
function snapshot() {
  const { records } = server.as(2)
  return ['orders', 'ledger_entries', 'inspection_targets', 'oxygen_claims', 'staff', 'oxygen_devices'].map(
    (table) => records.list(table),
  )
}

test('naming another company is refused, whatever the spelling', async () => {
  for (const name of ['companykey', 'companyKey', 'company_key']) {
    const { status } = await server.ask('GET /getManagers', { [name]: 2 }, 'admin')
    expect([name, status]).toEqual([name, 403])
  }
  // The company number in the address is checked like the one in a field.
  expect((await server.ask('GET /getClients/2', {}, 'admin')).status).toBe(403)
})

test('a file of another company cannot be deleted by its key', async () => {
  // `admin2` may list its own papers, which gives a real key. The refusal below is therefore not
  // due to a wrong key.
  const papers = await server.ask('GET /getAssistiveDocuments/2', {}, 'admin2')
  const { key, url } = papers.body.data[0]
  expect((await server.ask('POST /deleteAssistiveDocument', { key }, 'admin')).status).toBe(404)
  // The file from the setup is still delivered, so the refused request did not delete it first.
  expect(await (await fetch(url)).text()).toBe('%PDF-1.4')
})

// [account, path without permission, status]
test.each([
  ['nobody', 'GET /getManagers', 401],
  ['staff', 'POST /addManager', 403],
  ['staff', 'PUT /updateCompanyInfo', 403],
  ['staff', 'POST /approveShareRequest', 403],
  ['staff', 'DELETE /bulkDeleteNonBenefitRecipients', 403],
  ['admin', 'POST /announcements', 403],
  ['admin', 'POST /registerCompany', 403],
  ['admin', 'GET /api/superadmin/companies', 403],
  ['super', 'GET /getManagers', 403],
])('%s may not request %s', async (account, on, status) => {
  // Without an account no session is sent, which gives 401. A known account without the permission
  // gets 403.
  const reply = await server.ask(on, {}, account === 'nobody' ? undefined : account)
  expect([reply.status, typeof reply.body.message]).toEqual([status, 'string'])
})

test('only the operator decides which manufacturer sees which orders', async () => {
  const { records, allRecords } = server.as()
  const maker = allRecords.get('companies', 3)!
  const { num: other } = allRecords.add('companies', { name: '누리산업', known_names: ['누리산업'] })
  allRecords.of(other).add('staff', { userId: 'nuri', name: '누리', role: 'manufacturer' })
  // One order for each manufacturer name, all in the company of `admin`. The item is named after
  // the manufacturer, so the list of items shows whose orders an account sees.
  for (const company of [maker.name, '누리산업', '새벽산업', '새롬의료기']) {
    const { num } = records.add('orders', { orderdate: '2026-01-05', delivery_method: 3 })
    records.add('order_lines', { order_id: num, company, quantity: 1, name3: company })
  }
  // Takes an account id or a token, as `server.ask` does.
  const itemsOf = async (as: string) =>
    (await server.ask('GET /partner/orders', {}, as)).body.data.orders.map((order: Row) => order.item_name)
  // The name of another office, and a name without an office.
  for (const name of ['누리산업', '새벽산업']) await server.ask('PUT /updateCompanyInfo', { name }, 'maker')
  // The manufacturer has just given itself two other names, yet still sees only the orders under
  // its first one.
  expect(await itemsOf('maker')).toEqual([maker.name])

  const office = { name: '새벽산업', user_name: 'dawn', phone: '0325550337' }
  const { initialPassword } = (await server.ask('POST /registerCompany', office, 'operator')).body.data
  const { token } = (await server.ask('POST /login', { id: 'dawn', password: initialPassword })).body
  // Here the operator registered the name, and the existing order for it becomes visible at once.
  expect(await itemsOf(token)).toEqual(['새벽산업'])
  // A company that uses the program can also be a manufacturer, with the same name.
  const second = { name: '새롬의료기', user_name: 'saerom-maker' }
  const opened = (await server.ask('POST /registerCompany', second, 'operator')).body.data
  const login = { id: 'saerom-maker', password: opened.initialPassword }
  expect(await itemsOf((await server.ask('POST /login', login)).body.token)).toEqual(['새롬의료기'])
  // The public phone number of an office does not reset the password of its first account.
  const person = { id: 'dawn', name: '새벽산업', phone: office.phone }
  expect((await server.ask('POST /api/verify-for-reset', person)).status).toBe(404)

  // A session of `super` inside company 3, which can rename it with more authority than its own
  // account.
  const { token: inside } = (
    await server.ask('POST /api/superadmin/impersonate', { targetCompanyKey: 3 }, 'super')
  ).body
  // The manufacturer picks "샛별산업" itself. The session from outside then sends that same name with
  // a new phone number, which changes no name and so does not confirm it. Only "한별산업", a real
  // change by that session, joins `known_names`.
  await server.ask('PUT /updateCompanyInfo', { name: '샛별산업' }, 'maker')
  for (const name of ['샛별산업', '한별산업'])
    await server.ask('PUT /updateCompanyInfo', { name, phone: '0325550338' }, inside)
  expect(allRecords.get('companies', 3)!.known_names).toEqual([maker.name, '한별산업'])
})

test('guests of a manufacturer see none of its orders, and its last account cannot be deleted', async () => {
  const { allRecords } = server.as()
  // Company 43 is that of `staff`. The approved share lets the account switch into company 3 as a
  // guest.
  allRecords.add('company_shares', { requester: 43, target: 3, status: 'approved' })
  const { token } = (await server.ask('POST /switchCompany', { targetCompanyKey: 3 }, 'staff')).body
  const { data } = (await server.ask('GET /partner/orders', {}, token)).body
  // The guest gets a normal reply with empty lists, not an error.
  expect([data.orders, (await server.ask('GET /partner/companies', {}, token)).body.data]).toEqual([[], []])
  expect((await server.ask('POST /partner/orders/1/depositCheck', { depositDone: 1 }, token)).status).toBe(
    404,
  )

  const { id } = allRecords.first('staff', { userId: 'maker' })!
  // Company 3 now has a second account, but the request below still gets 409: one with the role
  // `admin` does not replace the manufacturer's last account.
  allRecords.of(3).add('staff', { userId: 'maker-admin', name: '관리', role: 'admin' })
  expect((await server.ask(`DELETE /deleteManager/${id}`, {}, 'maker')).status).toBe(409)
})
