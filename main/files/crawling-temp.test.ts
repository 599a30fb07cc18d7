/*
 * Checks on a real disk which claim folders get removed and who may read them. Each test starts
 * with claims 7 and 8 in a fresh folder.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, utimesSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveCrawlingFiles } from '../automation/attachments'
import { cleanupOnQuit } from '../quit/clean-up'
import { cleanupCrawlingTemp, crawlingTempFolder, crawlingTempRoot, sweepCrawlingTemp } from './crawling-temp'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'crawling-'))
  // Node's `tmpdir` reads TMPDIR on Unix and TEMP on Windows.
  vi.stubEnv('TMPDIR', folder)
  vi.stubEnv('TEMP', folder)
  for (const claim of ['7', '8']) mkdirSync(join(crawlingTempRoot(), claim), { recursive: true })
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})
const left = () => readdirSync(crawlingTempRoot())

test('only the folder of the given claim is removed', async () => {
  await cleanupCrawlingTemp(7)
  expect(left()).toEqual(['8'])
})

// Without the check for slashes, 'a/8' could be shortened to '8' and delete that claim's folder.
test.each(['', ' ', undefined, '.', '..', '../..', 'a/8'])(
  'an invalid id (%j) deletes nothing',
  async (id) => {
    await cleanupCrawlingTemp(id)
    expect(left()).toEqual(['7', '8'])
  },
)

test('other users of the computer can’t read the attachments', async () => {
  const root = crawlingTempRoot()
  const user = vi.spyOn(process as { getuid(): number }, 'getuid').mockReturnValue(4711)
  const { tempDir } = await saveCrawlingFiles({ claimId: 7, files: [] })
  user.mockRestore()
  expect(tempDir).toBe(join(`${root}-4711`, '7'))
  // The mask selects the rights of group and others: 0o700 & 0o077 is 0.
  for (const folder of [tempDir, dirname(tempDir)]) expect(statSync(folder).mode & 0o077).toBe(0)
})

test('folders older than a day are removed', async () => {
  // `utimesSync` takes seconds. 25 hours is just past the limit of 24.
  const old = Date.now() / 1000 - 25 * 3600
  utimesSync(join(crawlingTempRoot(), '7'), old, old)
  await sweepCrawlingTemp()
  expect(left()).toEqual(['8'])
})

test('quitting removes attachments of claims that were never started', async () => {
  // Marks only 8 as used here. The 7 marked by an earlier test lies in another temporary folder.
  crawlingTempFolder(8)
  await cleanupOnQuit()
  expect(left()).toEqual(['7'])
})
