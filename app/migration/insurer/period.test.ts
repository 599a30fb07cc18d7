import { expect, test } from 'vitest'
import { choiceOf, isClosedBrowser, monthNames, monthsOf, oneMonthLimit, type PeriodEntry } from './period'

const entry = (fields: Partial<PeriodEntry>): PeriodEntry => ({
  option: 'custom',
  startDate: '',
  endDate: '',
  month: '',
  year: '',
  startMonth: '',
  rowMonth: '',
  startRow: '',
  ...fields,
})

test.each([
  ['2024-01-15', '2024-02-14'],
  ['2024-01-31', '2024-03-01'],
  ['2024-12-01', '2024-12-31'],
])('a month from %s ends on %s', (start, end) => expect(oneMonthLimit(start)).toBe(end))

test.each<[Partial<PeriodEntry>, unknown]>([
  [{ startDate: '2024-01-31' }, '시작일과 종료일을 모두 선택해주세요.'],
  [
    { startDate: '2024-01-31', endDate: '2024-03-01' },
    { mode: 'days', startDate: '2024-01-31', endDate: '2024-03-01' },
  ],
  [{ startDate: '2024-01-31', endDate: '2024-03-02' }, expect.stringContaining('최대 1개월')],
  [{ startDate: '2024-01-31', endDate: '2024-01-30' }, '시작일이 종료일보다 늦을 수 없습니다.'],
  [
    { option: 'month', month: '2024-02' },
    { mode: 'days', startDate: '2024-02-01', endDate: '2024-02-29' },
  ],
  [
    { option: 'year', year: '2024' },
    { mode: 'year', year: 2024, startMonth: 1 },
  ],
  [{ option: 'customRow', year: '2024', rowMonth: '03', startRow: '0' }, expect.stringContaining('1 이상')],
  [
    { option: 'customRow', year: '2024', rowMonth: '03', startRow: '12' },
    { mode: 'row', year: 2024, month: 3, startRowNumber: 12 },
  ],
])('%o', (fields, choice) => expect(choiceOf(entry(fields))).toEqual(choice))

test('a year is fetched month by month, up to today', () => {
  const ends = (year: number, from: number) =>
    monthsOf(year, from, '2026-03-10').map(({ endDate }) => endDate)
  expect(ends(2026, 1)).toEqual(['2026-01-31', '2026-02-28', '2026-03-10'])
  expect(ends(2026, 5)).toEqual([])
  expect([ends(2025, 1).length, ends(2025, 1).at(-1)]).toEqual([12, '2025-12-31'])
})

test('consecutive months are joined', () => expect(monthNames([1, 3, 4, 5, 12])).toBe('1월, 3월~5월, 12월'))

test('a closed browser is recognized by its error text', () => {
  expect(isClosedBrowser('Error: chrome not reachable (Session info: ...)')).toBe(true)
  expect(isClosedBrowser('공단 사이트 점검 중입니다.')).toBe(false)
})
