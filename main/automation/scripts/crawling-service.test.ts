import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { beforeEach, expect, test, vi } from 'vitest'
import type { CrawlResult, CrawlTask } from '@bridge'
import { setPlatform, type DesktopPlatform } from '../../platform'
import {
  addDriverLibrary,
  answers,
  calls,
  MOCK_CRAWLERS,
  resetMock,
  startedBrowsers,
  streamer,
} from '../testing/mock-crawlers'
import { CrawlingService } from './crawling-service'
import { ScriptModules } from './script-modules'

vi.setConfig({ testTimeout: 30_000 })

const release = vi.fn()
const blockPowerSave = vi.fn(() => release)
let service: CrawlingService

beforeEach(() => {
  vi.clearAllMocks()
  resetMock()
  setPlatform({ blockPowerSave } as unknown as DesktopPlatform)
  service = new CrawlingService(new ScriptModules(() => [MOCK_CRAWLERS]))
})

const company = { certificateName: '회사', cert_password: 'pass-1234' }
const task = (type: string, more: Partial<CrawlTask> = {}): CrawlTask => ({ type, ...company, ...more })
/** The task of this type lasts until the test calls the returned function. */
function holdTask(type: string) {
  let answer!: (result: CrawlResult) => void
  answers[type] = () => new Promise((resolve) => (answer = resolve))
  return (result: CrawlResult) => answer(result)
}
const until = (check: () => unknown) =>
  vi.waitFor(() => expect(check()).toBeTruthy(), { interval: 2, timeout: 20_000 })

test('a task reaches the scripts, and every field of their result is returned', async () => {
  service.modules.loadStreamer()
  answers['check-claim'] = () => ({ success: true, data: { claimData: [] }, statusUpdated: true })
  const result = await service.runTaskForType('claim', task('check-claim', { claim_id: 7, branchId: '32' }))
  expect(result).toEqual({
    success: true,
    data: { claimData: [] },
    statusUpdated: true,
    claimId: 7,
    type: 'check-claim',
  })
  expect(calls[0]).toMatchObject({ category: 'claim', task: { claimId: 7, claim_id: 7 }, options: {} })
  expect(streamer.branchId).toBe('32')
})

test('without a certificate only tasks that need none run', async () => {
  const broken = new CrawlingService(new ScriptModules(() => []))
  await expect(broken.runTaskForType('claim', { type: 'check-claim', certificateName: 'x' })).rejects.toThrow(
    '공인인증서 아이디 또는 비밀번호가 없습니다.',
  )
  answers['navigate-oxygen-list'] = () => ({ success: true })
  expect(await service.runTaskForType('claim', { type: 'navigate-oxygen-list' })).toMatchObject({
    success: true,
  })
})

test('without scripts a run fails with a text that tells the user what to do', async () => {
  const none = new CrawlingService(new ScriptModules(() => ['/nowhere']))
  none.modules.loadStreamer()
  const result = await none.runTaskForType('claim', task('check-claim', { claimId: '1' }))
  expect(result).toMatchObject({
    success: false,
    claimSuccess: false,
    code: 'CRAWLER_MODULE_MISSING',
    claimId: '1',
  })
  expect(result.error).toMatch(/^크롤링 구성 파일이 손상되었습니다\./)
  expect(none.modules.streamer()).toBeNull()
})

test('scripts load inside a package of ES modules, from the copy with a complete driver library', () => {
  const folder = mkdtempSync(join(tmpdir(), 'crawlers-'))
  const copies = ['primary', 'second'].map((name) => join(folder, name))
  try {
    writeFileSync(join(folder, 'package.json'), '{ "type": "module" }')
    for (const copy of copies) {
      cpSync(MOCK_CRAWLERS, copy, { recursive: true })
      rmSync(join(copy, 'package.json'))
    }
    addDriverLibrary(copies[1])

    const modules = new ScriptModules(() => copies)
    modules.loadStreamer()
    expect(modules.streamer()).not.toBeNull()
    expect(modules.isInUse).toBe(false)
    const second = join(copies[1], 'webDriverManager.js')
    expect(modules.ensureLoaded().Browser).toBe(createRequire(second)(second))
    expect(modules.isInUse).toBe(true)

    writeFileSync(join(copies[0], 'logStreamer.js'), 'exports.getStreamer = () => null')
    modules.unload()
    modules.loadStreamer()
    expect(modules.streamer()).toBeNull()
    expect(modules.isInUse).toBe(false)
  } finally {
    rmSync(folder, { recursive: true })
  }
})

test('a category keeps its browser until it is closed or another company signs in', async () => {
  answers['oxygen-claim'] = () => ({ success: true })
  const run = (more = {}) => service.runTaskForType('claim', task('oxygen-claim', more))
  await run()
  await run()
  expect(startedBrowsers).toHaveLength(1)
  startedBrowsers[0].windows = []
  await run()
  expect(startedBrowsers).toHaveLength(2)
  await run({ certificateName: '다른 회사' })
  expect(startedBrowsers.map(({ windows }) => windows.length)).toEqual([0, 0, 1])
})

test('tasks of one category run one after the other; the computer stays awake until the last one ends', async () => {
  const first = holdTask('oxygen-claim')
  const other = holdTask('download-oxygen-template')
  answers['check-claim'] = () => ({ success: true })
  const onWait = vi.fn()
  const runs = [
    service.runTaskForType('claim', task('oxygen-claim')),
    service.runTaskForType('claim', task('check-claim'), undefined, { onWait }),
    service.runTaskForType('migration', task('download-oxygen-template')),
  ]
  await until(() => calls.length === 2)
  expect(calls.map(({ type }) => type)).toEqual(['oxygen-claim', 'download-oxygen-template'])
  expect(onWait).toHaveBeenCalledOnce()
  first({ success: true })
  await runs[1]
  expect(release).not.toHaveBeenCalled()
  other({ success: true })
  await Promise.all(runs)
  expect(blockPowerSave).toHaveBeenCalledOnce()
  expect(release).toHaveBeenCalledOnce()
})

test('a stop ends only its own run', async () => {
  holdTask('oxygen-claim')
  answers['check-claim'] = () => ({ success: true })
  const stops = [new AbortController(), new AbortController()]
  const running = service.runTaskForType('claim', task('oxygen-claim'), undefined, {
    signal: stops[0].signal,
  })
  const waiting = service.runTaskForType('claim', task('re-oxygen-claim'), undefined, {
    signal: stops[1].signal,
  })
  const next = service.runTaskForType('claim', task('check-claim'))
  await until(() => calls.length)

  stops[1].abort()
  expect(await waiting).toMatchObject({ success: false, cancelled: true })
  expect(startedBrowsers[0].windows).toHaveLength(1)
  stops[0].abort()
  expect(await running).toMatchObject({ success: false, cancelled: true })
  expect(startedBrowsers[0].windows).toHaveLength(0)
  expect(await next).toMatchObject({ success: true })
  expect(calls.map(({ type }) => type)).toEqual(['oxygen-claim', 'check-claim'])
})

test('a claim that succeeded just before the stop is reported as done', async () => {
  const answer = holdTask('oxygen-claim')
  const stop = new AbortController()
  const run = service.runTaskForType('claim', task('oxygen-claim'), undefined, { signal: stop.signal })
  await until(() => calls.length)
  answer({ success: true, statusUpdated: true })
  stop.abort()
  expect(await run).toMatchObject({ success: true, statusUpdated: true })
})

test('the error of a failed run contains no password and no resident number', async () => {
  answers['oxygen-claim'] = () => {
    throw new Error('fill("pass-1234") failed for 640825-2345678')
  }
  const client_info = { name: '이바다', resident_num1: '640825', resident_num2: '2345678' }
  const { error } = await service.runTaskForType('claim', task('oxygen-claim', { client_info }))
  expect(error).toMatch(/failed/)
  expect(error).not.toMatch(/pass-1234|2345678/)
})

test('cleanup closes every browser; the next task starts a new one', async () => {
  answers['check-claim'] = () => ({ success: true })
  await service.runTaskForType('claim', task('check-claim'))
  expect(service.status()).toEqual({
    instances: { claim: { isRunning: false, hasProcess: true } },
    anyRunning: false,
  })
  await service.cleanup()
  await delay(0)
  expect(startedBrowsers[0].windows).toEqual([])
  expect(await service.runTaskForType('claim', task('check-claim'))).toMatchObject({ success: true })
})
