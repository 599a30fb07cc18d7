import { expect, test } from 'vitest'
import { fakeServer } from '@/testing/fake-server'
import { readBankLog } from './bank-log'

test.each([
  ['from the chosen day', '20250110', '2026-01-05', '20260105'],
  ['no earlier than the service knows the account', '20260110', '2026-01-05', '20260110'],
  ['from its first day where none is chosen', '20250110', '', '20250110'],
  ['from the first of the month where nothing is known', null, '', '20260201'],
])('the log of an account is read %s', async (_, start_dt, start, startDate) => {
  const asked = fakeServer({
    'POST /barobill/GetPeriodBankAccountTransLog': () => ({ success: true, data: [] }),
  })
  await readBankLog({ id: 'hanbit', accounts: [{ account_no: '1', start_dt }] }, { start, end: '2026-02-15' })
  expect(asked).toMatchObject([[expect.anything(), { startDate, endDate: '20260215' }]])
})
