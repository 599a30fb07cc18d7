import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { chromium, type Browser, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
// @ts-expect-error plain JavaScript
import { build } from '../../scripts/build.mjs'
// @ts-expect-error plain JavaScript
import { createInstallation } from '../../scripts/package.mjs'
// @ts-expect-error plain JavaScript
import { zipFolder } from '../../scripts/package/zip.mjs'
import { inspectDriverRuntime } from '../automation/scripts/driver-runtime'
import { RUNTIME, START_SCRIPT } from './installation'
import { archiveName } from './release'
import { unpack } from './unpack'

interface Package {
  archive: string
  digest: string
}

const TOKEN = 'feed-token-0123456789'
const folder = mkdtempSync(join(tmpdir(), 'corvanta-update-'))
const userData = join(folder, 'data')
const temporary = join(folder, 'tmp')
let installation: string
let packages: Record<string, Package>

/** The program's release in the feed. */
let offered: { version: string; digest: string } | null = null

const address = (server: ReturnType<typeof createServer>) =>
  `http://127.0.0.1:${(server.address() as AddressInfo).port}`

/** Pauses the download halfway, so that the test can read its progress. */
let secondHalf = Promise.resolve()

/** Assets come from another host, which must not get the token. */
const storage = createServer(async ({ url, headers }, reply) => {
  const { archive } = Object.values(packages).find(({ archive }) => basename(archive) === url!.slice(1))!
  const data = readFileSync(archive)
  reply.writeHead(headers.authorization ? 400 : 200, { 'Content-Length': data.length })
  reply.write(data.subarray(0, data.length / 2))
  await secondHalf
  reply.end(data.subarray(data.length / 2))
})
const feed = createServer(({ url, headers }, reply) => {
  if (headers.authorization !== `token ${TOKEN}`) return reply.writeHead(401).end()
  const asset = /^\/assets\/(.+)/.exec(url!)?.[1]
  if (asset) return reply.writeHead(302, { location: `${address(storage)}/${asset}` }).end()
  if (!url!.startsWith('/repos/firm/releases?')) return reply.writeHead(404).end()
  const releases: object[] = [{ tag_name: 'crawlers-latest', assets: [] }]
  if (offered) {
    const name = archiveName(offered.version)
    const digest = `sha256:${offered.digest}`
    const assets = [{ name, digest, url: `${address(feed)}/assets/${name}` }]
    releases.push({ tag_name: `v${offered.version}`, assets })
  }
  reply.end(JSON.stringify(releases))
})

/** A release that fails to start. */
async function broken(version: string): Promise<Package> {
  const program = join(folder, 'broken')
  const files = {
    'package.json': JSON.stringify({ version }),
    [RUNTIME]: '#!/bin/sh\necho "Cannot find module" >&2\nexit 1\n',
    [START_SCRIPT]: '',
  }
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(program, name)), { recursive: true })
    writeFileSync(join(program, name), text, { mode: 0o755 })
  }
  const archive = join(folder, archiveName(version))
  return { archive, digest: await zipFolder(program, archive, 1) }
}

/** Installs the same program under an older version. */
function installBefore(older: string, version: string) {
  const program = join(installation, 'versions', older)
  renameSync(join(installation, 'versions', version), program)
  const description = join(program, 'package.json')
  writeFileSync(description, readFileSync(description, 'utf8').replace(version, older))
  writeFileSync(join(installation, 'current'), older)
}

beforeAll(async () => {
  mkdirSync(temporary)
  await build(['page', 'host', 'server'])
  const valid = await createInstallation({ version: '1.0.1', out: folder, compression: 1, ownRuntime: true })
  packages = { '1.0.1': valid, '1.0.2': await broken('1.0.2') }
  installation = valid.installation
  installBefore('1.0.0', '1.0.1')
  for (const server of [feed, storage]) await once(server.listen(0, '127.0.0.1'), 'listening')
  const releaseFeed = { api: address(feed), repository: 'firm', token: TOKEN }
  // Applies to all users of the installation.
  writeFileSync(join(installation, 'settings.json'), JSON.stringify({ releaseFeed }))
}, 300_000)

afterAll(async () => {
  // If the test failed, programs started from its folder may still be running.
  const lines = execFileSync('ps', ['-eo', 'pid=,args='], { encoding: 'utf8' }).split('\n')
  for (const line of lines.filter((line) => line.includes(installation))) {
    const id = parseInt(line)
    if (id !== process.pid) process.kill(id, 'SIGKILL')
  }
  for (const server of [feed, storage]) server.close()
  await pause(500)
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

let browser: Browser

/** Connects to the browser of the main window, or to that of small windows. */
const connect = (profile: 'browser' | 'windows', folder = userData) => {
  const port = readFileSync(join(folder, profile, 'DevToolsActivePort'), 'utf8').split('\n')[0]
  return chromium.connectOverCDP(`http://127.0.0.1:${port}`)
}

/** Presses the only button of the message box, and returns its text. */
const closeBox = () =>
  vi.waitFor(
    async () => {
      const profile = readdirSync(temporary).find((name) => name.startsWith('corvanta-window-'))
      const box = (await connect(profile as 'windows', temporary)).contexts()[0].pages()[0]
      const text = await box.innerText('main', { timeout: 1000 })
      await box.evaluate(() => void setTimeout(() => document.querySelector('button')!.click(), 50))
      return text
    },
    { timeout: 60_000, interval: 200 },
  )

/** Waits for the main page of the running program. */
async function findPage(): Promise<Page> {
  return vi.waitFor(
    async () => {
      browser = await connect('browser')
      const page = browser
        .contexts()[0]
        .pages()
        .find((page) => page.url().startsWith('https://corvanta.localhost'))
      await page!.waitForFunction(() => !!window.DesktopBridge, null, { timeout: 1000 })
      // Without a listener this connection would answer the page's dialogs instead of the program.
      page!.on('dialog', () => {})
      return page!
    },
    { timeout: 60_000, interval: 200 },
  )
}

/** Waits for the host's question in the main window and presses a button. */
const answer = (page: Page, label: string) =>
  vi.waitFor(
    () =>
      page.evaluate(async (label) => {
        const question = await window.DesktopBridge!.pullConfirmCard()
        if (!question?.buttons.includes(label)) throw new Error(`No question offers "${label}"`)
        void window.DesktopBridge!.respondConfirmCard(question.buttons.indexOf(label))
        return question
      }, label),
    { timeout: 60_000, interval: 100 },
  )

const version = (page: Page) =>
  page.evaluate(async () => (await window.DesktopBridge!.getAppVersions()).appVersion)
const current = () => readFileSync(join(installation, 'current'), 'utf8').trim()

const launch = () =>
  spawn(join(installation, 'corvanta'), {
    stdio: 'ignore',
    env: {
      ...process.env,
      CORVANTA_HEADLESS: '1',
      CORVANTA_DEBUG_PORT: '0',
      CORVANTA_RECORDS: 'few',
      CORVANTA_USER_DATA: userData,
      XDG_CACHE_HOME: join(folder, 'cache'),
      TMPDIR: temporary,
    },
  })

test('an installation finds, checks and installs new versions, now or when it ends', async () => {
  offered = { version: '1.0.1', digest: '0'.repeat(64) }
  let release = () => {}
  secondHalf = new Promise((resolve) => (release = resolve))
  launch()
  let page = await findPage()
  expect(await version(page)).toBe('1.0.0')
  expect(inspectDriverRuntime(join(installation, 'versions/crawlers')).missing).toEqual([])
  // The window has no title bar, so the package contains all files that the web app needs.
  expect(existsSync(join(userData, 'plain-window'))).toBe(false)

  // The progress of a damaged archive is shown, and the archive is rejected.
  expect(await answer(page, '지금 업데이트')).toMatchObject({
    message: '새 버전 (v1.0.1)이 있습니다.',
    currentVersion: '1.0.0',
    nextVersion: '1.0.1',
  })
  const small = await vi.waitFor(() => connect('windows'), { timeout: 30_000, interval: 200 })
  const [progress] = small.contexts()[0].pages()
  await progress.getByText(/^(49|50)%$/).waitFor()
  const closed = progress.waitForEvent('close')
  release()
  await closed
  expect(existsSync(join(installation, 'versions/1.0.1'))).toBe(false)

  // "Later" installs the valid one when the program quits, and starts it.
  offered = { version: '1.0.1', digest: packages['1.0.1'].digest }
  const check = await page.evaluate(() => window.DesktopBridge!.checkForUpdates())
  expect(check).toMatchObject({ success: true, updateInfo: { version: '1.0.1' } })
  await answer(page, '나중에')
  await vi.waitFor(() => expect(existsSync(join(installation, 'versions/1.0.1'))).toBe(true), 60_000)
  expect(current()).toBe('1.0.0')
  offered = { version: '1.0.2', digest: packages['1.0.2'].digest }
  await page.evaluate(() => window.DesktopBridge!.closeWindow())
  await answer(page, '종료')
  await vi.waitFor(() => expect(current()).toBe('1.0.1'), 30_000)
  await vi.waitFor(() => expect(browser.isConnected()).toBe(false), 30_000)

  page = await findPage()
  expect(await version(page)).toBe('1.0.1')

  // "Now" installs at once. If the version does not start, the old one returns, and it is not offered again.
  await answer(page, '지금 업데이트')
  await vi.waitFor(() => expect(browser.isConnected()).toBe(false), 90_000)
  expect(await closeBox()).toContain('업데이트 설치에 실패했습니다.')
  page = await findPage()
  expect([await version(page), current()]).toEqual(['1.0.1', '1.0.1'])
  expect(readFileSync(join(userData, 'logs/main.log'), 'utf8')).toMatch(/v1\.0\.2.*[^]*Cannot find module/)
  const again = await page.evaluate(() => window.DesktopBridge!.checkForUpdates())
  expect(again).toEqual({ success: true, updateInfo: null })

  await page.evaluate(() => window.DesktopBridge!.closeWindow())
  await answer(page, '종료')
  await vi.waitFor(() => expect(browser.isConnected()).toBe(false), 30_000)

  // An administrator unpacks a version that does not start, and writes it into `current`.
  await unpack(packages['1.0.2'].archive, join(installation, 'versions/1.0.2'))
  writeFileSync(join(installation, 'current'), '1.0.2')
  // A virus scanner keeps it from being started for a moment.
  const runtime = join(installation, 'versions/1.0.2', RUNTIME)
  chmodSync(runtime, 0o644)
  launch()
  await pause(1500)
  chmodSync(runtime, 0o755)
  expect(await closeBox()).toContain('새 버전 (v1.0.2)이 시작되지 않아')
  expect(readFileSync(join(userData, 'logs/main.log'), 'utf8')).not.toContain('EACCES')
  page = await findPage()
  expect([await version(page), current()]).toEqual(['1.0.1', '1.0.1'])
  await page.evaluate(() => window.DesktopBridge!.closeWindow())
  await answer(page, '종료')
  await vi.waitFor(() => expect(browser.isConnected()).toBe(false), 30_000)
}, 300_000)
