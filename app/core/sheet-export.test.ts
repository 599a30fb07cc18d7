// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { fakeServer } from '@/testing/fake-server'
import { $globalState } from './global-state'
import { $toast } from './notify'
import { exportSheet } from './sheet-export'

/**
 * `vi.mock` is moved above the imports, so the mock it uses has to be created there too.
 */
const save = vi.hoisted(() => vi.fn())
vi.mock('./save-file', () => ({ saveFile: save }))
afterEach(() => vi.restoreAllMocks())

test.each([
  ['admin', false, true],
  ['test', false, false],
  ['test', true, true],
])('%s exports a list (open to all: %s): %s', async (id, openToAll, isSaved) => {
  // The cases share `save`, and the count below must start from zero.
  save.mockClear()
  const warned = vi.spyOn($toast, 'warning')
  fakeServer({ 'POST /downloadCareDashboardExcel': () => new Blob(['x']) })
  $globalState.id = id
  expect(
    await exportSheet({ name: '목록', headers: ['이름'], rows: [['김하늘']], widths: [10] }, { openToAll }),
  ).toBe(isSaved)
  // Pairs of saves and warnings: a refusal warns once and writes no file, a success does the
  // reverse.
  expect([save.mock.calls.length, warned.mock.calls.length]).toEqual(isSaved ? [1, 0] : [0, 1])
})
