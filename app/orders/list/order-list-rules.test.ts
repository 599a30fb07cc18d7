/*
 * Checks the rules behind the order list without rendering anything: how an order gets its kind,
 * how records become rows, what cells, marks and claim counts say, how search conditions are
 * cleaned, and how the delivery board is divided. The tests call plain functions with small
 * literal orders and compare the results, so they share no changing state. Tables of cases carry
 * most rules, and the position of a case often shows which rule wins over another.
 */
import { describe, expect, test } from 'vitest'
import type { OrderFlags } from '@bridge/server'
import { orderKind } from '../shared/order-kind'
import {
  claimCountText,
  claimFactsOf,
  needsFacts,
  showsClaims,
  specialPatientType,
  type ClaimFacts,
} from './claim-status'
import { cardsOfPage, deliverySections, sectionPages } from './delivery-board'
import { cancellationOf, itemSummary, marksOf, returnedOf, shortMemo } from './order-cells'
import { toAsRows, toOrderRows, toReturnRows, type OrderListRow } from './order-row'
import { Tab, type OrderTab } from './order-tabs'
import { conditionChips, conditionQuery, hasCondition, toSearchParams } from './search-conditions'

/**
 * Gives each case a valid row, so that it has to name only the fields it is about; a num in the
 * fields replaces the 1.
 */
const order = (fields: Partial<OrderListRow> = {}): OrderListRow => ({ num: 1, ...fields })
const oxygen = { hasOxygenGenerator: true }
const diabetes = { hasDiabetesProduct: true }

// The first three cases set several flags at once to fix the precedence: oxygen, diabetes,
// assistance, rental, and normal when no flag is set.
test.each<[OrderFlags, string]>([
  [{ hasOxygenGenerator: true, hasAssistanceProduct: true, hasRentalProduct: true }, 'oxygen'],
  [{ hasDiabetesProduct: true, hasAssistanceProduct: true }, 'diabetes'],
  [{ hasAssistanceProduct: true, hasRentalProduct: true }, 'assistance'],
  [{ hasRentalProduct: true }, 'rental'],
  [{}, 'normal'],
])('the kind of an order follows from its items: %j is %s', (flags, kind) =>
  expect(orderKind(flags)).toBe(kind),
)

describe('rows', () => {
  test('deleted orders, repairs and repeated orders are dropped', () => {
    // Order 2 is dropped for its status, 3 for its repair date, and the second 1 as a repeat,
    // which leaves 1 and 4 in their original sequence.
    const found = [
      { num: 1 },
      { num: 2, status: 5 },
      { num: 3, as_start_date: '2025-01-02' },
      { num: 1 },
      { num: 4 },
    ]
    expect(toOrderRows(found).map(({ num }) => num)).toEqual([1, 4])
  })

  // A rental id outweighs the stored text, and a text that names both kinds counts as a purchase.
  test.each([
    [{ rental_id: 7, target: '구입' }, '대여'],
    [{ target: '구입 또는 대여' }, '구입'],
    [{ target: '대여' }, '대여'],
  ])('%j is a %s', (fields, target) => expect(toOrderRows([order(fields)])[0].target).toBe(target))

  test('a return has the fields of an order, so that it is shown, opened and copied like one', () => {
    // Each product tests one step of the name: name3 wins over name0, name1 serves when name3 is
    // missing, and a product without names gets a general label. The quantities add up to 1 + 2 +
    // 0 = 3.
    const products = [
      { name3: '수동 휠체어', name0: '보조기기', quantity: 1 },
      { name1: '욕창예방', quantity: 2 },
      { quantity: 0 },
    ]
    const record = {
      return_id: 9,
      return_order_id: 9,
      original_order_name: '김하늘',
      return_date: '2025-03-02',
      comment_memo: null,
    }
    // The second record has no products at all and must not make the conversion throw; only the
    // first row is compared.
    const [row] = toReturnRows([{ ...record, products }, { ...record }])
    expect(row).toMatchObject({
      num: 9,
      order_name: '김하늘',
      orderdate: '2025-03-02',
      b_name3: '수동 휠체어, 욕창예방, 반품품목',
      quantity: 3,
      memo: '',
      return_status: 0,
    })
    // Without a product list, the names and the total stored on the record itself are used.
    expect(toReturnRows([{ ...record, product_names: '휠체어', total_quantity: 2 }])[0]).toMatchObject({
      b_name3: '휠체어',
      quantity: 2,
    })
  })

  test('repairs are identified by their order number', () => {
    const rows = toAsRows([5, 6, 5].map((num) => ({ as_id: num, as_order_id: num, as_date: '2025-03-02' })))
    expect(rows.map(({ num }) => num)).toEqual([5, 6])
  })
})

describe('cells', () => {
  // The second case joins both lists before counting: three names give the first one and "2 more".
  // In the third, the text 'null' counts as no name, so the shop's name is reached.
  test.each<[string, Partial<OrderListRow>, string]>([
    ['one name beside empty ones', { b_name3: '휠체어,null, ', name2: '' }, '휠체어'],
    ['several names of two lists', { b_name3: '휠체어,침대', name2: '거즈' }, '휠체어 외 2개'],
    ['names of a shop', { b_name3: 'null', catalog_name: '물티슈,장갑' }, '물티슈 외 1개'],
    ['a set', { hasSetProduct: true, set_names: '퇴원 세트', b_name3: '침대' }, '퇴원 세트'],
    ['nothing', {}, ''],
  ])('%s', (_, fields, text) => expect(itemSummary(order(fields))).toBe(text))

  test('marks have a fixed order, with each shop once', () => {
    // The shop list has a space and a repeated entry, yet gives three marks. The code neu has no
    // label and is shown as it is.
    const marks = marksOf(
      order({ is_canceled: true, install_confirm_time: '14:00', catalog_source: 'kaha, haimedi,kaha,neu' }),
    )
    expect(marks.map(({ text }) => text)).toEqual(['취소', '확정', '가하', '하이메디', 'neu'])
    expect(marks[1].title).toBe('설치확정시간: 14:00')
    expect(cancellationOf(order())).toBe('취소된 주문')
    // The missing reason leaves no empty place between the separators.
    expect(cancellationOf(order({ cancel_date: '2025-01-02', cancel_manager: '한지우' }))).toBe(
      '2025-01-02 / 담당: 한지우',
    )
  })

  test('a memo of eight characters is not cut', () =>
    expect([shortMemo('여덟글자메모입니'), shortMemo('아홉글자메모입니다')]).toEqual([
      '여덟글자메모입니',
      '아홉글자메모입니...',
    ]))

  // A negative total stands for an order returned as a whole, so no partial return is noted. The
  // returned count may also arrive as text.
  test.each([
    [3, '2', 2],
    [-1, 1, 0],
  ])('of %i pieces with %s returned, %i are noted', (total_quantity, returned_quantity, noted) =>
    expect(returnedOf(order({ total_quantity, returned_quantity }))).toBe(noted),
  )
})

describe('claims', () => {
  // The defaults describe a joint claim with both counts known, so each case changes just the fact
  // it tests.
  const facts = (fields: Partial<ClaimFacts> = {}): ClaimFacts => ({
    receiptType: '동시접수',
    homeCount: '3차 청구',
    mobileCount: '5차',
    claimCount: 0,
    patientType: '일반',
    ...fields,
  })
  const done = { claim_display_status: '청구완료' }

  // The receipt type selects the count: joint shows both, portable only the mobile one, and an
  // empty type none. Without the completed status nothing is shown, even if the facts are known.
  // Diabetes uses the number of claims, and 0 gives an empty text.
  test.each<[Partial<OrderListRow>, ClaimFacts | null, string]>([
    [{ ...oxygen, ...done }, facts(), '3차/5차'],
    [{ ...oxygen, ...done }, facts({ mobileCount: '' }), '3차'],
    [{ ...oxygen, ...done }, facts({ receiptType: '휴대용' }), '5차'],
    [{ ...oxygen, ...done }, facts({ receiptType: '' }), ''],
    [{ ...oxygen, ...done }, null, ''],
    [{ ...oxygen, claim_display_status: '청구진행중' }, facts(), ''],
    [{ ...diabetes, ...done }, facts({ claimCount: 4 }), '4회'],
    [{ ...diabetes, ...done }, facts(), ''],
    [{ hasAssistanceProduct: true, ...done }, facts(), ''],
  ])('%j with %j is claim "%s"', (fields, known, text) =>
    expect(claimCountText(order(fields), known)).toBe(text),
  )

  test('data comes from the newest record; for diabetes, all records are counted', () => {
    // Newest first is the order the function relies on: the home count 2차 comes from the first
    // record. For oxygen the number of records is not taken over, so claimCount stays 0.
    const records = [
      { num: 2, home_count: '2차', patient_type: '기초' },
      { num: 1, home_count: '1차' },
    ]
    expect(claimFactsOf('oxygen', records)).toMatchObject({
      homeCount: '2차',
      patientType: '기초',
      claimCount: 0,
    })
    expect(claimFactsOf('diabetes', records)?.claimCount).toBe(2)
    expect(claimFactsOf('oxygen', [])).toBeNull()
  })

  // Only a special type on an oxygen order is marked; the ordinary type and the rental order give
  // an empty text.
  test.each([
    [oxygen, '차상위', '차상위'],
    [oxygen, '일반', ''],
    [{ hasRentalProduct: true }, '기초', ''],
  ])('%j of a patient "%s" is marked "%s"', (fields, patientType, shown) =>
    expect(specialPatientType(order(fields), facts({ patientType }))).toBe(shown),
  )

  // Oxygen orders need the data whatever their status, since the patient type is shown as well;
  // diabetes orders need it only once the claim is completed.
  test('only rows that show claim data request it', () =>
    expect(
      [oxygen, diabetes, { ...diabetes, ...done }, { hasAssistanceProduct: true, ...done }, {}].map(
        (fields) => needsFacts(order(fields)),
      ),
    ).toEqual([true, false, true, false, false]))

  // In the general tab the rows decide, while the diabetes tab shows claims even for a row without
  // flags. Returns and delivery never do in these cases, not even for oxygen.
  test.each<[OrderTab, Partial<OrderListRow>, boolean]>([
    [Tab.all, oxygen, true],
    [Tab.all, { hasRentalProduct: true }, false],
    [Tab.diabetes, {}, true],
    [Tab.returns, oxygen, false],
    [Tab.delivery, oxygen, false],
  ])('tab %i with %j shows claims: %s', (tab, fields, shown) =>
    expect(showsClaims(tab, [order(fields)])).toBe(shown),
  )
})

describe('conditions', () => {
  test('typed lists are cleaned; an empty form is still a search', () => {
    // The manager holds only separators and vanishes entirely. The chips follow their own fixed
    // order, so the delivery status comes before the item name although it was typed last.
    const params = toSearchParams({ name3: ' 휠체어 , ,침대 ', manager: ' , ', delivery_status: '1' })
    expect(conditionChips(params).map(({ label }) => label)).toEqual([
      '배송상태: 배송완료',
      '품목명: 휠체어,침대',
    ])
    expect(conditionQuery(params)).toEqual({ delivery_status: '1', name3: '휠체어,침대' })
    // Converting an empty form must leave something that counts as a condition, whereas a bare
    // empty orderType does not.
    expect([hasCondition(toSearchParams({})), hasCondition({ orderType: '' })]).toEqual([true, false])
  })

  // The value '1,3' is looked up as a whole and matches no label, so the codes themselves appear;
  // orderType does have a label.
  test('codes without a label are shown unchanged', () =>
    expect(conditionChips({ delivery_method: '1,3', orderType: 'oxygen', bcode: '88' })).toEqual([
      { key: 'delivery_method', label: '배송방법: 1,3' },
      { key: 'orderType', label: '구분: 산소' },
      { key: 'bcode', label: '바코드: 88' },
    ]))
})

test('the delivery board has a fixed order, with unassigned orders last and seven cards a page', () => {
  // The index of each method becomes the order number. Method '3' as text is sorted like a number,
  // while the 6 and the null both land in the last section as orders 3 and 4.
  const methods = [2, '3', 1, 6, null, 1]
  const sections = deliverySections(methods.map((delivery_method, num) => ({ num, delivery_method })))
  expect(sections.map(({ label, orders }) => [label, orders.map(({ num }) => num)])).toEqual([
    ['내방', [2, 5]],
    ['물류 (기관배송)', [1]],
    ['택배', [0]],
    ['미지정', [3, 4]],
  ])
  // Fifteen cards fill pages of 7, 7 and 1; pages are counted from 1, so page 3 holds the single
  // last card.
  const [full] = deliverySections(Array.from({ length: 15 }, (_, num) => ({ num, delivery_method: 1 })))
  expect([sectionPages(full), cardsOfPage(full, 3).length]).toEqual([3, 1])
})
