/*
 * Checks the board's filters, counts, search and tab clicks against one small set of claims. Seven
 * rows are built through patientRow, so the tests cover the path from a server record to the
 * listed line. Expected lists hold claim numbers in display order. The facts are fixed, today
 * included, so the results don't depend on the day of the run.
 */
import { expect, test } from 'vitest'
import type { ListedOxygenClaim } from '@bridge/server'
import {
  countBoard,
  filterPatients,
  isStageFilterShown,
  listPatients,
  matchesPatientSearch,
  stageAfterPress,
  type BoardChoice,
  type RecipientFlow,
  type StageFilter,
} from './board-rules'
import { patientRow } from './patient-row'

/**
 * Order 30 is basic only through this set, since its rows have no patient type.
 */
const facts = { basicOrderIds: new Set([30]), failedIds: new Set([2]), today: '2026-03-20' }
const all: BoardChoice = { flow: 'all', stage: 'all', year: '', month: '', search: '', order: 'default' }

/**
 * Gives a record in the form the server sends, with the usage month March 2026. The extra fields
 * come last and override these defaults.
 */
const row = (num: number, name: string, order_id: number, status: string, fields: object = {}) =>
  patientRow({
    num,
    name,
    order_id,
    status,
    number: '5003071234567',
    receipt_type: '가정용',
    home_start_date: '2026-03-01',
    home_end_date: '2026-03-31',
    home_count: '2차',
    ...fields,
  } as ListedOxygenClaim)
/**
 * Rows 1 and 2 belong to one patient, as do 4 and 5, to show how claims are folded into a line.
 * Row 7 is returned and should appear only among the terminated ones.
 */
const rows = [
  row(1, '나일반', 10, '청구등록', { tax_invoice: 'T1' }),
  row(2, '나일반', 10, '청구완료', { home_start_date: '2026-02-01', home_end_date: '2026-02-28' }),
  row(3, '다차상', 20, '청구정보저장', { patient_type: '차상위', renewal_home: 1 }),
  row(4, '라등록', 30, '청구등록', { home_count: null }),
  row(5, '라등록', 30, '서류준비', {
    home_start_date: '2026-04-01',
    home_end_date: '2026-04-30',
    home_count: '',
  }),
  row(6, '가중지', 40, '위임내역등록', { suspension_action: '중지' }),
  row(7, '마회수', 50, '청구완료', { is_returned: 1, home_start_date: '2025-01-01' }),
]
/**
 * Filters and then lists, in the same order as the board needs it.
 */
const listed = (choice: Partial<BoardChoice>) => {
  const full = { ...all, ...choice }
  return listPatients(filterPatients(rows, full, facts), full, facts).map(({ id }) => id)
}

test.each<[string, Partial<BoardChoice>, number[]]>([
  ['one line for each patient, basic recipients last', {}, [1, 3, 6, 5]],
  ['waiting claims and renewals, without basic recipients', { stage: 'pending' }, [1, 3, 6]],
  ['a basic recipient at a stage of the portal counts as sent', { stage: 'docSent' }, [4]],
  ['all completed claims', { stage: 'completed' }, [2]],
  ['terminated claims of all months', { stage: 'terminated', month: 3 }, [7]],
  ['suspended ones of the month', { stage: 'suspended', month: 4 }, []],
  ['those with an invoice', { flow: 'normal', stage: 'taxInvoiceHas' }, [1]],
  ['those without', { flow: 'normal', stage: 'taxInvoiceNo' }, [2, 6]],
  ['failed ones', { stage: 'failed' }, [2]],
  ['basic recipients', { flow: 'basic' }, [5]],
  ['by name', { order: 'name-asc' }, [6, 1, 3, 5]],
  ['the newest first', { order: 'latest' }, [6, 5, 3, 1]],
  ['by usage', { flow: 'normal', stage: 'completed', order: 'claim-date' }, [2]],
  ['found by name', { search: ' 다차 ' }, [3]],
])('lists %s', (_, choice, expected) => expect(listed(choice)).toEqual(expected))

// Rows 4 and 5 form one group. The later one, row 5, has an empty count, so the size of the group
// is shown.
test('a basic recipient without a count shows how many claims there are', () => {
  const [basic] = listPatients(filterPatients(rows, { ...all, flow: 'basic' }, facts), all, facts)
  expect(basic.homeCount).toBe('2차')
})

test('counts are those of the flow and the month', () => {
  // Row 3 is due for renewal and appears in the pending list, but the pending count takes only
  // rows 1 and 6. The six records belong to four patients.
  expect(countBoard(rows, all, facts)).toEqual({
    records: 6,
    pending: 2,
    docPrepare: 1,
    docSent: 1,
    completed: 1,
    terminated: 1,
    suspended: 1,
    taxInvoiceHas: 1,
    taxInvoiceNo: 5,
    cashReceiptHas: 0,
    cashReceiptNo: 6,
    flows: { all: 4, normal: 2, chasangwi: 1, basic: 1 },
  })
  // Only row 2 lies in February. Row 7 is still counted as terminated, because returned claims
  // ignore the month.
  expect(countBoard(rows, { flow: 'normal', year: 2026, month: 2 }, facts)).toMatchObject({
    records: 1,
    pending: 0,
    completed: 1,
    terminated: 1,
    flows: { all: 1, normal: 1, chasangwi: 0, basic: 0 },
  })
})

// The invoice filters suit every group but are hidden while all recipients are shown; the failed
// filter is shown everywhere.
test.each<[StageFilter, RecipientFlow[]]>([
  ['pending', ['all', 'normal', 'chasangwi']],
  ['docSent', ['all', 'basic']],
  ['taxInvoiceNo', ['normal', 'chasangwi', 'basic']],
  ['cashReceiptHas', ['normal']],
  ['failed', ['all', 'normal', 'chasangwi', 'basic']],
])('%s is shown to %o', (stage, flows) =>
  expect(
    (['all', 'normal', 'chasangwi', 'basic'] as const).filter((flow) => isStageFilterShown(stage, flow)),
  ).toEqual(flows),
)

// Three digits are too few for a birth date, so 307 finds nothing although it occurs in the
// number. The tag is found with or without its brackets.
test.each([
  ['500307', true],
  ['1950.03', true],
  ['307', false],
  ['김하늘a', true],
  ['김하늘(A)', true],
  ['역삼', true],
  ['없음', false],
])('a search for %s finds the patient: %s', (query, isFound) => {
  const patient = row(1, '김하늘', 1, '', { order_name_tag: 'A', order_address: '서울 강남구 역삼동' })
  expect(matchesPatientSearch(patient, query)).toBe(isFound)
})

// Starting from an unrelated stage, a click selects the first filter of the pair.
test('a tab with two filters switches between them and back to all', () => {
  const press = (stage: StageFilter) => stageAfterPress('taxInvoice', stage)
  expect([press('pending'), press('taxInvoiceNo'), press('taxInvoiceHas')]).toEqual([
    'taxInvoiceNo',
    'taxInvoiceHas',
    'all',
  ])
})
