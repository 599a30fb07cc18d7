/*
 * Checks how a patient correction in an order reaches the claims of that order, with a faked
 * server and a stubbed confirmation dialog. Each test hands `correctClaims` the old and new
 * patient plus a function that reads the claims. It then looks at the question, the recorded PUT
 * requests, or both.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { $dialog } from '@/core'
import { fakeServer } from '@/testing/fake-server'
import type { AnyClaim, ClaimKind } from './kinds'
import { correctClaims } from './patient'

// `$dialog` is shared by the tests: calls left over from an earlier one would break
// `not.toHaveBeenCalled` in the last.
afterEach(() => vi.restoreAllMocks())

/**
 * The two patients write their numbers with and without hyphens, so only the name may count as
 * corrected.
 */
const before = { name: '차영호', number: '480105-1234567', phone1: '010-1234-5678' }
const now = { name: '차영훈', number: '4801051234567', phone1: '01012345678' }
const claim = (num: number, fields: object) =>
  ({ num, name: '차영호', number: '4801051234567', phone: '01012345678', ...fields }) as AnyClaim
/**
 * Claim 2 holds neither the old name nor the exact new one, so it is left alone; 3 and 1 still
 * have the old name.
 */
const claims = [claim(3, {}), claim(2, { name: '차 영 훈' }), claim(1, { doctor_number: '48213' })]

const paths = {
  oxygen: 'PUT /oxygenClaimData/:num',
  diabetes: 'PUT /diabetesClaimData/:num',
  assistance: 'PUT /assistanceClaimData/:num',
} as const

test.each<[ClaimKind, string, number[]]>([
  ['oxygen', 'ok', [3, 1]],
  ['diabetes', 'ok', [3, 1]],
  ['assistance', 'ok', [3, 1]],
  ['oxygen', 'cancel', []],
])('a name corrected in the order is corrected in its claims: %s, %s', async (kind, answer, changed) => {
  const asked = fakeServer({ [paths[kind]]: () => {} })
  const confirm = vi.spyOn($dialog, 'confirm').mockResolvedValue(answer as 'ok')
  await correctClaims(kind, 7, [before, now], async () => claims)
  // The `$` after the new name proves that no line for the number or phone follows.
  expect(confirm.mock.lastCall?.[0]).toMatchObject({
    text: expect.stringMatching(/2건[^]*성명: 차영호 → 차영훈$/),
    focus: 'cancel',
  })
  expect(asked.map(([, { num, name }]) => [Number(num), name])).toEqual(changed.map((num) => [num, '차영훈']))
  // The PUT carries the whole claim, so a field unrelated to the patient must survive the round
  // trip.
  if (changed.length && kind === 'oxygen') expect(asked[1][1]).toMatchObject({ doctorLicense: '48213' })
})

test('a new customer of the order also changes the resident number in its claims', async () => {
  const asked = fakeServer({ [paths.oxygen]: () => {} })
  vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  // `resident` has no field in the form and still holds the first customer's number.
  const order = { ...before, resident: before.number }
  // Only `number` changes while `resident` stays old, so the test fails if the stale `resident`
  // wins.
  const other = { ...order, name: '신기영', number: '550505-1234567' }
  await correctClaims('oxygen', 7, [order, other], async () => [claims[0]])
  expect(asked[0][1]).toMatchObject({ name: '신기영', residentNumber: '5505051234567' })
})

test('a correction keeps what changed during the question, and skips billed claims', async () => {
  const asked = fakeServer({ [paths.oxygen]: () => {} })
  // Claim 2 is billed from the start, which leaves claims 1 and 3 for the "2건" in the question.
  let rows = [claim(2, { status: '청구완료' }), claim(1, { cash_receipt: 'R-1' }), claim(3, {})]
  vi.spyOn($dialog, 'confirm').mockImplementation(async ({ text }) => {
    expect(text).toContain('2건')
    // Meanwhile a receipt is cancelled and an invoice issued; another claim goes to the insurer.
    rows = [rows[0], claim(1, { cash_receipt: '', tax_invoice: 'T-1' }), claim(3, { status: '청구완료' })]
    return 'ok'
  })
  await correctClaims('oxygen', 7, [before, now], async () => rows)
  // Claim 3 became billed during the question and is dropped by the second read; claim 1 is sent
  // with its newly read receipt and invoice.
  expect(asked.map(([, sent]) => sent)).toMatchObject([
    { num: '1', name: '차영훈', cashReceipt: '', taxInvoice: 'T-1' },
  ])
  expect(asked).toHaveLength(1)
})

test('no question if the patient was not corrected, or no claim has the old data', async () => {
  const confirm = vi.spyOn($dialog, 'confirm')
  const read = vi.fn(async () => [claim(1, { name: '차영훈' })])
  // Both patients are equal once formatted, so the function returns before it reads any claims.
  await correctClaims('oxygen', 7, [before, { ...now, name: '차영호' }], read)
  expect(read).not.toHaveBeenCalled()
  await correctClaims('oxygen', 7, [before, now], read)
  expect(confirm).not.toHaveBeenCalled()
})
