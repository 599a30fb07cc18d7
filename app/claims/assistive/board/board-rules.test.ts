/*
 * Tests the board's rules on plain rows, without a server or a component. Five rows cover a
 * completed, a delegated, a missing, an unread and a paid claim; grouping, hints, progress and
 * ages are all derived from them.
 */
import { expect, test } from 'vitest'
import { progressOf } from '../../board/board-row'
import { agesOf, groupRows, hintsOf, listRows } from './board-rules'
import {
  assistiveRow,
  checkedPapers,
  claimPapers,
  COMPANY_PAPERS,
  deviceClassOf,
  type AssistiveRow,
} from './rows'

/**
 * `null` stands for a claim that was not read, an empty string for an order without a claim.
 */
const row = (num: number, status: string | null, more: object = {}): AssistiveRow =>
  assistiveRow(
    { num, orderdate: '2026-03-01', ...more },
    status === null ? undefined : { claim: status ? { num, status } : null, patientType: '일반' },
  )
const rows = [row(1, '청구완료'), row(2, '위임내역등록'), row(3, ''), row(4, null), row(5, '청구완료')]
/**
 * Row 5 counts as paid although the amount differs.
 */
const groups = groupRows(rows, ({ id }) => (id === 5 ? '금액 상이' : '미입금'))

test('claims are grouped by stage, and those without a tab are listed only under "전체"', () => {
  const ids = (key: Parameters<typeof listRows>[1]) => listRows(groups, key).map(({ id }) => id)
  expect([ids('wait'), ids('done'), ids('paid')]).toEqual([[3], [1], [5]])
  // The full list follows the group order: wait, other, done, paid, unknown.
  expect(ids('')).toEqual([3, 2, 1, 5, 4])
})

test('hints name open claims, and unread claims are not counted', () => {
  expect(hintsOf(groups).map(({ count }) => count)).toEqual([1, 1])
  // One claim is still open here, so the text that everything is completed must not appear.
  const open = groupRows([rows[0], rows[1]], () => '미입금')
  expect(hintsOf(open).map(({ after }) => after)).not.toContain('이 모두 청구완료입니다. ')
  // Row 4 is unread and left out: 2 of 4 are done, which is 50%.
  expect(progressOf(rows)).toEqual({ total: 4, done: 2, pending: 2, rate: 50 })
  // Rows 2 and 3 are open and exactly 30 days old, so they count as `over30` and no longer as
  // `soon`.
  expect(agesOf(rows, '2026-03-31')).toEqual({ over30: 2, over90: 0, soon: 0 })
})

test('devices are classified, and documents recognised by file name', () => {
  const aid = { claim: { num: 1, assistance_device_name: '40 보청기' } }
  expect(deviceClassOf(aid)?.short).toBe('보청기')
  const ready = (papers: Parameters<typeof checkedPapers>[0], files: string[]) =>
    checkedPapers(papers, files).flatMap(({ name, isReady }) => (isReady ? name : []))
  // The welfare card serves as proof of identity.
  const files = ['김하늘 복지카드.jpg', '탑승.png']
  expect(ready(claimPapers({ patientType: '기초' }), files)).toEqual(['신분증', '탑승 사진'])
  expect(ready(COMPANY_PAPERS, ['사업자 등록증.pdf'])).toEqual(['사업자 등록증'])
  expect(ready(COMPANY_PAPERS, ['업소등록증.pdf'])).toEqual(['보조기기 업소 등록증'])
})
