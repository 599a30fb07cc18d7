import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { ListedOxygenClaim } from '@bridge/server'
import { patientRow } from '../../oxygen/board/patient-row'
import type { ClaimValidationContext } from '../../checks/consistency'
import type { RunFile } from '../run-file'
import { certificateOf, validateAllSelectedPatients, validatePatientForAutomation } from './check'
import { filterFilesByStep, isAutomationTarget, priorityFirst, TAX_PAPERS } from './targets'

beforeAll(() => void vi.setSystemTime('2026-03-02T09:00:00+09:00'))
afterAll(() => void vi.useRealTimers())

const company = { name: '한빛', password: 'pw' }
const whole: ListedOxygenClaim = {
  num: 1,
  order_id: 7,
  name: '김하늘',
  number: '500101-1234567',
  status: '청구등록',
  receipt_type: '가정용',
  oxygen_date: '2026-01-02',
  start_date: '2026-01-02',
  end_date: '2026-12-31',
  disease_name: '만성폐쇄성폐질환',
  disease_code: 'J44',
  doctor_number: '1',
  specialist_number: '2',
  home_start_date: '2026-02-01',
  home_end_date: '2026-02-28',
  home_count: '2차',
  home_oxygen_number: 'A1',
  tax_invoice: 'T1',
  cash_receipt: 'C1',
}
const rowOf = (fields: Partial<ListedOxygenClaim>) => patientRow({ ...whole, ...fields })
const order: ClaimValidationContext = { claimHistory: [whole], eligibility: '일반' }
const filesOf = (...names: string[]): RunFile[] =>
  names.map((fileName) => ({ key: fileName, fileName, documentType: '', url: '', size: 0 }))

test.each<[string, Partial<ListedOxygenClaim>, boolean]>([
  ['waits for its claim', {}, true],
  ['waits for its delegation', { status: '위임내역등록' }, true],
  ['is at an earlier stage', { status: '환자등록' }, false],
  ['is finished', { status: '청구완료' }, false],
  ['is suspended', { suspension_action: '중지' }, false],
  ['has been resumed', { suspension_action: '재개' }, true],
  ['is the last after a return', { is_returned: 1 }, true],
  ['would begin after a return', { is_returned: 1, status: '위임내역등록' }, false],
])('a claim that %s', (_, fields, expected) => {
  expect(isAutomationTarget(rowOf(fields))).toBe(expected)
})

test('first claims and renewals come first, the others keep their order', () => {
  const rows = [
    rowOf({ num: 1 }),
    rowOf({ num: 2, mobile_count: '1차' }),
    rowOf({ num: 3 }),
    rowOf({ num: 4, renewal_home: 1 }),
  ]
  expect(priorityFirst(rows).map(({ id }) => id)).toEqual([2, 4, 1, 3])
})

const PAPERS = [
  '신분증 사본.jpg',
  '위임장.pdf',
  '처방전.pdf',
  '세금계산서.pdf',
  '거래영수증.pdf',
  '표준계약서.pdf',
]
test.each([
  ['위임내역등록', {}, TAX_PAPERS.board, ['신분증 사본.jpg', '위임장.pdf']],
  ['청구등록', {}, TAX_PAPERS.board, ['처방전.pdf', '거래영수증.pdf', '표준계약서.pdf']],
  ['청구등록', { tax_invoice: '' }, TAX_PAPERS.groups, ['처방전.pdf', '세금계산서.pdf', '표준계약서.pdf']],
] as const)('%s with %o sends only its own documents', (step, fields, words, expected) => {
  const sent = filterFilesByStep(filesOf(...PAPERS), step, rowOf(fields), words)
  expect(sent.map(({ fileName }) => fileName).sort()).toEqual([...expected].sort())
})

test.each<[string, Partial<ListedOxygenClaim>, string[], string[]]>([
  ['nothing', {}, [], []],
  ['a number of twelve digits', { number: '500101-123456' }, [], ['주민등록번호']],
  ['no papers for a renewal', { renewal_home: 1 }, [], ['처방전 파일', '표준계약서 파일']],
  ['one paper missing', { renewal_home: 1 }, ['처방전.pdf'], ['표준계약서 파일']],
  ['a first cycle of its other device', { mobile_count: '1차' }, [], []],
  [
    'a first cycle of one of two devices',
    { receipt_type: '동시접수', mobile_count: '1차', mobile_start_date: '2026-02-01' },
    ['처방전.pdf', '계약서.pdf'],
    ['휴대용 사용기간', '휴대용 관리번호'],
  ],
  ['a use that outlasts the prescription', { end_date: '2026-02-27' }, [], ['기간오류']],
  ['a use until its last day', { end_date: '2026-02-28' }, [], []],
  [
    'the claim’s own prescription, although the order has a newer one',
    { end_date: '2026-02-27', order_oxygen_end: '2027-02-27' },
    [],
    ['기간오류'],
  ],
  ['a use that ends today', { home_end_date: '2026-03-02' }, [], ['사용기간']],
  [
    'a use that has not begun',
    { home_start_date: '2026-03-03', home_end_date: '2026-04-02' },
    [],
    ['사용기간', '기간오류'],
  ],
  ['an invoice as a file only', { tax_invoice: '' }, ['세금계산서.pdf'], []],
  ['no invoice', { tax_invoice: '', cash_receipt: null }, [], ['세금계산서', '현금영수증']],
  ['no devices', { receipt_type: '' }, [], ['접수구분']],
])('the check of a claim finds %s', (_, fields, files, expected) => {
  const issues = validatePatientForAutomation(rowOf(fields), '청구등록', filesOf(...files), company, order)
  expect(issues.map(({ field }) => field)).toEqual(expected)
})

test.each<[string, ClaimValidationContext, Partial<ListedOxygenClaim>, object[]]>([
  [
    'a period that ends after the return of the device',
    { returnedOn: { home: '2026-02-10', mobile: '' } },
    {},
    [
      {
        level: 'error',
        isBlocking: true,
        message: '가정용 사용 종료일(2026-02-28)이 기기 회수일(2026-02-10) 이후입니다',
      },
    ],
  ],
  [
    'another patient type',
    { eligibility: '차상위' },
    { patient_type: '일반' },
    [{ level: 'warning', message: '청구의 자격유형(일반)이 고객 정보(차상위)와 다릅니다' }],
  ],
  [
    'the prescription of the order, if the claim has none',
    { order: { oxygen_end: '2026-02-27' } },
    { end_date: null, order_oxygen_end: '2026-02-27' },
    [{ message: '가정용 사용 종료일(2026-02-28)이 처방기간 종료(2026-02-27)를 넘습니다' }],
  ],
  [
    'a cancellation',
    { order: { is_canceled: true } },
    {},
    [{ level: 'error', message: '취소된 주문서입니다', isBlocking: true }],
  ],
  [
    'days that another claim covers',
    {},
    { num: 2 },
    [{ message: expect.stringContaining('청구차수') }, { message: expect.stringContaining('겹칩니다') }],
  ],
])('the check compares a claim with its order: %s', (_, facts, fields, expected) => {
  const known = { ...order, ...facts }
  expect(validatePatientForAutomation(rowOf(fields), '청구등록', [], company, known)).toMatchObject(expected)
})

test('patients are grouped by their worst finding', () => {
  const delegation = { status: '위임내역등록' }
  const orders = new Map([1, 3].map((id) => [id, { ...order, claimHistory: [] }]))
  const rows = [
    rowOf({ num: 1, ...delegation }),
    rowOf({ num: 2, ...delegation }),
    rowOf({ num: 3 }),
    rowOf({ num: 4, status: '환자등록' }),
  ]
  const result = validateAllSelectedPatients(rows, new Map([[2, filesOf('신분증.jpg')]]), company, orders)
  expect(result).toMatchObject({
    errors: [
      { patient: { id: 1 }, issues: [{ field: '신분증 파일' }], warnings: [{ field: '위임장 파일' }] },
    ],
    warnings: [{ patient: { id: 2 }, issues: [{ message: '위임장 파일이 첨부되지 않았습니다' }] }],
    passed: [{ patient: { id: 3 }, step: '청구등록' }],
  })
  const unsigned = validateAllSelectedPatients([rows[2]], new Map(), { name: '', password: ' ' }, orders)
  expect(unsigned.errors[0].issues.map(({ field }) => field)).toEqual(['공인인증서 ID', '공인인증서 PW'])
  const signed = rowOf({ certificate_id: '김하늘', certificate_pw: 'own' })
  const own = validateAllSelectedPatients([signed], new Map(), { name: '', password: '' }, orders)
  expect(own.passed).toHaveLength(1)
  const unknown = new Map([[3, { unread: ['주문서'] }]])
  const unread = validateAllSelectedPatients([rows[2]], new Map(), company, unknown)
  expect(unread.warnings).toMatchObject([{ issues: [{ message: expect.stringContaining('읽지 못해') }] }])
})

test.each([
  ['한빛', 'last year’s', { name: '한빛', password: 'pw' }],
  ['김하늘', 'own', { name: '김하늘', password: 'own' }],
  [null, null, company],
])('a claim with the certificate of %s and the password %s', (certificate_id, certificate_pw, expected) => {
  expect(certificateOf(rowOf({ certificate_id, certificate_pw }), company)).toEqual(expected)
})
