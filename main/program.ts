import { statfsSync } from 'node:fs'
import {
  closeAutomation,
  flushCrawlerLog,
  prepareCrawlers,
  updateCrawlersAtStart,
} from './automation/crawling'
import { startMockServer, stopMockServer } from './central-server'
import { mirrorConsole, sendLogLine } from './console-mirror'
import { startDemoSites } from './demo'
import { deliverKakaoDeepLink, findKakaoDeepLink } from './kakao/deep-link'
import { log } from './log'
import { downloads, isPackaged, userData } from './paths'
import { platform, setPlatform } from './platform'
import { ChromiumPlatform } from './platform/chromium'
import { atQuit } from './quit/clean-up'
import { isQuitting, quit, requestQuit } from './quit/quit'
import { killStrayProcesses } from './quit/stray-processes'
import { registerChannels } from './register-channels'
import { checkSettings } from './settings'
import { reportStart, startUpdates, updaterService } from './update'
import { mainWindow, showMainWindow } from './window/current'
import { createMainWindow, showError } from './window/main-window'
import { onShortcut } from './window/shortcuts'

/** The user started the program again: shows its window. */
export function handleSecondStart(args: string[]) {
  if (isQuitting()) return
  void showMainWindow()
  deliverKakaoDeepLink(findKakaoDeepLink(args))
}

/** These steps run in parallel when the program quits. */
function registerCleanup() {
  const entry = (text: string) => sendLogLine('info', text)
  atQuit({ name: '종료 알림', run: () => entry('[App] 프로그램 종료 중'), within: 100 })
  atQuit({ name: '드라이버 정리', run: closeAutomation, within: 1500, resume: prepareCrawlers })
  atQuit({ name: '크롤러 로그', run: flushCrawlerLog, within: 1500 })
  atQuit({ name: '대체 서버', run: stopMockServer, within: 1500, resume: startMockServer })
  atQuit({ name: '남은 프로세스', run: killStrayProcesses, within: 3000 })
}

/** Keeps the program running after an unhandled error, and tells the user. */
function reportUnhandledErrors() {
  let shown = false
  const report = async (title: string, intro: string, error: unknown) => {
    log.error('App', title, error)
    const text = error instanceof Error ? error.message : String(error)
    // Calls that were pending when a window closed always fail.
    if (shown || isQuitting() || !mainWindow()?.alive || /has been closed|Target closed/.test(text)) return
    shown = true
    await showError(title, `${intro}\n\n${text}`)
    shown = false
  }
  process.on('uncaughtException', (error) =>
    report('처리되지 않은 예외', '예상치 못한 오류가 발생했습니다.', error),
  )
  process.on('unhandledRejection', (reason) =>
    report('Promise 거부', '처리되지 않은 Promise가 거부되었습니다.', reason),
  )
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
}

function listenForQuit() {
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void quit())
  process.on('message', (message) => {
    if (message === 'graceful-exit') void quit()
    if (message === 'request-quit') void requestQuit()
  })
}

/** The Kakao sign-in can return through a `corvanta:` URL, which the system opens with this program. */
async function registerKakaoLinks() {
  const [executable, script] = process.argv
  if (process.env.CORVANTA_HEADLESS) return
  await platform().registerScheme('corvanta', [executable, script])
}

async function showAlreadyRunning() {
  log.info('App', '앱이 이미 실행 중입니다. 종료합니다.')
  await platform().messageBox({
    type: 'info',
    title: '테보의료기',
    message: '앱이 이미 실행 중입니다.',
    detail: '이전 실행이 종료되는 중이라면 잠시 후 다시 실행해 주세요.',
    buttons: ['확인'],
  })
}

const MIN_FREE_SPACE = 200 * 1024 ** 2

/** On a full disk the program starts, but can't store the sign-in or drafts. */
async function warnOfFullDisk() {
  const { bavail, bsize } = statfsSync(userData())
  if (bavail * bsize > MIN_FREE_SPACE) return
  log.warn('App', `디스크 공간 부족: ${userData()}`)
  await platform().messageBox({
    type: 'warning',
    title: '디스크 공간 부족',
    message: '디스크 공간이 부족합니다.',
    detail: `로그인 정보와 작성 중인 내용이 저장되지 않을 수 있습니다. 공간을 확보한 뒤 프로그램을 다시 실행해 주세요.\n${userData()}`,
    buttons: ['확인'],
  })
}

async function open(args: string[], isAlone: Promise<boolean>) {
  if (!(await isAlone)) {
    reportStart()
    if (!findKakaoDeepLink(args)) await showAlreadyRunning()
    process.exit(0)
  }
  // These throw if the Downloads folder or the settings can't be used.
  downloads()
  checkSettings()
  void warnOfFullDisk().catch((error) => log.warn('App', '디스크 공간 확인 실패 (무시):', error))

  startDemoSites()
  listenForQuit()
  registerCleanup()
  registerChannels()
  if (!isPackaged()) onShortcut('Ctrl+Shift+U', () => void updaterService.previewUpdateFlow())
  deliverKakaoDeepLink(findKakaoDeepLink(args))
  const window = createMainWindow()
  startMockServer(window)
  await window
  prepareCrawlers()
  registerKakaoLinks().catch((error) => log.warn('App', 'URL 스킴 등록 실패 (무시):', error))
}

/** Tells the user why the program does not start. The exit code tells the process that started it. */
async function fail(error: unknown) {
  log.error('App', '앱 시작 실패:', error)
  await platform().messageBox({
    type: 'error',
    title: '앱 시작 실패',
    message: '앱을 시작하는 중 오류가 발생했습니다.',
    detail: error instanceof Error ? error.message : String(error),
  })
  await quit(1)
}

async function startUpdateChecks() {
  await Promise.all([
    startUpdates().catch((error) => log.warn('AutoUpdater', '초기 체크 실패:', error)),
    updateCrawlersAtStart().catch((error) => log.warn('Crawler Update', '업데이트 실패:', error)),
  ])
  setTimeout(() => updaterService.scheduleAutoUpdate(), 5000)
}

/** `isAlone` is false if the program is already running. */
export async function start(args: string[], isAlone: Promise<boolean>) {
  reportUnhandledErrors()
  mirrorConsole()
  setPlatform(new ChromiumPlatform())
  await open(args, isAlone).then(startUpdateChecks, fail)
}
