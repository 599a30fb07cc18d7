/*
 * Tests clients through the routes of one server that is started once for the file. `ask` sends
 * requests as admin, while `server.as()` reaches the records directly, to prepare states or check
 * results. The tests run in order and share their data, so most use names of their own, and counts
 * depend on what earlier tests have left behind.
 */
import { deflateRawSync } from 'node:zlib'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { clientOf, clientsFor, registerUnit, setUnitState } from '../effects'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
// `void` makes the hook return nothing, since Vitest would treat a returned function as a cleanup
// step.
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

const ask = (on: string, fields: Row | FormData = {}) => server.ask(on, fields, 'admin')
const register = async (fields: Row) => (await ask('POST /registerRecipient', fields)).body.data

test('every client is counted once, and a filter finds category and eligibility', async () => {
  const { data } = (await ask('GET /getClientStats/43')).body
  const { total_count } = (await ask('GET /getClients/43')).body
  // The sum equals the total only if no client is missing from the categories or counted in two.
  // The fixed counts below hold because no test has registered anyone yet.
  expect(Object.values(data).reduce((sum: number, count) => sum + Number(count), 0)).toBe(total_count)
  expect(data).toMatchObject({ non_benefit_oxygen_cnt: 2, non_benefit_assistance_cnt: 1, discount_cnt: 1 })

  // `target` takes a category as well as an eligibility: 산소 finds both clients, 기초 and 일반 one
  // each.
  const names = async (target: string) =>
    (await ask('GET /getClients/43', { target, sort: 'name_asc' })).body.recipients.map(
      (row: Row) => row.name,
    )
  expect(await names('산소')).toEqual(['김하늘', '이바다'])
  expect(await names('기초')).toEqual(['이바다'])
  expect(await names('일반')).toEqual(['김하늘'])
})

test('the same name and number is one client; namesakes without a number are two', async () => {
  const known = { name: '이바다', number: '4809021000002' }
  const { status, body } = await ask('POST /registerRecipient', known)
  expect([status, body.message]).toEqual([400, expect.stringContaining('이미 존재')])
  // `checkOnly` asks whether the person exists without registering anyone.
  expect((await ask('POST /checkAndRegisterRecipient', { ...known, checkOnly: true })).body.exists).toBe(true)
  // A client named 김하늘 is already there, but a name without a number is not enough to refuse the
  // new one.
  expect((await register({ name: '김하늘' })).id).toBeGreaterThan(0)
  await register({ name: '한별', number: '미상', phone1: '010-1111-0001' })
  const exists = async (person: Row) =>
    (await ask('POST /checkAndRegisterRecipient', { name: '한별', checkOnly: true, ...person })).body.exists
  // The stored 한별 has no usable number, just a telephone. Another number with another telephone is
  // a different person, a bare name proves nothing, and the same telephone matches despite its
  // missing hyphens.
  expect([
    await exists({ number: '5001011000009', phone1: '01011110002' }),
    await exists({}),
    await exists({ phone1: '01011110001' }),
  ]).toEqual([false, false, true])
  // A name alone adds no second client, another telephone does.
  for (const phone1 of ['', '01011110003']) {
    await ask('POST /checkAndRegisterRecipient', { name: '한별', phone1 })
  }
  // The two are the first 한별 and the one with the telephone ending in 0003; the blank telephone
  // has added none.
  expect(server.as().records.count('clients', { name: '한별' })).toBe(2)
  expect((await ask('POST /registerRecipient', {})).body.missingFields).toEqual({ name: '고객명' })

  // A correction cannot create a duplicate. Existing duplicates can still be changed.
  const { id } = await register({ name: '이바다', number: '4809021000003' })
  const change = async (on: string, fields: Row) => (await ask(on, fields)).body
  expect((await change('PUT /updateRecipient', { num: id, ...known })).message).toContain('이미 존재')
  // The bulk route reports the duplicate per row instead of refusing the whole request.
  const { failedRows } = await change('PUT /bulkUpdateRecipients', { recipients: [{ num: id, ...known }] })
  expect(failedRows).toMatchObject([{ num: id, error: expect.stringContaining('이미 존재') }])
  // Writing to the records directly skips the check of the route and so creates the duplicate that
  // the next update needs. That update passes because name and number stay the same.
  server.as().records.change('clients', id, known)
  expect((await change('PUT /updateRecipient', { num: id, ...known, phone1: '010' })).success).toBe(true)
  await ask('DELETE /deleteRecipient', { recipientId: id })
})

test('the list of basic recipients follows the class of the client', async () => {
  const listed = async () =>
    (await ask('GET /getBasicRecipients')).body.data.some((row: Row) => row.patient_name === '새봄')
  const { id } = await register({ name: '새봄', customer_type: '산소', sub_type: '기초' })
  expect(await listed()).toBe(true)
  // The num is kept to show later that the client returns to the same entry.
  const { num } = server.as().records.first('basic_recipients', { client_id: id })!
  await ask('PUT /updateBasicRecipient', { num, guarantee_institution: '수원시청' })
  await ask('PUT /bulkUpdateTarget', { recipientIds: [id], customerType: '산소', subType: '일반' })
  expect(await listed()).toBe(false)
  await ask('PUT /updateRecipient', { num: id, name: '새봄', sub_type: '기초' })
  expect(await listed()).toBe(true)
  // The same num and institution prove that the entry outlived the time as 일반, when it was not
  // listed. A newly created entry would lack the institution.
  expect((await ask('GET /getBasicRecipients', { search: '새봄' })).body.data).toMatchObject([
    { num, guarantee_institution: '수원시청' },
  ])
  await ask('DELETE /deleteRecipient', { recipientId: id })
  expect(await listed()).toBe(false)
})

test('a consultation registers a new client, and stays after the client is deleted', async () => {
  const talk = { patientName: '첫 손님', patientResidentNumber: '480902-1000008', purchaseType: 'oxygen' }
  await ask('POST /intake/save', { ...talk, isNew: true })
  const { records } = server.as()
  const client = records.first('clients', { name: '첫 손님' })!
  expect(client).toMatchObject({ customer_type: '산소', sub_type: '일반' })
  await ask('DELETE /deleteRecipient', { recipientId: client.id })
  // The id belongs to a client that is gone by now, yet the consultation must still be saved.
  expect((await ask('POST /intake/save', { ...talk, isNew: false, recipientId: client.id })).status).toBe(200)
  expect(records.count('intake_records', { name: '첫 손님' })).toBe(2)

  // A telephone is enough. A second call adds no client.
  const call = { patientName: '전화 손님', patientPhone: '010-1111-0009', eligibility: 'basic', isNew: true }
  for (const _ of ['first', 'second']) await ask('POST /intake/save', call)
  // `toMatchObject` also compares the length of an array, so this fails if the second call adds a
  // client.
  expect(records.list('clients', { name: '전화 손님' })).toMatchObject([{ sub_type: '기초' }])
})

test('the grid editor stores valid changes and returns the others', async () => {
  const { id } = await register({ name: '표 고객' })
  const recipients = [
    { num: id, name: '표 고객', phone1: '0101' },
    { num: 99999, name: '없는 고객' },
  ]
  const { body } = await ask('PUT /bulkUpdateRecipients', { recipients })
  // `toEqual` allows no further rows, so the valid change must be absent here. The failed row
  // returns with its own fields plus the error, and the valid one is stored although its neighbour
  // failed.
  expect(body.failedRows).toEqual([{ num: 99999, name: '없는 고객', error: '고객을 찾을 수 없습니다.' }])
  expect(server.as().records.get('clients', id)).toMatchObject({ phone1: '0101' })
})

test('a new category drops an eligibility that it lacks', async () => {
  const { id } = await register({ name: '새 분류', customer_type: '보장구', sub_type: '의료급여' })
  const into = async (customerType: string) => {
    await ask('PUT /bulkUpdateTarget', { recipientIds: [id], customerType })
    return server.as().records.get('clients', id)?.sub_type
  }
  // The calls build on each other: 당뇨 keeps 의료급여, and the move from there to 산소 replaces it with
  // 일반.
  expect([await into('당뇨'), await into('산소')]).toEqual(['의료급여', '일반'])
})

test('customers of saved orders become clients once', async () => {
  const { records } = server.as()
  // All three orders carry the number of the known client 이바다, two of them under another name.
  // None may appear as new, so the preview holds just the order added next.
  for (const name of ['주문 고객', '주문 고객', '이바다'])
    records.add('orders', { name, number: '4809021000002' })
  records.add('orders', { name: '주문 고객', number: '7001011000009' })
  const preview = (await ask('POST /previewBulkMatch')).body
  expect(preview.newOrders.map((row: Row) => row.number)).toEqual(['7001011000009'])
  const orderNums = preview.newOrders.map((row: Row) => row.num)
  await ask('POST /executeBulkMatch', { orderNums, customerType: '당뇨', subType: '기초' })
  // A second preview is empty, because the registered customer is now found as a client.
  expect((await ask('POST /previewBulkMatch')).body.newOrders).toEqual([])
})

test('namesakes in orders become clients of their own, and none is taken for another', async () => {
  const { records } = server.as()
  const phone = '01011110004'
  // An order gets either a number or the telephone, so each person can be recognised by one of
  // them alone.
  const add = (number: string) =>
    records.add('orders', { name: '한이름', number, phone1: number ? '' : phone }).num
  // Four orders stand for three people, since the first and the last share a number. This is why
  // the message below counts 3.
  const orderNums = ['5503031000011', '6603031000012', '', '5503031000011'].map(add)
  const { body } = await ask('POST /executeBulkMatch', { orderNums, customerType: '산소', subType: '일반' })
  expect(body.message).toBe('3명의 고객이 등록되었습니다.')
  const found = orderNums.map((num) => clientOf(records, records.get('orders', num)!)?.digits)
  expect(found).toEqual(['5503031000011', '6603031000012', '', '5503031000011'])

  // With the client without a number gone, the telephone leads to nobody. The remaining namesakes
  // must not be taken instead.
  records.remove('clients', { name: '한이름', digits: '' })
  expect(clientOf(records, { name: '한이름', phone1: phone })).toBeUndefined()
  // A typing slip in the name does not matter.
  expect(clientOf(records, { name: '한이룸', number: '550303-1000011' })?.digits).toBe('5503031000011')
  const clientFor = clientsFor(records)
  // The lookup for many orders must agree with `clientOf`: the third order, known by telephone
  // only, now has no client.
  expect(records.list('orders', { name: '한이름' }).map((order) => clientFor(order)?.digits)).toEqual([
    '5503031000011',
    '6603031000012',
    undefined,
    '5503031000011',
  ])
})

test('a client without a number does not have the running orders of a namesake', async () => {
  const running = { name: '한겹', delivery_status: 1, rental_type: 'o' }
  await register({ name: '한겹', phone1: '01011110005' })
  await register({ name: '한겹', number: '5503031000021' })
  const { records } = server.as()
  for (const person of [{ phone1: '01011110005' }, { number: '5503031000021' }])
    records.add('orders', { ...running, ...person })
  const { data } = (await ask('GET /searchRecipientsBrief', { search: '한겹' })).body
  // One list with a single num per client is expected. Orders were added in the same sequence as
  // the clients, so sorting by num lines both up.
  const nums = records.list('orders', { name: '한겹' }, { sort: 'num' }).map(({ num }) => [num])
  expect(data.map(({ orders }: Row) => orders.map(({ num }: Row) => num))).toEqual(nums)
})

test('the export knows the device of an order before its first claim', async () => {
  const scope = server.as()
  registerUnit(scope, { number: 'EX-1', name: '발생기', kind: '휴대용' })
  const { num } = scope.records.add('orders', { name: '새 대여', rental_type: 'o', delivery_status: 1 })
  // Ties the unit to the order without creating a claim. The order is read again from the records,
  // so the unit gets the stored row.
  setUnitState(scope.records, 'EX-1', scope.records.get('orders', num)!)
  const { data } = (await ask('GET /getClientsPrescriptionInfo/43')).body
  expect(data.activeOrders).toContainEqual(
    expect.objectContaining({ name: '새 대여', mobile_oxygen_number: 'EX-1', home_oxygen_number: '' }),
  )
})

test('a client is found by a telephone number, however it is written', async () => {
  await register({ name: '전화 고객', phone2: '010-7777-1234' })
  // The number is stored with hyphens in the second telephone field. It must be found by its bare
  // digits and by its last part.
  for (const search of ['01077771234', '7777-1234'])
    expect((await ask('GET /getClients/43', { search })).body.recipients[0]?.name).toBe('전화 고객')
})

test('a small workbook that unpacks to more than the memory is refused', async () => {
  // 101 MiB of zeros shrink to a small upload, so a limit on the size of the file alone would let
  // it through.
  const packed = deflateRawSync(Buffer.alloc(101 * 1024 ** 2), { level: 1 })
  const name = Buffer.from('xl/workbook.xml')
  // A ZIP file describes an entry twice, before its data and in the directory at the end. These 26
  // bytes have the same layout in both places, so one buffer serves twice.
  const record = Buffer.alloc(26)
  // Compressed, with a false size.
  for (const [value, place] of [
    [8, 4],
    [packed.length, 14],
    [9, 18],
    [name.length, 22],
  ])
    record.writeUInt32LE(value, place)
  const end = Buffer.alloc(22)
  end.write('PK\x05\x06', 'latin1')
  end.writeUInt16LE(1, 10)
  // The directory starts after the entry: 4 bytes of signature and 26 of `record` make 30,
  // followed by the name and the packed data.
  end.writeUInt32LE(30 + name.length + packed.length, 16)
  const book = [
    Buffer.from('PK\x03\x04'),
    record,
    name,
    packed,
    Buffer.from('PK\x01\x02\0\0'),
    record,
    Buffer.alloc(14),
    name,
    end,
  ]
  const form = new FormData()
  form.append('recipients', new Blob(book.map((part) => new Uint8Array(part))), '고객.xlsx')
  const { status, body } = await ask('POST /uploadRecipientsExcel', form)
  // The entry claims to unpack to 9 bytes, so the refusal has to come from the real amount of
  // data.
  expect([status, body.message]).toEqual([400, '엑셀 파일의 내용이 너무 큽니다.'])
})

test('a new address drops the postcode; a number is found with and without its hyphen', async () => {
  const client = { name: '이사', number: '6001011000005', address: '서울', address_num: '04524' }
  const { id: num } = await register(client)
  const postcode = async (fields: Row) => {
    await ask('PUT /updateRecipient', { num, name: '이사', ...fields })
    return server.as().records.get('clients', num)?.address_num
  }
  // Sending the same address keeps the postcode 04524, and only the move to 부산 empties it.
  expect([await postcode({ address: '서울' }), await postcode({ address: '부산' })]).toEqual(['04524', ''])
  const found = async (search: string) => (await ask('GET /getClients/43', { search })).body.total_count
  // The second search is the start of the number, across the place of the hyphen. The next test
  // registers another number that starts with 60010110, so this count of 1 needs the present order
  // of tests.
  expect([await found('600101-1000005'), await found('60010110')]).toEqual([1, 1])
})

test('orders follow the new telephone of their client, running ones also the new address', async () => {
  const { records } = server.as()
  const old = { name: '이사 고객', number: '600101-1000013', phone1: '010-1111-0007', address: '옛집' }
  const { id: num } = await register(old)
  // The first order has the old telephone and address, the second is the same but returned, and
  // the third has contact data of its own.
  const orders = [
    { rental_type: 'o', phone1: '01011110007' },
    { rental_type: 'o', return_date: '2026-01-31' },
    { rental_type: 'o', phone1: '01099990000', address: '요양원' },
  ].map((fields) => records.add('orders', { ...old, ...fields }).num)
  await ask('PUT /updateRecipient', { num, name: old.name, phone1: '01022220007', address: '새집' })
  // The returned order takes the new telephone but keeps the address it was delivered to. The
  // third stays untouched, as neither its telephone nor its address was the client's old one.
  expect(orders.map((order) => records.get('orders', order))).toMatchObject([
    { phone1: '01022220007', address: '새집' },
    { phone1: '01022220007', address: '옛집' },
    { phone1: '01099990000', address: '요양원' },
  ])
})

test('after one of two cards is deleted, the automatic transfer belongs to the other', async () => {
  const { records } = server.as()
  const person = { name: '두카드', number: '510101-1000077', phone1: '01011110006' }
  // Both cards share name and telephone, but the second has no number.
  const [first, second] = [person, { ...person, number: '' }].map(
    (fields) => records.add('clients', fields).id as number,
  )
  // The transfer hangs on the second card, so deleting that one first forces the move to the
  // other.
  records.add('cms_members', { member_id: 'T-1', member_name: '두카드', client_id: second, status: 1 })
  const { num } = records.add('orders', { ...person, rental_type: 'o' })
  // Gives the number of certain payers for the order and the number of uncertain ones.
  const payers = async () => {
    const { data } = (await server.ask('GET /thebill/returnTermination', { orderId: num }, 'admin')).body
    return [data.members.length, data.uncertain.length]
  }
  const remove = (recipientId: number) => server.ask('DELETE /deleteRecipient', { recipientId }, 'admin')
  const found = [await payers()]
  for (const id of [second, first]) {
    expect((await remove(id)).status).toBe(200)
    found.push(await payers())
  }
  // The transfer is certain at first and after the second card is deleted, because it moved to the
  // first. Without any card it becomes uncertain, giving [0, 1]. Deleting a card that is already
  // gone answers 404.
  expect([found, (await remove(first)).status]).toEqual([
    [
      [1, 0],
      [1, 0],
      [0, 1],
    ],
    404,
  ])
})
