import { beforeEach, expect, test, vi } from 'vitest'
import type { ConfirmCardRequest } from '@bridge'
import { newestRelease, NoReleaseError, archiveName, type ProgramRelease } from './release'
import { nextCheck } from './schedule'
import { UpdaterService } from './updater'
import { isNewer, nextVersionLabel } from './version'

test.each([
  ['8:59', '9:00'],
  ['9:00', '12:00'],
  ['12:00', '15:00'],
  ['18:30', 'tomorrow 9:00'],
])('the check after %s is at %s', (now, next) => {
  const at = (text: string) => {
    const [hour, minute] = text.replace('tomorrow ', '').split(':').map(Number)
    return new Date(2024, 1, text.startsWith('tomorrow') ? 29 + 1 : 29, hour, minute)
  }
  expect(nextCheck(at(now))).toEqual(at(next))
})

test('versions are compared by number; a preview gets the next one', () => {
  expect(
    ['1.10.0', 'v2.0.0', '1.9.0', '1.2.3', '1.2', 'crawlers-latest'].map((v) => isNewer(v, '1.9.0')),
  ).toEqual([true, true, false, false, false, false])
  expect(['2.5.3', '2.5', '', '2.5.x'].map(nextVersionLabel)).toEqual(['2.5.4', '2.5', '0.0.1', '2.5.x'])
})

test('the newest release of the program is found among all releases', () => {
  const release = (tag_name: string, more = {}) => ({
    tag_name,
    assets: [{ name: archiveName(tag_name.slice(1)), url: '' }],
    ...more,
  })
  const releases = [
    { tag_name: 'crawlers-latest', assets: [{ name: 'crawlers.zip', url: '' }] },
    release('v1.9.0'),
    release('v1.10.0'),
    release('v3.0.0', { prerelease: true }),
    release('v4.0.0', { assets: [] }),
  ]
  expect(newestRelease(releases)).toMatchObject({ version: '1.10.0', releaseName: 'v1.10.0' })
  expect(newestRelease(releases.slice(0, 1))).toBeNull()
})

const release: ProgramRelease = {
  version: '1.1.0',
  releaseName: '',
  releaseDate: '',
  archive: { name: '', url: '' },
}
let answers: number[]
let asked: ConfirmCardRequest[]
let steps: string[]
let downloaded: { resolve(): void; reject(error: Error): void }
let installing: () => Promise<void>
let quitting: boolean
let updater: UpdaterService
const find = vi.fn(async (): Promise<ProgramRelease | null> => release)
const step = (name: string) => async () => void steps.push(name)

beforeEach(() => {
  ;[answers, asked, steps, quitting] = [[], [], [], false]
  installing = async () => {}
  find.mockReset().mockResolvedValue(release)
  updater = new UpdaterService({
    version: '1.0.0',
    packaged: true,
    canUpdate: () => true,
    find,
    prepare: () => {
      steps.push('download')
      return new Promise((resolve, reject) => (downloaded = { resolve, reject }))
    },
    install: (version) => {
      steps.push('install ' + version)
      return installing()
    },
    discard: step('discard'),
    ask: async (question) => {
      asked.push(question)
      return { response: answers.shift() ?? 1 }
    },
    progress: {
      showDownload: step('download window'),
      showInstallation: step('installing window'),
      setPercent: () => {},
      close: step('close window'),
    },
    messageBox: async ({ title, detail }) => void steps.push(title, detail!),
    isQuitting: () => quitting,
    markQuitting: (on) => (quitting = on),
    cleanup: step('clean-up'),
    resume: step('resume'),
    hideMainWindow: step('hide'),
    showMainWindow: step('show'),
    quit: step('quit'),
    exit: () => {},
  })
})
/** Runs everything that does not wait for the test. */
const settle = () => new Promise((resolve) => setTimeout(resolve, 5))

test('"now" shows the download, installs it and quits the program', async () => {
  answers = [0]
  await updater.check()
  await settle()
  expect(asked[0]).toMatchObject({ currentVersion: '1.0.0', nextVersion: '1.1.0', defaultId: 1, cancelId: 1 })
  expect(steps).toEqual(['download', 'download window'])
  downloaded.resolve()
  await settle()
  expect(steps.slice(2)).toEqual(['installing window', 'hide', 'clean-up', 'install 1.1.0', 'quit'])
  expect(quitting).toBe(true)
})

test('"later" installs when the program quits; only a check by the user asks again', async () => {
  await updater.check()
  await settle()
  expect(updater.hasPendingUpdate()).toBe(false)
  downloaded.resolve()
  await settle()
  await updater.check()
  await settle()
  expect(asked).toHaveLength(1)
  await updater.check({ byUser: true })
  await settle()
  expect(asked).toHaveLength(2)
  expect(steps).toEqual(['download'])
  expect(await updater.installPendingUpdate()).toBe(true)
  expect(steps).toEqual(['download', 'install 1.1.0'])
})

test('a failed download leaves the program as it was, and the next check tries again', async () => {
  answers = [0]
  await updater.check()
  await settle()
  downloaded.reject(new Error('digest'))
  await settle()
  expect(steps).toEqual(['download', 'download window', 'close window'])
  expect(updater.hasPendingUpdate()).toBe(false)
  await updater.check()
  expect(steps.at(-1)).toBe('download')
})

test('a full disk is reported if the user waits for the update', async () => {
  answers = [0]
  await updater.check()
  await settle()
  downloaded.reject(Object.assign(new Error('write'), { code: 'ENOSPC' }))
  await settle()
  expect(steps.slice(2)).toEqual([
    'close window',
    '업데이트 실패',
    expect.stringContaining('디스크 공간이 부족'),
  ])
})

test('after a failed installation the program restarts what the clean-up ended', async () => {
  answers = [0]
  installing = () => Promise.reject(new Error('EACCES'))
  await updater.check()
  downloaded.resolve()
  await settle()
  const after = steps.slice(steps.indexOf('install 1.1.0') + 1)
  expect(after.slice(0, 5)).toEqual(['discard', 'close window', 'resume', 'show', '업데이트 실패'])
  expect(after[5]).toMatch(
    /^프로그램은 현재 버전으로 계속.*\n다음 실행 시 자동으로 다시 시도됩니다\.\n\n.*EACCES/,
  )
  expect(quitting).toBe(false)
  expect(updater.hasPendingUpdate()).toBe(false)
})

test('a feed without releases is reported once, and only the user can check again', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  find.mockRejectedValue(new NoReleaseError())
  await updater.checkForUpdates()
  await updater.checkForUpdates()
  await expect(updater.check({ byUser: true })).rejects.toThrow()
  expect(find).toHaveBeenCalledTimes(2)
  expect(warn.mock.calls.filter(([line]) => /릴리즈 없음/.test(line))).toHaveLength(1)
  warn.mockRestore()
})
