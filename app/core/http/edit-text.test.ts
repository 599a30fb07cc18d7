/*
 * Runs `editText` against a variable that plays the stored record, with the dialogs replaced by
 * spies. Each row gives the text at opening, the typed text, the text stored meanwhile, the
 * answers to the conflict question, and the expected stored text and result.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { $dialog, type PromptOptions } from '../dialogs/dialog'
import { editText } from './edit-text'

afterEach(() => vi.restoreAllMocks())

test.each([
  ['nobody else changed it', '가', '나', '가', [], '나', '나'],
  ['a colleague changed it, I did not', '가', '가', '다', [], '다', '다'],
  ['both changed it, mine is kept', '가', '나', '다', ['ok'], '나', '나'],
  ['both changed it, I cancel', '가', '나', '다', [null], '다', '저장된 내용: 다'],
  ['it was deleted', '가', '나', undefined, [], undefined, '다른 사용자가 이미 삭제한 내용입니다.'],
])('one text: %s', async (_, value, typed, theirs, answers, stored, end) => {
  // Stands in for the dialog: a fault from `check` rejects, so its text becomes the compared
  // result.
  vi.spyOn($dialog, 'prompt').mockImplementation(async ({ check }: PromptOptions) => {
    const fault = await check!(typed)
    if (fault) throw new Error(fault)
    return typed
  })
  const question = vi.spyOn($dialog, 'confirm')
  for (const answer of answers) question.mockResolvedValueOnce(answer as 'ok' | null)
  let now = theirs
  const edited = editText({
    title: '메모',
    value,
    read: async () => now,
    // Saving changes `now`, so the cancelled row proves with '다' that nothing was written.
    save: async (text) => void (now = text),
    failed: '오류',
  })
  expect([await edited.catch(({ message }) => message), now]).toEqual([end, stored])
})
