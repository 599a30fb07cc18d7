/*
 * Checks the merge of simultaneous edits from the single field up to the whole save. Tables of
 * base, mine and theirs go through `mergeEdits`; then `saveCompared` and `resolveConflicts` run
 * with fake `compare`, `send` and dialog answers. There the number of calls matters as much as the
 * result, since each question and each repeated write is a decision of its own.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { $dialog } from '../dialogs/dialog'
import { HttpError } from './error'
import { mergeEdits, resolveConflicts, saveCompared } from './merge-edits'

// `$dialog` is shared by all cases: without this, the calls of `confirm` would add up and the
// counts below would be wrong.
afterEach(() => vi.restoreAllMocks())

test.each<[string, base: unknown, mine: unknown, theirs: unknown, merged: unknown, hasConflict?: boolean]>([
  ['only they changed it', 'a', 'a', 'b', 'b'],
  ['only I changed it', 'a', 'b', 'a', 'b'],
  ['both changed it alike', '1', '5', '5.00', '5'],
  ['both changed it differently', 'a', 'b', 'c', 'b', true],
  ['the server writes nothing as null', null, 'b', '', 'b'],
  ['the server writes numbers and blanks differently', ' 2.50 ', 'b', 2.5, 'b'],
  ['leading zeros count', '010', 'b', '10', 'b', true],
  ['a typed blank is kept', 'a', 'a ', 'a', 'a '],
  ['a typed blank is no reason to ask', 'a', 'a ', 'b', 'b'],
  [
    'objects merge as a whole',
    { bank: 1, no: 2 },
    { bank: 3, no: 2 },
    { bank: 1, no: 4 },
    { bank: 3, no: 2 },
    true,
  ],
])('a field: %s', (_, base, mine, theirs, merged, hasConflict = false) => {
  const found = mergeEdits({ field: base }, { field: mine }, { field: theirs })
  expect([found.merged, found.conflicts]).toEqual([{ field: merged }, hasConflict ? ['field'] : []])
  // A conflict stays open until the record is stored.
  const next = mergeEdits(found.base, found.merged, { field: theirs })
  // The second merge gets the returned base. For a, b, c that is still "a", so the conflict is
  // found again. With "c" as base, their value would look unchanged and "b" would win without a
  // question.
  expect([next.merged, next.conflicts]).toEqual([found.merged, found.conflicts])
})

/**
 * One line for each letter. `_` gives a line with only empty values, which the merge treats as
 * blank and does not count as removed or changed.
 */
const lines = (names: string) => [...names].map((name) => ({ name: name === '_' ? '' : name, count: '' }))
test.each([
  ['both added a line', 'ab', 'abc', 'abd', 'abcd'],
  ['both added the same line', 'ab', 'abc', 'abc', 'abc'],
  ['one added, one removed', 'ab', 'abc', 'b', 'bc'],
  ['each changed another line', 'ab', 'cb', 'ad', 'cd'],
  ['both removed the same line', 'abc', 'a', 'ab', 'a'],
  ['both filled a blank line', '_', 'a', 'b', 'ab'],
  ['both changed the same line', 'ab', 'cb', 'db', null],
  ['one changed the line that the other removed', 'ab', 'cb', 'b', null],
  ['equal lines can not be told apart', 'aa', 'aab', 'a', null],
])('a list: %s', (_, base, mine, theirs, merged) => {
  // In "each changed another line", `b` is dropped from `cb` because they removed it, and their
  // new `d` is appended: `cd`. On a conflict the list stays as in `mine`.
  const found = mergeEdits({ list: lines(base) }, { list: lines(mine) }, { list: lines(theirs) })
  expect(found.merged.list).toEqual(lines(merged ?? mine))
  expect(found.conflicts).toEqual(merged === null ? ['list'] : [])
})

test.each([
  ['a stored record is compared and sent again', false, 2],
  ['a new record is not: it could be created twice', true, 1],
])('after an unknown outcome: %s', async (_, isNew, times) => {
  // Without conflicts no dialog opens, so only the error and `isNew` decide about a second round.
  const compare = vi.fn(async () => ({ isNew, conflicts: [] }))
  const send = vi
    .fn()
    .mockRejectedValueOnce(new HttpError('silence', { url: '' }))
    .mockResolvedValue('stored')
  const end = await saveCompared(compare, send).catch(() => 'failed')
  expect([end, compare.mock.calls.length, send.mock.calls.length]).toEqual([
    isNew ? 'failed' : 'stored',
    times,
    times,
  ])
})

/**
 * Two conflicts about the same field that differ only in the colleague's value, which is enough to
 * ask again.
 */
const [one, other] = ['02', '031'].map((theirs) => [{ label: '전화번호', theirs, mine: '010' }])

test.each([
  ['no conflicts', [[]], [], 1],
  ['the user cancels', [one], [null], null],
  ['the conflict is unchanged', [one, one], ['ok'], 2],
  ['the record changes while the question is open', [one, other, other], ['ok', 'ok'], 3],
  ['the user cancels the second question', [one, other], ['ok', null], null],
])('compared again after each question: %s', async (_, conflicts, answers, found) => {
  const question = vi.spyOn($dialog, 'confirm')
  for (const answer of answers) question.mockResolvedValueOnce(answer as 'ok' | null)
  let reads = 0
  // `conflicts[reads]` is evaluated before `++reads`: the first call gets entry 0 and returns
  // `read: 1`. With `one, other, other` the third comparison equals the one just confirmed and is
  // returned without a question.
  const compare = async () => ({ conflicts: conflicts[reads], read: ++reads })
  expect((await resolveConflicts(compare))?.read ?? null).toBe(found)
  expect([reads, question.mock.calls.length]).toEqual([conflicts.length, answers.length])
})
