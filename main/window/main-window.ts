/*
 * Opens the program's main window and decides what happens when it fails, closes or disappears.
 * `createMainWindow` gives the platform the page, its script and settings, and a set of callbacks.
 * Text from the page goes to `receiveFromPage`, whose replies return to the same window, while
 * host events flow through the function registered with `connectPage`. A crash or a lost window
 * first disconnects the page and then comes back to `createMainWindow`, unless the program is
 * quitting or windows were lost too often.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { serverOrigin, serverUrlKnown } from '../central-server'
import { connectPage, send } from '../channels'
import { confirmCard } from '../ask-user'
import { demoSitesReady } from '../demo'
import { log } from '../log'
import { appFolder, hostFile, isDevelopment } from '../paths'
import { platform, type LoadFailure } from '../platform'
import { isQuitting, quit, requestQuit } from '../quit/quit'
import { pageSettings } from '../settings'
import { encodeEvent, receiveFromPage } from './bridge-host'
import { chatHeaders } from './chat-headers'
import { setMainWindow } from './current'
import { watchForFreeze } from './frozen-page'
import { pressShortcut } from './shortcuts'

/** A window that ends this often within this time is not opened again. */
const RESTART_LIMIT = { most: 3, within: 60_000 }

let recentLosses: number[] = []

export const showError = (title: string, message: string) =>
  platform().messageBox({ type: 'error', title, message })

const pageFolder = () => join(appFolder(), 'dist/page')

function findPage() {
  if (isDevelopment()) return { address: process.env.CORVANTA_DEV_URL || 'http://localhost:8080' }
  const folder = pageFolder()
  if (!existsSync(join(folder, 'index.html'))) {
    const text = `index.html을 찾을 수 없습니다.\n\n시도한 경로:\n${folder}`
    log.error('ERROR', text)
    void showError('파일을 찾을 수 없음', text)
  }
  return { folder }
}

function loadFailed({ code, description, address }: LoadFailure) {
  log.error('ERROR', '페이지 로드 실패:', { code, description, address })
  const facts = [`오류 코드: ${code}`, `설명: ${description}`, `URL: ${address}`].join('\n')
  void showError('페이지 로드 실패', `페이지를 로드할 수 없습니다.\n\n${facts}`)
}

function disconnectPage() {
  connectPage(null)
  confirmCard.handlePageChange()
}

async function handleCrash(reason: string) {
  log.error('ERROR', '렌더러 프로세스 종료:', reason)
  disconnectPage()
  await showError('앱 크래시', `렌더러 프로세스가 비정상 종료되었습니다. (${reason})`)
  // Asked only after the message box is closed, because the user may have quit while it was open.
  if (!isQuitting()) await createMainWindow()
}

/** The browser ended unexpectedly: opens the window again, up to the limit. */
async function handleLostWindow() {
  log.error('Window', '창이 예기치 않게 닫혔습니다.')
  disconnectPage()
  if (isQuitting()) return
  const now = Date.now()
  // Keeps the losses of the last 60 seconds and adds this one. Losses at 0, 20 and 50 s make
  // three, so the program ends; at 0, 20 and 70 s the first has expired, two remain and the window
  // opens again.
  recentLosses = [...recentLosses.filter((time) => now - time < RESTART_LIMIT.within), now]
  if (recentLosses.length < RESTART_LIMIT.most) return createMainWindow()
  await showError('앱 크래시', '창이 반복해서 비정상 종료되어 프로그램을 마칩니다.')
  await quit()
}

/** Opens the main window, or replaces it. */
export async function createMainWindow() {
  connectPage(null)
  const opened = await platform().openMainWindow({
    page: findPage(),
    script: readFileSync(hostFile('page-script.js'), 'utf8'),
    // `serverOrigin()` is read only after both waits, so the settings are built from the known
    // server address.
    settings: async () => {
      await Promise.all([serverUrlKnown(), demoSitesReady()])
      return pageSettings(serverOrigin())
    },
    responses: chatHeaders(),
    on: {
      message: (text, window) => {
        // The first requests may arrive before `openMainWindow` returns, and they need the window.
        setMainWindow(window)
        void receiveFromPage(text, (reply) => window.send(reply))
      },
      closeRequest: () => void requestQuit(),
      loaded: (window) => {
        // Events reach the page from here on, not from the opening: until it has loaded, no
        // listener of the page could receive them. A reload comes through here again and renews
        // the connection.
        connectPage((event, payload) => window.send(encodeEvent(event, payload)))
        confirmCard.handlePageChange()
      },
      loadFailed,
      crashed: (reason) => void handleCrash(reason),
      closed: () => void quit(),
      lost: () => void handleLostWindow(),
      shortcut: pressShortcut,
      maximizeChanged: (maximized) => send('window-maximize-changed', maximized),
    },
  })
  setMainWindow(opened)
  watchForFreeze(opened, createMainWindow)
  if (isDevelopment()) await opened.toggleDevTools().catch(() => {})
}
