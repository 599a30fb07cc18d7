import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ReleaseFeed } from '../testing/release-feed'
import { addDriverLibrary } from '../testing/mock-crawlers'
import { repairAndRemember, repairCrawlerScripts } from './integrity'
import { EXPECTED_SCRIPTS } from './repair-plan'
import { readCrawlerRecoveryMarker, type CrawlerFolders } from './script-folders'
import { collectLatestVersions, installPendingScripts, updateCrawlerScripts } from './script-update'
import { stageScripts } from './staged-scripts'

vi.setConfig({ testTimeout: 30_000 })

let feed: ReleaseFeed
let root: string
let folders: CrawlerFolders

beforeAll(async () => {
  feed = await ReleaseFeed.start()
  const data = mkdtempSync(join(tmpdir(), 'update-data-'))
  vi.stubEnv('CORVANTA_USER_DATA', data)
  const releaseFeed = { api: feed.url, repository: 'firm/releases', token: feed.token }
  writeFileSync(join(data, 'settings.json'), JSON.stringify({ releaseFeed }))
})
afterAll(() => {
  feed.close()
  rmSync(process.env.CORVANTA_USER_DATA!, { recursive: true })
  vi.unstubAllEnvs()
})

/** The content of every script is its version. */
const scripts = (version: string, names = EXPECTED_SCRIPTS) =>
  Object.fromEntries(names.map((name) => [name, version]))

function write(folder: string, files: Record<string, string>) {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), content)
  }
}
const read = (folder: string, name: string) =>
  existsSync(join(folder, name)) ? readFileSync(join(folder, name), 'utf8') : null
const versionsIn = (folder: string) => [
  ...new Set(EXPECTED_SCRIPTS.map((name) => read(folder, name))),
  read(folder, 'version.txt'),
]

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'update-'))
  const [primary, unpacked] = [join(root, 'crawlers'), join(root, 'app/crawlers')]
  folders = { packaged: true, primary, unpacked, candidates: [primary, unpacked] }
  for (const folder of [primary, unpacked]) write(folder, { ...scripts('1.0'), 'version.txt': '1.0' })
  addDriverLibrary(root)
  write(primary, { 'data/list.json': 'old', 'own.txt': 'kept' })
  rmSync(join(process.env.CORVANTA_USER_DATA!, 'crawler-recovery.json'), { force: true })
  repairAndRemember({ ...folders, packaged: false })
  return () => rmSync(root, { recursive: true, force: true })
})
const update = (inUse = false) => updateCrawlerScripts({ isInUse: () => inUse, folders })

test('a new release replaces both copies; the token goes to the feed alone', async () => {
  feed.publish({ version: '1.1', scripts: { ...scripts('1.1'), 'data/list.json': 'new' } })
  expect(await update()).toEqual({
    success: true,
    updated: true,
    currentVersion: '1.0',
    latestVersion: '1.1',
  })
  expect(versionsIn(folders.primary)).toEqual(['1.1', '1.1'])
  expect(versionsIn(folders.unpacked)).toEqual(['1.1', '1.1'])
  expect([read(folders.primary, 'data/list.json'), read(folders.primary, 'own.txt')]).toEqual(['new', 'kept'])
  expect(readdirSync(folders.primary)).not.toContain('.update')
  for (const request of feed.requests)
    expect(request.includes(feed.token), request).toBe(!request.startsWith('storage'))

  feed.requests.length = 0
  expect(await update()).toMatchObject({ success: true, updated: false, currentVersion: '1.1' })
  expect(feed.requests.filter((request) => request.includes('crawlers.zip'))).toEqual([])
})

test.each([
  ['wrong digest', { scripts: scripts('1.1'), digest: `sha256:${'0'.repeat(64)}` }, /SHA-256/],
  [
    'path outside the folder',
    { scripts: { ...scripts('1.1'), '../../evil.js': 'x' } },
    /invalid relative path/,
  ],
  ['absolute path', { scripts: { ...scripts('1.1'), '/evil.js': 'x' } }, /absolute path/],
  ['no archive', {}, /crawlers\.zip asset/],
])('%s: the update is refused and the old scripts stay', async (_, release, reason) => {
  feed.publish({ version: '1.1', ...release })
  expect(await update()).toEqual({ success: false, kind: 'unknown', error: expect.stringMatching(reason) })
  expect(versionsIn(folders.primary)).toEqual(['1.0', '1.0'])
  expect(existsSync(join(root, '../evil.js'))).toBe(false)
})

test('a feed without version or access is reported to the user', async () => {
  const noVersion = { success: false, error: 'crawlers-version.json asset을 찾을 수 없습니다.' }
  feed.publish({ scripts: scripts('1.1') })
  expect(await update()).toEqual(noVersion)
  feed.publish({ version: '', scripts: scripts('1.1') })
  expect(await update()).toEqual(noVersion)
  const { token } = feed
  feed.token = 'another'
  expect(await update()).toEqual({
    success: false,
    kind: 'auth',
    error: 'GitHub 인증에 실패했습니다(토큰 만료·권한).',
  })
  feed.token = token
})

test('scripts in use are replaced at the next start', async () => {
  feed.publish({ version: '1.1', scripts: scripts('1.1') })
  expect(await update(true)).toMatchObject({ updated: true, latestVersion: '1.1' })
  expect(versionsIn(folders.primary)).toEqual(['1.0', '1.0'])
  expect(await collectLatestVersions(folders)).toMatchObject({ crawler: { current: '1.1', upToDate: true } })
  expect(await update(true)).toMatchObject({ updated: false })
  await installPendingScripts(folders)
  expect([versionsIn(folders.primary), versionsIn(folders.unpacked)]).toEqual([
    ['1.1', '1.1'],
    ['1.1', '1.1'],
  ])
})

test('an interrupted update leaves either the old set or the new one', async () => {
  const files = Object.entries(scripts('1.1')).map(([name, text]) => ({ name, data: Buffer.from(text) }))
  const staged = join(folders.primary, '.update')

  // Interrupted while unpacking: the new scripts are not marked as complete.
  await stageScripts(folders.primary, '1.1', files)
  rmSync(join(staged, 'ready.json'))
  await installPendingScripts(folders)
  expect(versionsIn(folders.primary)).toEqual(['1.0', '1.0'])

  // Interrupted while moving them into place: only the first ones are installed.
  await stageScripts(folders.primary, '1.1', files)
  for (const { name } of files.slice(0, 3)) {
    write(join(staged, 'old'), { [name]: '1.0' })
    write(folders.primary, { [name]: '1.1' })
    rmSync(join(staged, 'files', name))
  }
  await installPendingScripts(folders)
  expect(versionsIn(folders.primary)).toEqual(['1.1', '1.1'])

  // One script can't be written: the ones before it are restored.
  const last = files.at(-1)!.name
  rmSync(join(folders.primary, last))
  write(join(folders.primary, last), { inside: '' })
  const before = readdirSync(folders.primary).sort()
  await stageScripts(
    folders.primary,
    '1.2',
    files.map(({ name }) => ({ name, data: Buffer.from('1.2') })),
  )
  await installPendingScripts(folders)
  expect(readdirSync(folders.primary).sort()).toEqual(before)
  expect(EXPECTED_SCRIPTS.slice(0, -1).map((name) => read(folders.primary, name))).not.toContain('1.2')
  expect(read(folders.primary, 'version.txt')).toBe('1.1')
})

test('scripts missing in both copies are downloaded once', async () => {
  for (const folder of [folders.primary, folders.unpacked])
    for (const name of ['phoneUtils.js', 'reClaimListScript.js']) rmSync(join(folder, name))
  const released = scripts(
    '1.0',
    EXPECTED_SCRIPTS.filter((name) => name !== 'reClaimListScript.js'),
  )
  feed.publish({ version: '1.0', scripts: released })
  repairAndRemember(folders)
  expect(await update()).toMatchObject({ updated: true })
  expect(read(folders.primary, 'phoneUtils.js')).toBe('1.0')
  const unresolved = ['reClaimListScript.js']
  expect(readCrawlerRecoveryMarker()).toEqual({ version: '1.0', unresolved })
  expect(await update()).toMatchObject({ updated: false, missing: unresolved })
})

test('the copies repair each other, but never mix two versions', () => {
  rmSync(join(folders.primary, 'logStreamer.js'))
  write(folders.primary, { 'extra.js': 'x' })
  expect(repairCrawlerScripts(folders).restored).toBe(2)
  expect([read(folders.primary, 'logStreamer.js'), read(folders.unpacked, 'extra.js')]).toEqual(['1.0', 'x'])

  rmSync(join(folders.primary, 'logStreamer.js'))
  write(folders.unpacked, { 'version.txt': '0.9' })
  expect(repairCrawlerScripts(folders)).toEqual({ stillMissing: ['logStreamer.js'], restored: 0 })

  for (const folder of [folders.primary, folders.unpacked]) rmSync(folder, { recursive: true })
  expect(repairCrawlerScripts(folders).stillMissing).toEqual(EXPECTED_SCRIPTS)
  expect(repairCrawlerScripts({ ...folders, packaged: false })).toEqual({ stillMissing: [], restored: 0 })
})

test('the version check reports the released versions, if there are any', async () => {
  feed.publish({ version: '1.0' }, 'v1.0.0')
  expect(await collectLatestVersions(folders)).toMatchObject({
    program: { latest: '1.0.0', upToDate: true },
    crawler: { current: '1.0', latest: '1.0', upToDate: true },
  })
  feed.publish({}, 'crawlers-latest')
  expect(await collectLatestVersions(folders)).toMatchObject({
    program: { latest: '', upToDate: false },
    crawler: { latest: '', upToDate: false },
  })
})
