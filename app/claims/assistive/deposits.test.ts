/*
 * Checks how bank deposits are matched to claims by date of birth, day and amount, and how the
 * stored keys keep removed or used deposits from being matched again. The helpers build claims and
 * deposits that fit each other by default, so each case shows just the value that matters.
 */
import { expect, test } from 'vitest'
import { keysOf, matchDeviceDeposits, storedDeposit } from './deposits'

/**
 * The first six digits, 600101, are the date of birth that the default remark of a deposit
 * contains.
 */
const claim = (id: number, since: string, amount: number, residentNumber = '600101-1234567') => ({
  id,
  since,
  amount,
  residentNumber,
})
/**
 * The default key names day and amount, so an expected text such as "입금 2024-03-10 300" shows
 * which deposit was chosen. The space inside "보조 기기" must not prevent a match.
 */
const paid = (day: string, amount: number, remark = '보조 기기 600101', key = `${day} ${amount}`) => ({
  key,
  time: `${day} 10:00`,
  amount,
  remark,
  account: '1',
})

type Claims = Parameters<typeof matchDeviceDeposits>[0]
type Deposits = Parameters<typeof matchDeviceDeposits>[1]
// In the first case the deposit of 200 fits claim 2 in amount, but it arrived on 2024-03-04, one
// day before that claim's date. In the fourth, claim 1 would accept 225 as a different amount, but
// claim 2 asks for exactly 225 and gets it.
test.each<[string, Claims, Deposits, string[]]>([
  [
    'a deposit before the date of the claim does not match',
    [claim(1, '2024-03-01', 300), claim(2, '2024-03-05', 200)],
    [paid('2024-03-04', 200), paid('2024-03-10', 300)],
    ['입금 2024-03-10 300', '미입금'],
  ],
  [
    'one deposit pays one claim',
    [claim(1, '2024-03-01', 300), claim(2, '2024-03-01', 300)],
    [paid('2024-03-01', 300)],
    ['입금 2024-03-01 300', '미입금'],
  ],
  [
    'the exact amount wins over the earlier day',
    [claim(1, '2024-03-01', 250)],
    [paid('2024-03-02', 225), paid('2024-03-09', 250)],
    ['입금 2024-03-09 250'],
  ],
  [
    'a deposit of exactly the amount of a later claim goes to that one',
    [claim(1, '2024-03-01', 250), claim(2, '2024-03-02', 225)],
    [paid('2024-03-03', 225)],
    ['미입금', '입금 2024-03-03 225'],
  ],
  [
    'a different amount is reported',
    [claim(1, '2024-03-01', 250)],
    [paid('2024-03-02', 225)],
    ['금액 상이 2024-03-02 225'],
  ],
  [
    'a claim without an amount gets the first deposit',
    [claim(1, '2024-03-01', 0)],
    [paid('2024-03-02', 9)],
    ['입금 2024-03-02 9'],
  ],
  [
    'other benefits do not count',
    [claim(1, '2024-03-01', 9)],
    [paid('2024-03-02', 9, '요양비 600101')],
    ['미입금'],
  ],
  [
    'without date of birth or start date the state is unknown',
    [claim(1, '', 9), claim(2, '2024-03-01', 9, '6001')],
    [paid('2024-03-02', 9)],
    ['확인 불가', '확인 불가'],
  ],
])('%s', (_, claims, deposits, expected) => {
  const matches = matchDeviceDeposits(claims, deposits)
  // Follows the order of the claims. An unpaid claim has no deposit, so its text is the state
  // alone.
  const found = claims.map(({ id }) => {
    const { state, deposit } = matches.get(id)!
    return [state, deposit?.key].filter(Boolean).join(' ')
  })
  expect(found).toEqual(expected)
})

test('a deposit of exactly the amount of an open claim is reserved for it', () => {
  // An open claim gets no result of its own, but it still affects the others. The 225 are held
  // back for it, so claim 1 stays unpaid. The 240 fit neither claim exactly and go to claim 1 as a
  // different amount.
  const open = { ...claim(2, '2024-03-01', 225), isOpen: true }
  const of = (amount: number) =>
    matchDeviceDeposits([claim(1, '2024-03-01', 250), open], [paid('2024-03-02', amount)])
  expect([225, 240].map((amount) => [...of(amount)].map(([id, { state }]) => [id, state]))).toEqual([
    [[1, '미입금']],
    [[1, '금액 상이']],
  ])
})

test('a claim keeps the keys of removed deposits', () => {
  // With a deposit date, the first key is the current deposit and the others were removed earlier.
  expect(keysOf({ deposit_date: '2024-03-02', deposit_ref_key: 'K3 K2 K1' })).toEqual({
    own: 'K3',
    refused: ['K2', 'K1'],
  })
  // Without a date there is no current deposit, so the first key counts as removed too.
  expect(keysOf({ deposit_date: null, deposit_ref_key: 'K2 K1' })).toEqual({ own: '', refused: ['K2', 'K1'] })
})

test('a removed deposit is matched to another claim', () => {
  const [wrong, right] = [claim(1, '2024-03-01', 9), claim(2, '2024-03-01', 9)]
  const deposits = [paid('2024-03-02', 9, undefined, 'K1')]
  // Apart from the refused key both claims are alike. Without it the first claim would take the
  // deposit.
  const matches = matchDeviceDeposits([{ ...wrong, refusedKeys: ['K1'] }, right], deposits)
  expect([1, 2].map((id) => matches.get(id)?.state)).toEqual(['미입금', '입금'])
})

test('a stored deposit matches no other claim', () => {
  const deposits = [paid('2024-03-02', 9, undefined, 'K1')]
  // The third argument holds keys that are stored with claims. The deposit fits in day and amount,
  // and just this set rules it out.
  expect(matchDeviceDeposits([claim(1, '2024-03-01', 9)], deposits, new Set(['K1'])).get(1)?.state).toBe(
    '미입금',
  )
  // The stored amount may be text: '9' becomes 9 and is compared with the claim of 10.
  expect(storedDeposit({ deposit_date: '2024-03-02', deposit_amount: '9', claim_amount: 10 })).toEqual({
    state: '금액 상이',
    amount: 9,
  })
  // The date decides whether a deposit is stored. Without it the result is null, whatever the
  // amounts are.
  expect(storedDeposit({ deposit_date: null, claim_amount: 10 })).toBeNull()
})
