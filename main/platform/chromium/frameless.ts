import { existsSync, mkdirSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, delimiter, join } from 'node:path'
import { log } from '../../log'
import { userData, windowsDesktop } from '../../paths'
import { removeFile } from '../move-file'
import type { Devtools } from './devtools'

/** A browser that takes longer does not support web apps. */
const TIMEOUT = 15_000
const DAY = 24 * 3_600_000
/** The name in the page's manifest. */
const NAME = 'Corvanta'

const failureMarker = () => join(userData(), 'plain-window')

/** False for a day after a failure, so that the user does not wait for it at every start. */
export const canBeFrameless = () =>
  !existsSync(failureMarker()) || Date.now() - statSync(failureMarker()).mtimeMs > DAY

export function disableFramelessForADay() {
  try {
    writeFileSync(failureMarker(), '')
  } catch {
    // The disk is full: the next start tries again.
  }
}

/** Opens the page as a web app. The first start installs it in the program's browser profile. */
export async function openFrameless(browser: Devtools, address: string) {
  const app = { manifestId: address }
  const launch = () => browser.send('PWA.launch', app)
  async function install() {
    const before = new Set(findShortcuts())
    await browser.send('PWA.install', { ...app, installUrlOrBundleUrl: address + 'web-app.html' })
    // Shortcuts of the web app would open the page without the host. Virus scanners hold new ones for a moment.
    for (const file of findShortcuts())
      if (!before.has(file) && basename(file).startsWith(NAME))
        void removeFile(file).catch((error) => log.warn('Window', '바로가기 삭제 실패:', error))
    await browser.send('PWA.changeAppUserSettings', { ...app, displayMode: 'standalone' })
    await launch()
  }
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(reject, TIMEOUT, new Error('The browser takes too long to open a web app'))
  })
  await Promise.race([launch().catch(install), late]).finally(() => clearTimeout(timer))
}

/** All shortcuts in the folders where Windows and macOS put those of web apps. */
function findShortcuts(): string[] {
  const list = (folder: string, recursive = true) =>
    existsSync(folder)
      ? readdirSync(folder, { recursive, encoding: 'utf8' }).map((name) => join(folder, name))
      : []
  if (process.platform === 'darwin') return list(join(homedir(), 'Applications'))
  if (process.platform !== 'win32') return []
  const startMenu = join(process.env.APPDATA ?? homedir(), 'Microsoft/Windows/Start Menu/Programs')
  // A desktop may contain all documents of its user.
  return [...list(windowsDesktop(), false), ...list(startMenu)]
}

/** On Linux the browser creates shortcuts with two slow commands. This replaces them with empty scripts. */
export function withoutShortcutCommands(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return env
  try {
    const folder = join(userData(), 'no-shortcuts')
    if (!existsSync(folder)) {
      mkdirSync(folder)
      for (const command of ['xdg-desktop-menu', 'xdg-icon-resource'])
        writeFileSync(join(folder, command), '#!/bin/sh\n', { mode: 0o755 })
    }
    return { ...env, PATH: folder + delimiter + env.PATH }
  } catch {
    return env // The window that reports a full disk must still open.
  }
}
