// Installs the packages and, if requested, a browser. Every command runs this first, so it can use only Node itself.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowser } from '../main/platform/find-browser.mjs'

const [major, minor] = process.versions.node.split('.').map(Number)
// 20.18 is refused, while 20.19 and 21.0 pass. The check runs on import, before a caller can start
// `prepare`.
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Node 20.19 or newer is needed; this is ${process.version}.`)
  process.exit(1)
}
const root = join(import.meta.dirname, '..')

/**
 * Skips the installation if there is no lock file or if npm's own record in `node_modules` is not
 * older than it. The comparison allows one second: a record written 0.5 s before the lock file
 * still counts as current, one written 2 s before leads to `npm ci`.
 */
function installPackages() {
  const lock = join(root, 'package-lock.json')
  const installed = join(root, 'node_modules/.package-lock.json')
  if (
    !existsSync(lock) ||
    (existsSync(installed) && statSync(installed).mtimeMs >= statSync(lock).mtimeMs - 1000)
  )
    return
  console.log('Installing the packages (npm ci) ...')
  // Hides warnings about packages that recommend a newer Node.
  const { status } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  // `spawnSync` does not throw if npm fails. The status is null if npm could not start or was
  // killed, so anything but 0 counts as failure.
  if (status !== 0) throw new Error('The packages could not be installed. Run: npm ci')
}

/**
 * Also matches derived systems through ID_LIKE, for example `ID_LIKE="ubuntu debian"`.
 */
function isDebian() {
  return (
    existsSync('/etc/os-release') &&
    /^ID(_LIKE)?=.*(debian|ubuntu)/m.test(readFileSync('/etc/os-release', 'utf8'))
  )
}

function installBrowser() {
  if (findBrowser()) return
  // `getuid` does not exist on Windows; the result is then undefined, which also leads to the
  // message.
  if (!isDebian() || process.getuid?.() !== 0) {
    throw new Error(
      'No Chrome or Chromium was found. Install Google Chrome, or name one in CORVANTA_BROWSER.',
    )
  }
  console.log('Installing Chromium (apt-get install chromium) ...')
  // Standard input is closed to apt, so a configuration question could not be answered.
  const environment = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  spawnSync('apt-get', ['update', '-q'], { stdio: 'ignore', env: environment })
  spawnSync('apt-get', ['install', '-y', '-q', 'chromium', 'fonts-noto-cjk'], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: environment,
  })
  // The exit codes of both apt calls are ignored; only a browser that can now be found counts as
  // success.
  if (!findBrowser()) throw new Error('Chromium could not be installed. Run: apt-get install chromium')
}

/** Ends the process with a message if something can't be installed. */
export async function prepare({ browser = false } = {}) {
  try {
    installPackages()
    if (browser) installBrowser()
  } catch (error) {
    console.error(error.message)
    process.exit(1)
  }
}
