import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

const ask = (on: string, fields: Row | FormData = {}) => server.ask(on, fields, 'admin')

test('a list of ledger entries is stored whole or not at all', async () => {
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
  expect(stored[1]).toMatchObject({ ...entry, num: 2 })
})

test('a transfer member is registered, drawn from, and held while a withdrawal waits', async () => {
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
  const [{ date }] = (await ask('GET /thebill/getScheduleInfo')).body.data.withdraw.dates
  expect((await draw(date)).status).toBe(409)
  await ask('GET /thebill/getMemberStatus', { memberId: 'M-1' })
  expect((await draw('20200101')).status).toBe(400)
  const { messageNo } = (await draw(date)).body.data

  const end = () => ask('POST /thebill/returnTermination', { memberId: 'M-1' })
  expect((await end()).body.code).toBe('PENDING_WITHDRAWAL')
  await ask('DELETE /thebill/deleteWithdrawal', { withdrawDate: date, messageNo })
  expect((await end()).status).toBe(200)
  const [{ status, bankName }] = (await ask('GET /thebill/getCmsMembers')).body.data
  expect([status, bankName]).toEqual([3, '농협'])
})

test('a virtual account is issued, waits for a deposit and is paid', async () => {
  const request = {
    cusnm: '김하늘',
    mobile: '010-0000-1001',
    vano: '신규생성',
    payitemnm: '기타',
    payamt: '1000',
  }
  expect((await ask('POST /virtualaccount/create', { ...request, payamt: '499' })).body.code).toBe(400)
  expect((await ask('POST /virtualaccount/create', request)).body.code).toBe(200)
  const list = async (status: string) => (await ask('POST /virtualaccount/getlist', { status })).body.data
  const [{ REGSEQ, RESULTCD }] = await list('미납')
  expect(RESULTCD).toBe('D000')
  await ask('POST /virtualaccount/simulateDeposit', { vkey: REGSEQ })
  expect(await list('미납')).toEqual([])
  expect(await list('납부')).toHaveLength(1)
})
