import { existsSync, mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, delimiter, join } from 'node:path'
import { userData } from '../../paths'
import type { Devtools } from './devtools'

/** A browser that has not done it by then is not made for it. */
const TIMEOUT = 15_000
const DAY = 24 * 3_600_000
/** As the page's manifest has it. */
const NAME = 'Corvanta'

const failureMarker = () => join(userData(), 'plain-window')

/** False for a day after it went wrong: the user should not wait for it at every start. */
export const canBeFrameless = () =>
  !existsSync(failureMarker()) || Date.now() - statSync(failureMarker()).mtimeMs > DAY

export function disableFramelessForADay() {
  try {
    writeFileSync(failureMarker(), '')
  } catch {
    // A full disk: the next start tries again.
  }
}

/** Opens the program's page as a web app, installed in the program's own profile at the first start. */
export async function openFrameless(browser: Devtools, address: string) {
  const app = { manifestId: address }
  const launch = () => browser.send('PWA.launch', app)
  async function install() {
    const before = new Set(findShortcuts())
    await browser.send('PWA.install', { ...app, installUrlOrBundleUrl: address + 'web-app.html' })
    // They would open the page without its host.
    for (const file of findShortcuts())
      if (!before.has(file) && basename(file).startsWith(NAME)) rmSync(file, { recursive: true, force: true })
    await browser.send('PWA.changeAppUserSettings', { ...app, displayMode: 'standalone' })
    await launch()
  }
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(reject, TIMEOUT, new Error('The browser takes too long to open a web app'))
  })
  await Promise.race([launch().catch(install), late]).finally(() => clearTimeout(timer))
}

/** Where Windows and macOS get a shortcut to every installed web app. */
function findShortcuts(): string[] {
  const folders: Partial<Record<NodeJS.Platform, string[]>> = {
    win32: [
      join(homedir(), 'Desktop'),
      join(process.env.APPDATA ?? homedir(), 'Microsoft/Windows/Start Menu/Programs'),
    ],
    darwin: [join(homedir(), 'Applications')],
  }
  return (folders[process.platform] ?? []).flatMap((folder) =>
    existsSync(folder)
      ? readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name))
      : [],
  )
}

/** On Linux the browser makes its shortcuts with two slow commands; in their place it finds some that do nothing. */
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
    return env // A message about a full disk, or a missing one, must still open.
  }
}
