/*
 * Checks readBankLog() against a fake server: the first day it asks for, and that its pages add up
 * to the whole log although the log grows between them.
 */
import { expect, test } from 'vitest'
import { fakeServer } from '@/testing/fake-server'
import { readBankLog } from './bank-log'

// The columns after the name are the service's first day, the chosen day and the day expected in
// the request. Where both days are known, the later one wins.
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

test('a transaction that arrives between two pages causes neither a gap nor a duplicate', async () => {
  const at = (second: number) => ({ TransDT: `20260105${String(second).padStart(6, '0')}`, Deposit: '1000' })
  const row = (second: number) => ({ ...at(second), TransRefKey: `${second}` })
  // Two equal transactions without a key are different ones.
  const keyless = [at(200), at(200)]
  // Seconds 200, 200, then 199 down to 2: 200 rows, which fill exactly two pages.
  const log = [...keyless, ...Array.from({ length: 198 }, (_, index) => row(199 - index))]
  fakeServer({
    'POST /barobill/GetPeriodBankAccountTransLog': ({ currentPage = 1 }) => {
      const transactions = log.slice((currentPage - 1) * 100, currentPage * 100)
      const maxPageNum = Math.ceil(log.length / 100)
      // Adds one row after page 1 is cut. The others move down by one, so row 102 comes again on
      // page 2 and row 2 slips to a third page.
      if (log.length === 200) log.unshift(row(201))
      return { success: true, data: { transactions, maxPageNum } }
    },
  })
  const rows = await readBankLog({ id: 'hanbit', accounts: [{ account_no: '1' }] }, { start: '2026-01-01' })
  expect(rows.map(({ TransDT }) => TransDT)).toEqual(log.map(({ TransDT }) => TransDT))
})
