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
  vi.stubEnv('TMPDIR', folder)
  vi.stubEnv('TEMP', folder)
  for (const claim of ['7', '8']) mkdirSync(join(crawlingTempRoot(), claim), { recursive: true })
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})
const left = () => readdirSync(crawlingTempRoot())

test('only the folder of the named claim goes', async () => {
  await cleanupCrawlingTemp(7)
  expect(left()).toEqual(['8'])
})

test.each(['', ' ', undefined, '.', '..', '../..', 'a/8'])(
  'an id that names no claim (%j) deletes nothing',
  async (id) => {
    await cleanupCrawlingTemp(id)
    expect(left()).toEqual(['7', '8'])
  },
)

test('the papers of one user of the computer are not in reach of another', async () => {
  const root = crawlingTempRoot()
  const user = vi.spyOn(process as { getuid(): number }, 'getuid').mockReturnValue(4711)
  const { tempDir } = await saveCrawlingFiles({ claimId: 7, files: [] })
  user.mockRestore()
  expect(tempDir).toBe(join(`${root}-4711`, '7'))
  for (const folder of [tempDir, dirname(tempDir)]) expect(statSync(folder).mode & 0o077).toBe(0)
})

test('the sweep takes what is older than a day', async () => {
  const old = Date.now() / 1000 - 25 * 3600
  utimesSync(join(crawlingTempRoot(), '7'), old, old)
  await sweepCrawlingTemp()
  expect(left()).toEqual(['8'])
})

test('attachments whose run never began go with the program', async () => {
  crawlingTempFolder(8)
  await cleanupOnQuit()
  expect(left()).toEqual(['7'])
})
