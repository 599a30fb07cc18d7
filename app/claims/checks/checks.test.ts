/*
 * Pins down the claim checks through tables of cases: which required fields count as missing,
 * which contradictions are reported and in what words, and how document types and periods of use
 * are derived. Claims are partial objects completed by `claim`, and order lines pass through
 * `lineOfStored`, so no server is asked. Expected texts are compared whole and in order, so
 * rewording a finding or moving one check before another breaks a case. Cases whose name begins
 * with "nothing" guard against false alarms and expect an empty list.
 */
import { describe, expect, test } from 'vitest'
import { lineOfStored } from '@/core/order/line-sources'
import type { AnyClaim, ClaimKind } from '../kinds'
import { checkClaimConsistency, type ClaimValidationContext } from './consistency'
import { guessDocumentType, missingDocuments } from './documents'
import { findMissingClaimFields } from './missing-fields'
import { diabetesUsePeriod } from './values'

/**
 * Number 1 marks the claim under test. An entry of `claimHistory` counts as another claim only if
 * it overrides `num`, because the checks tell claims apart by that number. The cast lets a case
 * name just the fields it is about.
 */
const claim = (fields: object = {}) => ({ num: 1, ...fields }) as AnyClaim

// An oxygen claim has 8 fixed fields, 4 more for each device, one entry for the test results and
// one for the invoice or receipt. An empty claim so lacks 8 + 1 + 1 = 10, and '동시접수' lacks 7 + 4 +
// 4 + 1 + 1 = 17. Zero is treated in two ways: `payment_days: 0` is a filled field, while
// `oxygen_item3: 0` is a box that was not ticked. A name of one space is still missing.
test.each<[ClaimKind, object, number, string]>([
  ['oxygen', {}, 10, '성명'],
  ['oxygen', { receipt_type: '동시접수' }, 17, '성명'],
  ['oxygen', { receipt_type: '휴대용', oxygen_item3: '1', cash_receipt: '7' }, 11, '성명'],
  ['oxygen', { oxygen_item3: 0, name: ' ' }, 10, '성명'],
  ['diabetes', { name: '김하늘', payment_days: 0 }, 9, '주민등록번호'],
  ['assistance', { name: '김하늘', number: '1', tax_invoice: '2' }, 9, '장애명'],
])('%s claim %j lacks %i fields, first %s', (kind, fields, count, first) => {
  // The bare record goes in without defaults, so a field that a row doesn't name is undefined and
  // has to count as empty.
  const missing = findMissingClaimFields(kind, claim(fields))
  // The count catches a field that was added or lost, and the first label shows that the order of
  // the form is kept.
  expect([missing.length, missing[0]]).toEqual([count, first])
})

/**
 * The barcode sits in a list inside `options`, the stored shape from which `lineOfStored` makes
 * the units that the device checks read.
 */
const device = (name2: string, barcode: string) =>
  lineOfStored({ name1: '산소발생기', name2, selected_target: '대여', options: { bcode: [barcode] } })
/**
 * `buyprice` is the price of one piece: three needle packs at 17,000 are expected as 51,000 in the
 * invoice case.
 */
const goods = (num: number, name0: string, name1: string, name3: string, buyprice: number, quantity = 1) =>
  lineOfStored({ b_product_id: num, name0, name1, name3, buyprice, quantity })
/**
 * The space after 'A' is deliberate input: a claim that holds 'A' must still match this barcode,
 * so both sides have to be trimmed.
 */
const [HOME, PORTABLE] = [device('가정용', 'A '), device('휴대용', 'P')]
/**
 * Filters accompany a device on an oxygen order. Neither they nor their return may lead to a
 * finding there.
 */
const FILTERS = goods(7, '기타용품', '산소소모품', '필터', 30_000)
/**
 * One of these three is returned in the invoice case. It is listed as returned, yet the compared
 * amount stays 3 × 17,000 = 51,000.
 */
const NEEDLES = goods(1_000_001, '당뇨용품', '인슐린주사기', '펜니들', 17_000, 3)
/**
 * Sensors need a claim of their own, so beside a claim for needles both pieces are reported as
 * unclaimed. Their return is not listed there, since it doesn't concern the needles.
 */
const SENSORS = goods(1_000_002, '당뇨용품', '연속혈당측정용 전극', '리브레', 98_000, 2)
/**
 * This belongs to neither claim type of a diabetes order and must be named as goods that are not
 * claimed.
 */
const PRESSURE_MONITOR = goods(1_000_003, '기타용품', '측정기', '혈압계', 62_000)

/**
 * `more` is spread last, so a case can replace the receipt type, for instance with '동시접수', and
 * keep the home period.
 */
const home = (from: string, to: string, more = {}) => ({
  receipt_type: '가정용',
  home_start_date: from,
  home_end_date: to,
  ...more,
})

describe('consistency', () => {
  // A fixed day keeps the results independent of the clock. Cases that don't pass it on expect no
  // finding about future days, whatever dates they hold.
  const today = '2024-06-15'
  // A row holds its name, the kind, the claim's fields, the context and the expected texts.
  // Neighbouring rows often differ in one value to mark a boundary, such as an earlier
  // prescription that ends on 2024-03-19 or on 2024-03-15 before one that begins on 2024-03-20.
  // The end '2024-03-30T15:00:00Z' is expected as 2024-03-31, because that moment is midnight in
  // Korea: cutting the string at its T would give the wrong day.
  test.each<[string, ClaimKind, object, ClaimValidationContext, string[]]>([
    [
      'periods that end before they begin',
      'oxygen',
      home('2024-03-31', '2024-03-01T09:00:00', { start_date: '2024-05-01', end_date: '2024-04-01' }),
      {},
      [
        '처방기간의 시작일이 종료일보다 늦습니다',
        '가정용 사용기간의 시작일이 종료일보다 늦습니다',
        '가정용 사용 시작일(2024-03-31)이 처방기간 시작(2024-05-01)보다 빠릅니다',
      ],
    ],
    [
      'use after the prescription and today',
      'oxygen',
      home('2024-07-01', '2024-07-31', { start_date: '2024-01-01', end_date: '2024-07-15' }),
      { today },
      [
        '가정용 사용 종료일(2024-07-31)이 처방기간 종료(2024-07-15)를 넘습니다',
        '가정용 사용 시작일(2024-07-01)이 오늘(2024-06-15) 이후입니다',
      ],
    ],
    [
      'an eligibility that has changed',
      'oxygen',
      { patient_type: '일반' },
      { eligibility: '기초' },
      ['청구의 자격유형(일반)이 고객 정보(기초)와 다릅니다'],
    ],
    [
      'nothing for an eligibility that oxygen claims do not have',
      'oxygen',
      { patient_type: '기초' },
      { eligibility: '의료급여' },
      [],
    ],
    [
      'use after the return of the device',
      'oxygen',
      home('2024-03-01', '2024-03-30T15:00:00Z', { receipt_type: '동시접수', mobile_end_date: '2024-03-31' }),
      { returnedOn: { home: '2024-03-08', mobile: '2024-03-31' } },
      ['가정용 사용 종료일(2024-03-31)이 기기 회수일(2024-03-08) 이후입니다'],
    ],
    [
      'nothing for the type and the device of an earlier time',
      'oxygen',
      home('2024-03-01', '2024-03-31', { patient_type: '일반', home_oxygen_number: 'old' }),
      {
        eligibility: '차상위',
        lines: [HOME],
        claimHistory: [
          claim({
            num: 2,
            ...home('2024-04-01', '2024-04-30', { patient_type: '차상위', home_oxygen_number: 'A' }),
          }),
        ],
      },
      [],
    ],
    [
      'nothing for use that an earlier prescription covers',
      'oxygen',
      home('2024-03-10', '2024-04-09', { start_date: '2024-03-20', end_date: '2025-03-19' }),
      { claimHistory: [claim({ num: 2, start_date: '2023-03-20', end_date: '2024-03-19' })] },
      [],
    ],
    [
      'use between two prescriptions',
      'oxygen',
      home('2024-03-10', '2024-04-09', { start_date: '2024-03-20', end_date: '2025-03-19' }),
      { claimHistory: [claim({ num: 2, start_date: '2023-03-20', end_date: '2024-03-15' })] },
      ['가정용 사용 시작일(2024-03-10)이 처방기간 시작(2024-03-20)보다 빠릅니다'],
    ],
    [
      'supplies bought between two prescriptions',
      'diabetes',
      { diabetes_date: '2024-04-01', purchase_date: '2024-03-28' },
      {
        claimHistory: [
          claim({ num: 2, diabetes_date: '2024-01-02', use_start_date: '2024-01-02', payment_days: 80 }),
        ],
      },
      ['구입일(2024-03-28)이 처방전 발행일(2024-04-01)보다 빠릅니다'],
    ],
    [
      'nothing for supplies bought with an earlier prescription',
      'diabetes',
      { diabetes_date: '2024-04-01', purchase_date: '2024-03-28' },
      {
        claimHistory: [
          claim({ num: 2, diabetes_date: '2024-01-02', use_start_date: '2024-01-02', payment_days: 90 }),
        ],
      },
      [],
    ],
    [
      'a claim for days after the collection',
      'oxygen',
      home('2024-03-09', '2024-04-08'),
      { returnedOn: { home: '2024-03-08' } },
      ['기기 회수일(2024-03-08) 뒤의 기간만 청구하므로 삭제해야 하는 청구입니다'],
    ],
    [
      'a cancelled order, a death and a hospital stay',
      'oxygen',
      home('2024-03-01', '2024-03-31'),
      {
        order: { is_canceled: true },
        suspensions: [
          {
            num: 3,
            action: '중지',
            action_date: '2024-04-02',
            category: '사망',
            category_start_date: '2024-04-01',
          },
          { num: 2, action: '재개', action_date: '2024-03-20' },
          {
            num: 1,
            action: '중지',
            action_date: '2024-03-11',
            category: '입원',
            category_start_date: '2024-03-10',
          },
        ],
      },
      [
        '취소된 주문서입니다',
        '사망으로 중지된 환자입니다 (사망일 2024-04-01)',
        '입원 기간(2024-03-10 ~ 2024-03-20)이 가정용 사용기간에 들어 있습니다',
      ],
    ],
    [
      'a device that no claim covers, but no goods sold with it',
      'oxygen',
      home('2024-03-01', '2024-03-31'),
      {
        lines: [HOME, PORTABLE, FILTERS],
        returnedGoods: [{ quantity: -1, product_name: '필터', b_product_id: 7 }],
      },
      ['휴대용 산소발생기(P)를 청구하는 이력이 없습니다'],
    ],
    [
      'nothing if each device has its own claim',
      'oxygen',
      home('2024-03-01', '2024-03-31'),
      { lines: [HOME, PORTABLE], claimHistory: [claim({ num: 2, receipt_type: '휴대용' })] },
      [],
    ],
    [
      'goods without a claim, and returned ones',
      'diabetes',
      { tax_invoice: 'T', tax_invoice_amount: '60000' },
      {
        lines: [NEEDLES, SENSORS, PRESSURE_MONITOR],
        returnedGoods: [
          { quantity: -1, product_name: '펜니들', b_product_id: 1_000_001 },
          { quantity: -1, product_name: '리브레', b_product_id: 1_000_002 },
        ],
      },
      [
        '연속혈당전극 청구가 없습니다: 리브레 2개',
        '청구하지 않는 품목: 혈압계 1개',
        '환불하거나 교환한 품목: 펜니들 1개',
        '세금계산서 금액(60,000)이 청구하는 품목의 금액(51,000)과 다릅니다',
      ],
    ],
    [
      'a claim without goods',
      'diabetes',
      { continuous_glucose: true },
      { lines: [NEEDLES], claimHistory: [claim({ num: 2 })], unread: ['반품'] },
      ['반품 정보를 읽지 못해 확인하지 못했습니다', '주문서에 이 청구의 품목이 없습니다'],
    ],
    [
      'a device that the order does not hold',
      'oxygen',
      { receipt_type: '휴대용', mobile_oxygen_number: 'B' },
      { lines: [HOME], claimHistory: [claim(home('2024-01-01', '2024-01-31'))] },
      [
        '접수구분(휴대용)이 주문의 산소 유형(가정용)과 다릅니다',
        '휴대용 산소번호(B)가 주문 품목의 바코드에 없습니다',
      ],
    ],
    [
      'a cycle that was claimed before, reported once',
      'oxygen',
      home('2024-03-01', '2024-03-31', { home_count: '3차' }),
      {
        claimHistory: [1, 2, 3].map((num) =>
          claim({ num, ...home('2024-03-31', '2024-04-30', { home_count: '3차' }) }),
        ),
      },
      [
        '가정용 청구차수(3차)가 다른 청구 이력과 중복됩니다',
        '가정용 사용기간이 다른 청구 이력의 기간과 겹칩니다',
      ],
    ],
    [
      'nothing for a date with slashes or a blank device number',
      'oxygen',
      home('2024/07/01', '', { home_oxygen_number: ' ' }),
      { today, lines: [HOME] },
      [],
    ],
    [
      'a patient who is not the customer of the order',
      'oxygen',
      { name: '강옥순', number: '6806022182282' },
      { order: { name: '신기영', number: '550505-1234567' } },
      ['청구 환자(강옥순 · 680602)와 주문서의 고객(신기영 · 550505)이 다른 사람입니다'],
    ],
    [
      'nothing for a customer with a care number',
      'assistance',
      { name: '강 옥순', number: '6806022182282' },
      { order: { name: '강옥순', number: 'L0049731319' } },
      [],
    ],
    [
      'a birthday in month 13',
      'diabetes',
      { number: '501301-1234567' },
      {},
      ['주민등록번호의 생년월일이 유효하지 않습니다'],
    ],
    [
      'zero days',
      'diabetes',
      { payment_days: '0', use_start_date: '2024-01-01', purchase_date: '2024-01-02' },
      {},
      ['사용개시일(2024-01-01)이 구입일(2024-01-02)보다 빠릅니다', '총 처방일수가 0 이하입니다'],
    ],
    [
      'supplies for days that are covered already',
      'diabetes',
      { payment_days: '90일', use_start_date: '2024-01-01' },
      { claimHistory: [claim({ num: 2, payment_days: 30, use_start_date: '2024-03-30' })] },
      ['사용기간(2024-01-01~2024-03-30)이 다른 청구 이력과 겹칩니다'],
    ],
    [
      'nothing for sensors and strips on the same days',
      'diabetes',
      { payment_days: 90, use_start_date: '2024-01-01', continuous_glucose: true },
      { claimHistory: [claim({ num: 2, payment_days: 90, use_start_date: '2024-01-01' })] },
      [],
    ],
    [
      'amounts that do not add up',
      'assistance',
      { actual_purchase_amount: '1,000,000원', personal_amount: 100000, claim_amount: 950000 },
      {},
      ['본인부담금(100,000)과 청구액(950,000)의 합이 실구입액(1,000,000)과 다릅니다'],
    ],
    [
      'amounts for another patient type',
      'assistance',
      {
        assistance_device_category: '전동휠체어',
        base_amount: 2360000,
        actual_purchase_amount: 2360000,
        personal_amount: 0,
        claim_amount: 2360000,
      },
      { eligibility: '일반' },
      [
        '저장된 청구액(2,360,000)·본인부담금(0)이 자격유형(일반)으로 계산한 금액(2,124,000·236,000)과 다릅니다',
      ],
    ],
    [
      'a claim above what was paid',
      'assistance',
      { actual_purchase_amount: 1000000, claim_amount: 1100000, base_amount: 1050000 },
      {},
      ['청구액이 실구입액보다 큽니다', '청구액이 기준액보다 큽니다'],
    ],
  ])('%s', (_, kind, fields, context, expected) => {
    // In the case of the repeated cycle the history has the numbers 1, 2 and 3. Number 1 is the
    // claim itself and is passed over; 2 and 3 both contradict it with the same texts, and each
    // text is expected once.
    const found = checkClaimConsistency(kind, claim(fields), context)
    // Only the texts are compared. A changed reject category, `blocksRun` or `isUnclaimed` goes
    // unnoticed here.
    expect(found.map(({ text }) => text)).toEqual(expected)
  })
})

test('documents are recognised by name and required by type', () => {
  // '세금계산서 영수증.pdf' contains two keywords and must become the tax invoice, which depends on the
  // order of the keyword table. A missing name gives null like an unknown one.
  expect(
    ['주민등록증.jpg', '세금계산서 영수증.pdf', '영수증.pdf', 'IMG_1.jpg', null].map(guessDocumentType),
  ).toEqual(['신분증', '세금계산서', '현금영수증', null, null])
  // In the NFD form each Korean syllable is split into its letters, as in file names from macOS.
  // Without composing them again, no keyword would be found.
  expect(guessDocumentType('처방전.jpg'.normalize('NFD'))).toBe('처방전')
  // The identity card has no `selected` at all, which must count as not ticked.
  const documents = [{ documentType: '신분증' }, { documentType: '현금영수증', selected: true }]
  // With `checked` set, a document that is present but not ticked is told apart from one that is
  // absent.
  expect(missingDocuments('delegation', documents, true)).toEqual(['위임장(없음)', '신분증(체크 안 함)'])
  // Without `checked`, presence is enough, and the cash receipt alone satisfies the choice between
  // invoice and receipt.
  expect(missingDocuments('basicClaim', documents, false)).toEqual(['처방전(없음)', '계약서(없음)'])
})

test('the period of use is computed from its days', () => {
  // The first day counts as a day of use: 30 January, 31 January and 1 February make three, so the
  // end is the start plus two days.
  expect(diabetesUsePeriod({ use_start_date: '2024-01-30', payment_days: 3 })).toEqual([
    '2024-01-30',
    '2024-02-01',
  ])
})
