/*
 * Runs `resolveConflicts` against scripted comparisons and answers, and checks which comparison it
 * returns and how often it reads and asks.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { $dialog } from './dialog'
import { resolveConflicts } from './merge-edits'

afterEach(() => vi.restoreAllMocks())

/**
 * Both differ only in `theirs`, which is enough for a new question.
 */
const [one, other] = ['02', '031'].map((theirs) => [{ label: '전화번호', theirs, mine: '010' }])

test.each([
  ['nothing was changed there', [[]], [], 1],
  ['the user would rather leave it', [one], [null], null],
  ['it is as it was asked about', [one, one], ['ok'], 2],
  ['it has changed while the question was open', [one, other, other], ['ok', 'ok'], 3],
  ['the second answer is a no', [one, other], ['ok', null], null],
])('compared again after each question: %s', async (_, conflicts, answers, found) => {
  const question = vi.spyOn($dialog, 'confirm')
  for (const answer of answers) question.mockResolvedValueOnce(answer as 'ok' | null)
  let reads = 0
  // `conflicts[reads]` is evaluated before the increment, so the first comparison takes entry 0
  // and is numbered 1.
  const compare = async () => ({ conflicts: conflicts[reads], read: ++reads })
  expect((await resolveConflicts(compare))?.read ?? null).toBe(found)
  expect([reads, question.mock.calls.length]).toEqual([conflicts.length, answers.length])
})
