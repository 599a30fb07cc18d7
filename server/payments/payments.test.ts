/*
 * Sends requests as an administrator to one test server and checks the answers and the stored
 * records for the ledger, automatic transfers and virtual accounts. The server starts once and its
 * data stays from test to test, so order matters: the ledger test expects an empty table, and the
 * last test relies on member M-1 having been ended before.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

const ask = (on: string, fields: Row | FormData = {}) => server.ask(on, fields, 'admin')

test('a list of ledger entries is stored completely or not at all', async () => {
  const entry = {
    type: '입금',
    status: '완료',
    paidAt: '2026-01-05',
    method: '현금',
    billingMonth: '2026-01',
    amount: 1000,
    memo: '',
  }
  const refused = await ask('POST /payment/registerDeposits', { entries: [entry, { ...entry, amount: 0 }] })
  expect(refused.body.rowErrors).toEqual(['2번째 줄: 금액을 입력해주세요.'])
  expect((await ask('GET /payment/getDeposits')).body.data).toEqual([])
  const stored = (await ask('POST /payment/registerDeposits', { entries: [entry, entry] })).body.data
  // Number 2 for the second entry shows that the refused list used up no numbers.
  expect(stored[1]).toMatchObject({ ...entry, num: 2 })
})

test('a transfer member is registered and charged, and cannot be ended while a withdrawal is pending', async () => {
  // The agreement has to come first, since registering refuses a member ID without one.
  const form = new FormData()
  form.append('memberId', 'M-1')
  form.append('agreetype', '1')
  form.append('file', new Blob(['%PDF']), '동의서.pdf')
  await ask('POST /thebill/uploadAgreement', form)
  const member = {
    memberId: 'M-1',
    memberName: '김하늘',
    bankCd: '011',
    accountNo: '1234567890',
    recipientIds: [1],
  }
  expect((await ask('POST /thebill/registerMember', member)).body.data.recipientLink.linked).toBe(1)

  const draw = async (withdrawDate: string) =>
    ask('POST /thebill/registerWithdrawal', { memberId: 'M-1', withdrawDate, reqAmt: 5000 })
  // Takes an open day from the schedule itself, so the test does not depend on the date it runs.
  const [{ date }] = (await ask('GET /thebill/getScheduleInfo')).body.data.withdraw.dates
  // Refused because the new member still has status 0; reading the status in the next step
  // confirms it.
  expect((await draw(date)).status).toBe(409)
  await ask('GET /thebill/getMemberStatus', { memberId: 'M-1' })
  // The member is confirmed by now, so this 400 comes from the closed day.
  expect((await draw('20200101')).status).toBe(400)
  const { messageNo } = (await draw(date)).body.data

  const { records } = server.as()
  const { name, number } = records.get('clients', 1)!
  const order = (fields: Row) => records.add('orders', { name, number, ...fields }).num as number
  // Three orders: one without a running rental that is being collected, a running rental of the
  // same patient, and a running one under the same name with another number.
  const [orderId, running, stranger] = [{}, { rental_type: 'o' }, { rental_type: 'o', number: '1' }].map(
    order,
  )
  // Rental status 2 is not running, so this order must be missing from otherActiveOrders below.
  order({ rental_type: 'o', rental_status: 2 })
  // A namesake without a number may be another person.
  const { id } = records.add('clients', { name })
  // The member's name differs from the patient's, so it can be found just through its linked
  // client, and that one is uncertain.
  records.add('cms_members', { member_id: 'M-2', member_name: '납부자', client_id: id, status: 1 })
  const { data } = (await ask('GET /thebill/returnTermination', { orderId })).body
  expect(data).toEqual({
    members: [
      expect.objectContaining({
        memberId: 'M-1',
        pendingWithdrawals: 1,
        otherActiveOrders: [expect.objectContaining({ num: running })],
      }),
    ],
    uncertain: [{ name: '납부자' }],
    terminated: [],
  })

  const end = (order = orderId) => ask('POST /thebill/returnTermination', { orderId: order, memberId: 'M-1' })
  // No code in the body shows that the patient check refused this, ahead of the check for pending
  // withdrawals.
  expect((await end(stranger)).body.code).toBeUndefined()
  expect((await end()).body).toMatchObject({ code: 'PENDING_WITHDRAWAL', pendingWithdrawals: 1 })
  // Cancelling moves the withdrawal out of the pending statuses, after which the same request to
  // end succeeds.
  await ask('DELETE /thebill/deleteWithdrawal', { withdrawDate: date, messageNo })
  expect((await end()).status).toBe(200)
  // Members come newest first, so M-2 is skipped and M-1 is the second.
  const [, { status, bankName }] = (await ask('GET /thebill/getCmsMembers')).body.data
  expect([status, bankName]).toEqual([3, '농협'])
  // Both ways of modifying must refuse the ended member.
  const changes = ['POST /thebill/modifyMember', 'POST /thebill/modifyMemberInfo'].map((on) =>
    ask(on, member),
  )
  expect((await Promise.all(changes)).map(({ status }) => status)).toEqual([409, 409])
})

test('a virtual account is issued, waits for a deposit and is paid', async () => {
  const request = {
    cusnm: '김하늘',
    mobile: '010-0000-1001',
    vano: '신규생성',
    payitemnm: '기타',
    payamt: '1000',
  }
  // These routes report the result as code in the body, so that is checked instead of the HTTP
  // status. An amount of 499 is refused, 1000 is accepted.
  expect((await ask('POST /virtualaccount/create', { ...request, payamt: '499' })).body.code).toBe(400)
  expect((await ask('POST /virtualaccount/create', request)).body.code).toBe(200)
  // The bank has not answered yet.
  expect((await ask('POST /virtualaccount/create', request)).body.code).toBe(409)
  const list = async (status: string) => (await ask('POST /virtualaccount/getlist', { status })).body.data
  // The first list still shows the account waiting and the next one shows it unpaid, with no step
  // between, so the order of these two reads matters.
  expect(await list('등록대기')).toHaveLength(1)
  const [{ REGSEQ }] = await list('미납')
  await ask('POST /virtualaccount/simulateDeposit', { vkey: REGSEQ })
  expect(await list('미납')).toEqual([])
  expect(await list('납부')).toHaveLength(1)

  await ask('POST /virtualaccount/comments', { vkey: REGSEQ, txt: '통화함', user_name: '한지우' })
  const comments = await ask('GET /virtualaccount/comments', { vkey: REGSEQ })
  // The key was sent as a number and comes back as text.
  expect(comments.body.data).toMatchObject([{ txt: '통화함', vkey: String(REGSEQ) }])
})

test('an account that the bank refused can be requested again', async () => {
  const { records } = server.as()
  const failed = { CUSNM: '이바다', VANO: '79000000000011', RESULTCD: 'E001', RESULTMSG: '계좌 오류' }
  const { REGSEQ } = records.add('virtual_accounts', failed)
  // Another customer has got its number meanwhile.
  records.add('virtual_accounts', { CUSNM: '김하늘', VANO: failed.VANO, RESULTCD: 'D000' })
  await ask('POST /virtualaccount/resend_and_recreate', { cusnm: failed.CUSNM, vano: failed.VANO })
  // The list is requested before the record is read, as the new account shows its final result
  // code after that.
  await ask('POST /virtualaccount/getlist')
  const { VANO, RESULTCD, RESULTMSG } = records.get('virtual_accounts', REGSEQ)!
  expect([VANO !== failed.VANO, RESULTCD, RESULTMSG]).toEqual([true, 'D000', ''])
  // Empties the stock of account numbers, so that the second request for a refused account has
  // none to take and ends in 400.
  for (const { id } of records.list('virtual_account_numbers'))
    records.remove('virtual_account_numbers', { id })
  const again = records.add('virtual_accounts', failed)
  const request = { cusnm: again.CUSNM, vano: again.VANO }
  expect((await ask('POST /virtualaccount/resend_and_recreate', request)).body.code).toBe(400)
})

test('the bank reports a changed account once', async () => {
  const { records } = server.as()
  // M-1 has ended and M-2 was added without an account number, so these three are the first
  // members the report finds.
  for (const id of ['C-1', 'C-2', 'C-3']) {
    records.add('cms_members', { member_id: id, member_name: id, account_no: '1234567890', status: 1 })
  }
  const day = { status: 'C', searchDt: '20260105', endDt: '20260105' }
  const actions = async () => {
    const { rows, summary } = (await ask('GET /thebill/getMemberChanges', day)).body.data
    expect(summary.total).toBe(rows.length)
    return rows.map((row: Row) => row.action)
  }
  // The calls run one after the other. The first turns the final 0 of C-1 into the 5 of the end
  // day; the second finds it there already and skips it.
  expect([await actions(), await actions()]).toEqual([
    ['applied', 'skipped', 'review'],
    ['skipped', 'skipped', 'review'],
  ])
  expect(records.first('cms_members', { member_id: 'C-1' })!.account_no).toBe('1234567895')
  // From 5 January to 1 March is 56 days, over the limit of 31.
  expect((await ask('GET /thebill/getMemberChanges', { ...day, endDt: '20260301' })).status).toBe(400)
})
