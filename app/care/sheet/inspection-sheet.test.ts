/*
 * Checks how a sheet is put together from the target, the stored rows and the session, and how it
 * is laid out for export.
 */
import { expect, test } from 'vitest'
import { lacksDay, newVisit, sheetOf, sheetTable } from './inspection-sheet'

/**
 * The "-" must win over the stored number "H-9", while the cycle must give way to the stored
 * "3개월".
 */
const target = { num: 1, name: '김하늘', productName: 'A, B', barcode: '-', visitCycle: '1년' }
const stored = {
  company_name: '-',
  manager_name: '박도윤',
  visit_cycle: '3개월',
  oxy_number: 'H-9',
  memo: '-',
}

test('a sheet shows stored values; the target and the session fill in the rest', () => {
  const visits = [
    { ...stored, visit_date: '2026-04-01', noise_level: '41' },
    { ...stored, disinfection: 'O' },
  ]
  const sheet = sheetOf(target, visits, { company: '한빛', manager: '한지우' })
  expect(sheet).toMatchObject({
    patient_name: '김하늘',
    company_name: '한빛',
    manager_name: '박도윤',
    visit_cycle: '3개월',
    device_model: 'A, B',
    oxy_number: '',
    memo: '',
  })
  // A visit without a date is kept, so that the user can add the date.
  expect(sheet.visits.map(lacksDay)).toEqual([false, true])
  // A stored row with header values only makes no visit.
  expect(sheetOf(target, [stored], { company: '', manager: '' }).visits).toEqual([])
  // An entirely empty visit does not lack a day, since there is nothing to date.
  expect([newVisit(), newVisit('2026-04-01')].map(lacksDay)).toEqual([false, false])

  const { above, rows } = sheetTable(sheet)
  // Index 2 is the first header line, after the title and an empty line.
  expect(above![2]).toEqual(['수진자성명', '김하늘', '', '업체명', '한빛', '', '담당자', '박도윤'])
  expect(rows[0].slice(0, 5)).toEqual(['2026-04-01', '', '', '', '41'])
})
