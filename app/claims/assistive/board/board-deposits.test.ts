/*
 * Checks that a bank deposit is matched against the claims of the whole board. Both cases load the
 * orders, search for deposits and look at the claim ids sent to the server. The fake server gives
 * one patient 14 orders, two of them with claims, and in the second case refuses the claim that
 * would match.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { AssistiveClaim } from '@bridge/server'
import { $globalState, session } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import { assistiveOrders } from './assistive-orders'
import { useDeposits } from './useDeposits'

const LAST = 14
/**
 * Both claims are completed and belong to the same patient. The deposit of 300,000 equals the
 * amount of the `LAST` one.
 */
const claimed: Record<number, Partial<AssistiveClaim>> = {
  1: { status: '청구완료', claim_amount: 500_000, purchase_date: '2026-03-01' },
  [LAST]: { status: '청구완료', claim_amount: 300_000, purchase_date: '2026-03-02' },
}

afterEach(() => {
  vi.restoreAllMocks()
  // `assistiveOrders` belongs to its module and is shared by both cases, so the session number
  // moves on between them.
  session.number++
})

test.each([
  ['is stored with the matching claim, even if that is read last', true, [LAST]],
  ['is not stored while another claim of the patient could not be read', false, []],
])('a deposit %s', async (_, isRead, stored) => {
  $globalState.company_key = 1
  vi.spyOn(console, 'error').mockReturnValue()
  // The equal resident numbers make one patient of all orders. Their first six digits are also in
  // the remark of the deposit.
  const rentals = Array.from({ length: LAST }, (_, at) => ({ num: at + 1, number: '5203141234567' }))
  const asked = fakeServer({
    'POST /getRentalList': () => ({ rentals, totalPages: 1 }),
    'GET /assistanceClaimData/:orderId'({ orderId }) {
      const num = Number(orderId)
      if (num === LAST && !isRead) throw refusal(500)
      return { data: claimed[num] ? [{ num, ...claimed[num] }] : [] }
    },
    'GET /barobill/getBarobillInfo': () => ({
      data: { barobillInfo: { bill_id: 'a' }, accountInfo: { account_no: '1' } },
    }),
    'GET /barobill/getBarobillAccounts': () => ({ data: [] }),
    'POST /barobill/GetPeriodBankAccountTransLog': () => ({
      data: {
        data: {
          transactions: [
            { TransDT: '20260310101500', Deposit: 300_000, TransRemark1: '보조기기520314', TransRefKey: 'k' },
          ],
          maxPageNum: 1,
        },
      },
    }),
    'POST /assistanceDeposit': () => ({ data: { saved: [], skipped: [] } }),
  })
  // Must finish first, as `find` matches deposits against the loaded claims.
  await assistiveOrders.load()
  await useDeposits().find()
  // Collects the items of every store request. The list is empty if none was sent.
  const items = asked.flatMap(([on, input]) => (on === 'POST /assistanceDeposit' ? input.items : []))
  expect(items).toEqual(stored.map((claimId) => expect.objectContaining({ claimId })))
})
