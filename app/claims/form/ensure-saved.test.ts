import { expect, test, vi } from 'vitest'
import { $dialog } from '@/core'
import { ensureSaved } from './ensure-saved'

test.each<[string, boolean, 'ok' | null, boolean, number]>([
  ['what is stored is issued unasked', false, null, true, 0],
  ['what was typed is saved before', true, 'ok', true, 1],
  ['nothing is issued after a no', true, null, false, 0],
])('%s', async (_, isTouched, answer, isIssued, saves) => {
  vi.spyOn($dialog, 'confirm').mockResolvedValue(answer)
  const save = vi.fn(async () => true)
  expect(await ensureSaved(isTouched, save)).toBe(isIssued)
  expect(save).toHaveBeenCalledTimes(saves)
})
