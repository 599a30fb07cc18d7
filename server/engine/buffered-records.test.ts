/*
 * Compares records held in memory with the same records in an SQL file, using one temporary
 * database seen through both `stored` and `buffered`. Setup puts a row in the file first, then
 * adds, changes and removes rows through the buffer. The first test calls `write`, and the
 * comparisons after it depend on that: run alone, they would find only 'Old' in the file.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SqlFile } from './database'
import { BufferedRecords } from './buffered-records'
import { prepareTables, Records, type ListOptions, type Tables, type Where } from './store'

const tables: Tables = {
  things: {
    columns: { name: 'text', size: 'integer', day: 'text', owner: 'integer' },
    defaults: { colour: 'red' },
    derived: (row) => ({ label: `${row.name}/${row.size}` }),
    sequence: 'all',
  },
  others: { sequence: 'all', first: 100 },
}
const folder = mkdtempSync(join(tmpdir(), 'records-'))
const file = new SqlFile(join(folder, 'records.db'))
const stored = new Records(file, tables, 1)
/**
 * A table's rows are loaded when it is first used, so this can be built before the tables exist.
 */
const buffered = new BufferedRecords(stored)

beforeAll(() => {
  prepareTables(file, tables)
  // If the company filter failed, this second 'Old' would show up in the lists below.
  const otherCompany = new Records(file, tables, 2)
  for (const records of [stored, otherCompany])
    records.add('things', { name: 'Old', size: 3, day: '2026-01-01' })
  const rows = [
    { name: 'Apple', size: 1, day: '2026-01-02', owner: 7, isNew: true },
    { name: 'apple pie', size: 2, day: '2026-02-01', owner: null },
    { name: 'Pear', size: 10, day: null, owner: 7, colour: 'green' },
    { name: 'Gone', size: 5 },
  ]
  for (const row of rows) buffered.add('things', row)
  buffered.change('things', 1, { size: 4, colour: 'blue' })
  buffered.change('things', 3, { owner: 8 })
  // 'Gone' was never written, so removing it only has to drop it from memory.
  buffered.remove('things', { name: 'Gone' })
})
afterAll(() => {
  file.close()
  rmSync(folder, { recursive: true, force: true })
})

test('buffered records are written only by write(), and then equal those in the file', () => {
  expect(stored.list('things').map((row) => row.name)).toEqual(['Old'])
  // Both tables draw on sequence 'all'. Its last number is still far below 100, so `first`
  // decides.
  expect(buffered.add('others', {}).id).toBe(100)
  const before = buffered.list('things')
  buffered.write()
  expect(stored.list('things')).toEqual(before)
  expect(before[0]).toMatchObject({ label: 'Old/4', colour: 'blue', companykey: 1 })
  expect(stored.add('things', {}).id).toBe(101)
  // `buffered` loaded its rows earlier and does not see 101, so a leftover row would break the
  // comparisons below.
  stored.remove('things', { id: 101 })
})

// Memory and file must give the same results.
test.each<[Where, ListOptions?]>([
  [{}],
  [{ id: 3 }],
  [{ name: 'Apple' }],
  [{ name: 'apple' }],
  [{ owner: 7 }],
  [{ owner: null }],
  [{ owner: '7' }],
  [{ owner: undefined, size: 10 }],
  [{ size: [1, 10] }],
  [{ isNew: 1 }],
  [{ isNew: true }],
  [{ name: { contains: 'APPLE' } }],
  [{ name: { contains: ['pie', 'ea'] } }],
  [{ day: { from: '2026-01-02', to: '2026-01-31' } }],
  [{ day: { from: null } }],
  [{ owner: { not: 7 } }],
  [{ colour: { not: 'red' } }],
  [{}, { sort: 'colour, size desc' }],
  [{}, { sort: 'day desc', limit: 2, offset: 1 }],
  [{}, { search: { text: ' apple ', in: ['name', 'colour'] } }],
])('%o %o', (where, options) => {
  const names = (records: Records) => records.list('things', where, options).map((row) => row.name)
  expect(names(buffered)).toEqual(names(stored))
  // The count ignores limit and offset: with limit 2 the list has two names, but the count is 4.
  expect(buffered.count('things', where, options?.search)).toBe(
    stored.count('things', where, options?.search),
  )
})
