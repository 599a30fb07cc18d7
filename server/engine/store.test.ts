/*
 * Tests the record store against real SQLite databases in memory, through the same `prepareTables`
 * and `Records` that the server uses. Each test opens its own database, so none depends on
 * another's records. They cover filters and company separation, changes, numbering, nested
 * transactions, and a table whose definition grows.
 */
import { expect, test } from 'vitest'
import { SqlFile } from './database'
import { prepareTables, Records, type Tables, type Where } from './store'

/**
 * The default is evaluated at each call, giving a fresh database. Passing a file opens existing
 * records under another definition.
 */
function open(tables: Tables, file = new SqlFile(':memory:')): Records {
  prepareTables(file, tables)
  return new Records(file, tables)
}

/**
 * `town`, `flag` and `note` are left undeclared, so the tests also exercise fields stored in the
 * JSON column `rest`.
 */
const people: Tables = { people: { key: 'num', columns: { name: 'text', age: 'integer' } } }

test.each<[Where, string[]]>([
  [{ name: '가람' }, ['가람']],
  [{ age: [30, 50] }, ['가람', '나래']],
  [{ age: { from: 40, to: 50 } }, ['나래', "'; drop table people --"]],
  [{ age: { not: 30 }, town: { contains: 'SEOUL' } }, ['나래']],
  [{ name: { contains: ['람', '래'] } }, ['가람', '나래']],
  [{ town: null }, ["'; drop table people --"]],
  [{ age: undefined, flag: 1 }, ['가람']],
])('%j', (where, names) => {
  const records = open(people).of(1)
  // `true` is stored as 1, which is why the filter `flag: 1` finds it.
  records.add('people', { name: '가람', age: 30, town: 'Busan', flag: true })
  records.add('people', { name: '나래', age: 50, town: 'Seoul' })
  // The quote must stay data, both when stored and when listed. Having no `town`, this record is
  // also the one that `town: null` finds.
  records.add('people', { name: "'; drop table people --", age: 40 })
  // Fits several of the filters, such as the name alone, but belongs to company 2. If it leaked,
  // those lists would gain a name and `all` would be 4.
  records.of(2).add('people', { name: '가람', age: 30, flag: true, town: 'Seoul' })
  expect(records.list('people', where).map((row) => row.name)).toEqual(names)
  expect(records.counts('people', { found: [where], all: [{}] })).toEqual({ found: names.length, all: 3 })
})

test('a change leaves absent fields alone, clears with null and cannot move a record to another company', () => {
  const records = open(people).of(1)
  const { num } = records.add('people', { name: '가람', age: 30, town: 'Busan' })
  // `companykey` and `num` are first written like other fields, then put back from the earlier
  // record.
  records.change('people', num, { age: null, town: undefined, companykey: 2, num: 99, note: '새' })
  expect(records.get('people', num)).toMatchObject({
    num,
    companykey: 1,
    name: '가람',
    age: null,
    town: 'Busan',
    note: '새',
  })
})

test('tables that share a sequence never assign a number twice, even after a given number', () => {
  const records = open({ orders: { sequence: 's', first: 10 }, returns: { sequence: 's', first: 10 } })
  const numbers = [
    records.add('orders', {}).id,
    records.add('returns', {}).id,
    records.add('orders', { id: 50 }).id,
    records.add('returns', {}).id,
  ]
  // The given 50 raises the shared counter from 11, so the next table continues at 51.
  expect(numbers).toEqual([10, 11, 50, 51])
})

test('a failed transaction is rolled back, and its afterCommit tasks do not run', () => {
  const records = open(people)
  let after = 0
  const work = (fail: boolean) => () => {
    records.add('people', { name: '가람' })
    records.afterCommit(() => after++)
    if (fail) throw new Error('no')
  }
  expect(() => records.transaction(work(true))).toThrow('no')
  expect([records.count('people'), after]).toEqual([0, 0])
  records.transaction(work(false))
  expect([records.count('people'), after]).toEqual([1, 1])

  // A part that is refused undoes nothing else.
  records.transaction(() => {
    records.transaction(work(false))
    expect(() => records.transaction(work(true))).toThrow('no')
    records.transaction(work(false))
    // Still 1 from the earlier transaction: tasks of an inner transaction wait until the outermost
    // one commits. The two that succeed then bring both totals to 3.
    expect(after).toBe(1)
  })
  expect([records.count('people'), after]).toEqual([3, 3])
})

test('a table gains columns and derived fields without losing data', () => {
  const file = new SqlFile(':memory:')
  open({ people: {} }, file).add('people', { name: '가람', town: 'Busan' })
  const derived = (row: { name?: string }) => ({ length: row.name?.length })
  const records = open({ people: { columns: { name: 'text', length: 'integer' }, derived } }, file)
  // `name` has moved from `rest` into its new column, and `length` was computed for the existing
  // record. The query reads real columns, so it would fail without them.
  expect(records.query('select name, length from people')).toEqual([{ name: '가람', length: 2 }])
  expect(records.list('people', { town: 'Busan' })).toHaveLength(1)
})
