/*
 * Checks how clients and oxygen entries are matched, which rows turn red and how many people are
 * counted, with a second test for column order and the text of the cycles.
 */
import type { ClientPrescriptionInfo, ClientRecord } from '@bridge/server'
import { expect, test } from 'vitest'
import { clientSheet } from './client-sheet'

/**
 * One number has a hyphen and the other has none. The cases also write the first as 5001011000001,
 * and both spellings must count as equal.
 */
const A = '500101-1000001'
const B = '5001011000002'
/**
 * Every client has the id 1, so duplicates can only be recognised by name and number.
 */
const client = (name: string, number = '', more: Partial<ClientRecord> = {}) =>
  ({ id: 1, type: '비급여', name, number, ...more }) as ClientRecord
const unit = (name: string, number: string, home_oxygen_number: string) => ({
  name,
  number,
  home_oxygen_number,
})

/** The rows as "name unit", red ones marked. */
function rowsOf(clients: ClientRecord[], info: ClientPrescriptionInfo) {
  // The keys are given in reverse, yet the name comes first in each row, because the sheet keeps
  // its own order.
  const { rows, redRows, clients: count } = clientSheet(clients, info, ['homeOxygenNumber', 'name'])
  return [rows.map((cells, at) => cells.join(' ').trim() + (redRows?.includes(at) ? ' red' : '')), count]
}

// The last number counts clients, not rows: in the final case five clients produce seven rows,
// since two of them share a number with two orders.
test.each<[string, ClientRecord[], ClientPrescriptionInfo, string[], number]>([
  [
    'a row for each running order, none of them red',
    [client('김하늘', A)],
    {
      activeOrders: [unit('김하늘', A, 'H1'), unit('김하늘', '5001011000001', 'H2')],
      returnedNumbers: [A],
    },
    ['김하늘 H1', '김하늘 H2'],
    1,
  ],
  [
    'red without one, with the last prescription',
    [client('김하늘', A)],
    { prescriptions: [unit('김하늘', A, 'H1'), unit('김하늘', A, 'H2')], returnedNumbers: [A] },
    ['김하늘 H2 red'],
    1,
  ],
  ['the same person once', [client('김하늘', A), client('김하늘 ', '5001011000001')], {}, ['김하늘'], 1],
  ['namesakes without a number apart', [client('김하늘'), client('김하늘')], {}, ['김하늘', '김하늘'], 2],
  [
    'by the name where one person has it',
    [client('김하늘', 'L1000000001')],
    { activeOrders: [unit('김 하늘', A, 'H1')] },
    ['김하늘 H1'],
    1,
  ],
  [
    'never the orders of a namesake',
    [client('김하늘', A), client('이바다'), client('이바다', B), client('박가람'), client('정다운', B)],
    {
      activeOrders: [unit('김하늘', B, 'H1'), unit('이바다', '5001011000009', 'H2'), unit('박가람', B, 'H3')],
      returnedClients: [{ name: '이바다' }],
    },
    ['김하늘', '이바다', '이바다 H1', '이바다 H3', '박가람', '정다운 H1', '정다운 H3'],
    5,
  ],
])('%s', (_, clients, info, rows, count) => expect(rowsOf(clients, info)).toEqual([rows, count]))

test('columns keep their order; cycles are written out', () => {
  const info = { prescriptions: [{ number: A, home_count: '3회', mobile_count: 5 }] }
  const { columns, rows } = clientSheet([client('김하늘', A)], info, ['remark', 'billingCount', 'name'])
  expect(columns.map(({ header }) => header)).toEqual(['환자명', '청구 차수', '비고'])
  expect(rows).toEqual([['김하늘', '가정 3차 / 휴대 5차', '']])
})
