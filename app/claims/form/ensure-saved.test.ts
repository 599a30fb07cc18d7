/*
 * Checks `ensureSaved` against a mocked confirmation dialog.
 */
import { expect, test, vi } from 'vitest'
import { $dialog } from '@/core'
import { ensureSaved } from './ensure-saved'

// In the first row the mocked answer is null, which would give false if the dialog were asked. The
// expected true therefore shows that it was skipped.
test.each<[string, boolean, 'ok' | null, boolean, number]>([
  ['without changes there is no question', false, null, true, 0],
  ['changes are saved after a confirmation', true, 'ok', true, 1],
  ['cancelling saves nothing', true, null, false, 0],
])('%s', async (_, isTouched, answer, isSaved, saves) => {
  vi.spyOn($dialog, 'confirm').mockResolvedValue(answer)
  const save = vi.fn(async () => true)
  expect(await ensureSaved(isTouched, save)).toBe(isSaved)
  expect(save).toHaveBeenCalledTimes(saves)
})
