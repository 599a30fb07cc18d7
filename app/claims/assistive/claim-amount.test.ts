/*
 * Checks the lookup of support amounts, the split between insurer and patient, the update of a
 * form after a change of device, and the comparison with saved amounts. The expected numbers rely
 * on the real table of support amounts, so a change in that table can fail these tests.
 */
import { describe, expect, test } from 'vitest'
import {
  calcAssistiveClaimAmount,
  checkAssistiveClaimAmount,
  chooseItem,
  findSupportAmountEntry,
  unsignedAmount,
} from './claim-amount'

// Covers names with and without a leading number, names with additions in brackets, and names
// without a match. An empty name must give undefined and not the first row of the table.
test.each([
  ['1100 손가락의지-미관형', 150_000],
  ['어깨가슴의지-미관형', 930_000],
  ['1401 목보조기(필라델피아)', 90_000],
  ['1402 목보조기(토머스소프트칼라)', undefined],
  ['1304 손목-손보조기', 110_000],
  ['1702 목발', 15_000],
  ['1616 발보조기(양쪽)', 200_000],
  ['1703 전동휠체어 및 의료용 스쿠터용 전지', 320_000],
  ['3112 보청기후기적합-2년차', 90_000],
  ['', undefined],
])('%s is supported with %s won', (item, amount) =>
  expect(findSupportAmountEntry(item)?.supportAmount).toBe(amount),
)

// In the first case both limit and claim were calculated, so both follow the new device: 90 % of
// 1,920,000 is 1,728,000. In the third the claim of 2,000,000 was entered by hand and stays. In
// the fourth the limit differs from the table and stays.
test.each([
  ['2360000', '2124000', '1705 의료용 스쿠터', '1920000', '1728000'],
  ['2360000', '2124000', '1824 수동휠체어-틸딩형', '', ''],
  ['2360000', '2000000', '1705 의료용 스쿠터', '1920000', '2000000'],
  ['2000000', '', '1705 의료용 스쿠터', '2000000', ''],
  ['', '', '1705 의료용 스쿠터', '', ''],
])('limit %s and claim %s, after a change to %s, are %s and %s', (baseAmount, claimAmount, item, ...now) => {
  // The personal amount fits the calculated claim: 3,000,000 - 2,124,000 = 876,000. Both must
  // agree with the calculation before chooseItem replaces them.
  const price = { noticeAmount: '', actualPurchaseAmount: '3000000', personalAmount: '876000' }
  const claim = { deviceItem: '1704 전동휠체어 가군', ...price, baseAmount, claimAmount }
  chooseItem(claim, item, '일반')
  expect([claim.deviceItem, claim.baseAmount, claim.claimAmount]).toEqual([item, ...now])
})

describe('the shares of a wheelchair (at most 480,000 won)', () => {
  const share = (noticeAmount: unknown, actualPurchaseAmount: unknown, patientType = '일반') =>
    calcAssistiveClaimAmount({
      deviceName: '수동휠체어-일반형',
      noticeAmount,
      actualPurchaseAmount,
      patientType,
    })
  // With a price of 500,000 the limit of 480,000 decides: the insurer pays 432,000 and the patient
  // the remaining 68,000. A notice price of '' or 0 is replaced by the purchase price.
  test.each([
    [
      'above the limit',
      share('', 500_000),
      { payBasisFrom: 'base', insurerAmount: 432_000, patientAmount: 68_000 },
    ],
    ['at the notice price', share(450_000, '450,000원'), { payBasisFrom: 'notice', insurerAmount: 405_000 }],
    ['below all', share(0, 300_000), { payBasisFrom: 'purchase', insurerAmount: 270_000 }],
    [
      'paid in full',
      share('', 500_000, '차상위'),
      { insurerPercent: 100, insurerAmount: 480_000, patientAmount: 20_000 },
    ],
  ])('%s', (_, result, expected) => expect(result).toMatchObject({ ready: true, ...expected }))
})

// The placeholder counts as no device. The notice price is not listed, because the purchase price
// can replace it.
test('names all missing values', () =>
  expect(calcAssistiveClaimAmount({ deviceName: '[선택]' })).toMatchObject({
    ready: false,
    missing: ['보조기기 명칭', '기준액', '실구입금액'],
  }))

test('a stored claim is compared with the calculation', () => {
  const record = { assistance_device_category: '수동휠체어-일반형', actual_purchase_amount: 500_000 }
  const check = (saved: object) => checkAssistiveClaimAmount({ ...record, ...saved })
  // The calculation gives 432,000 and 68,000. A missing personal amount is not compared, a
  // difference of 1 won is a mismatch, and without saved amounts the answer is null.
  expect(check({ claim_amount: '432,000' })).toMatchObject({ matchesSaved: true })
  expect(check({ claim_amount: 432_000, personal_amount: 68_001 })).toMatchObject({ matchesSaved: false })
  expect(check({})).toMatchObject({ matchesSaved: null })
  expect(checkAssistiveClaimAmount(null)).toBeNull()
})

test('text around a stored amount is ignored', () =>
  expect(['-1,200.5원', '약 12,000원', '미정', null].map(unsignedAmount)).toEqual([1200.5, 12_000, 0, 0]))
