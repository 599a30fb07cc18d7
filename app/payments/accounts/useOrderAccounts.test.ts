// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { PathName } from '@bridge/server'
import { $globalState, ask } from '@/core'
import { fakeServer } from '@/testing/fake-server'
import { orderAccountPayments, rentalAccountPayments, type AccountPayment } from './account-payments'
import { useOrderAccounts } from './useOrderAccounts'

/**
 * The payment's memo names account 7901 without a REGSEQ; the stored memo must gain " #57" from
 * here.
 */
const account = {
  CUSNM: '김하늘',
  MOBILENO: '01012345678',
  VANO: '7901',
  REGSEQ: 57,
  PAYITEMAMT: 5000,
  PAYMASDT: '20260105',
  RESULTCD: 'D000',
}
const memo = '가상계좌: 7901 (농협)'
const named = `${memo} #57`

// Each row gives where the payment is stored, whether its status turns to 납부 while the accounts
// are read, and the updates expected, in order. A rental expects no status update, since
// storeChange() sends just its memo.
test.each<['order' | 'rental', isPaidMeanwhile: boolean, changes: PathName[]]>([
  ['order', false, ['POST /updatePaymentStatus/:id', 'POST /updatePaymentMemo/:id']],
  ['order', true, ['POST /updatePaymentMemo/:id']],
  ['rental', false, ['PUT /updateRentalHistoryMemo/:num']],
])('the account determines the payment of an %s; entered meanwhile: %s', async (source, isPaid, changes) => {
  // Must be set before useOrderAccounts(), which evaluates hasAccounts() at once. If that were
  // false, follow() would return without reading anything.
  $globalState.company_key = 32
  let status = '대기'
  const asked = fakeServer({
    'GET /getPaymentHistory/:orderId': () => ({
      data: [
        {
          id: 1,
          paymentType: '가상계좌',
          paymentAmount: 5000,
          paymentDate: '2026-01-05',
          paymentStatus: status,
          memo,
        },
      ],
    }),
    'GET /getRentalHistory/:orderId': () => ({
      data: [
        {
          num: 1,
          payment_type: '가상계좌',
          payment_amount: 5000,
          date: '2026-01-05',
          payment_status: status,
          memo,
        },
      ],
    }),
    'GET /orders': () => ({ orders: [] }),
    'POST /virtualaccount/getlist': () => {
      // Runs after the first load() but before follow() loads again. That second read then shows
      // 납부, so the memo alone is left to store.
      if (isPaid) status = '납부'
      return { data: [account] }
    },
    'POST /updatePaymentStatus/:id': () => {},
    'POST /updatePaymentMemo/:id': () => {},
    'PUT /updateRentalHistoryMemo/:num': () => {},
  })
  let payments: AccountPayment[] = []
  // Replaces the array on each call, which is why useOrderAccounts() is given a getter and not the
  // array.
  async function load() {
    const silent = { silent: true }
    payments =
      source === 'order'
        ? orderAccountPayments((await ask('GET /getPaymentHistory/:orderId', { orderId: 7 }, silent)).data)
        : rentalAccountPayments((await ask('GET /getRentalHistory/:orderId', { orderId: 7 }, silent)).data)
  }
  const customer = { name: '김하늘', phone1: '010-1234-5678', number: '' }
  await load()
  const accounts = useOrderAccounts({ customer: () => customer, load, payments: () => payments })
  await accounts.follow()
  // Drops the reads, so that the comparison covers updates alone.
  const sent = asked.filter(([on]) => /^(POST|PUT) \/update/.test(on))
  expect([accounts.count, sent.map(([on]) => on)]).toEqual([1, changes])
  // The memo is sent after the status, so it is in the last request.
  expect(sent.at(-1)![1].memo).toBe(named)
})
