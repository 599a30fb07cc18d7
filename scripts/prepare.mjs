// What every command needs before it starts: the packages and, where asked, a browser. Uses nothing but Node.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const root = join(import.meta.dirname, '..')

const candidates = {
  linux: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'],
  darwin: [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
  ],
  win32: ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].map((name) =>
    join(process.env[name] ?? '', 'Google/Chrome/Application/chrome.exe'),
  ),
}

/** The installed Chrome or Chromium, or null. `CORVANTA_BROWSER` names another one. */
export function findBrowser() {
  const named = process.env.CORVANTA_BROWSER
  if (named) return existsSync(named) ? named : null
  const folders = (process.env.PATH ?? '').split(delimiter)
  for (const name of candidates[process.platform] ?? []) {
    const paths =
      name.includes('/') || name.includes('\\') ? [name] : folders.map((folder) => join(folder, name))
    const found = paths.find((path) => existsSync(path))
    if (found) return found
  }
  return null
}

function installPackages() {
  const lock = join(root, 'package-lock.json')
  const installed = join(root, 'node_modules/.package-lock.json')
  if (
    !existsSync(lock) ||
    (existsSync(installed) && statSync(installed).mtimeMs >= statSync(lock).mtimeMs - 1000)
  )
    return
  console.log('Installing the packages (npm ci) ...')
  const { status } = spawnSync('npm', ['ci', '--no-audit', '--no-fund'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (status !== 0) throw new Error('The packages could not be installed. Run: npm ci')
}

function isDebian() {
  return (
    existsSync('/etc/os-release') &&
    /^ID(_LIKE)?=.*(debian|ubuntu)/m.test(readFileSync('/etc/os-release', 'utf8'))
  )
}

function installBrowser() {
  if (findBrowser()) return
  if (!isDebian() || process.getuid?.() !== 0) {
    throw new Error(
      'No Chrome or Chromium was found. Install Google Chrome, or name one in CORVANTA_BROWSER.',
    )
  }
  console.log('Installing Chromium (apt-get install chromium) ...')
  const environment = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  spawnSync('apt-get', ['update', '-q'], { stdio: 'ignore', env: environment })
  spawnSync('apt-get', ['install', '-y', '-q', 'chromium', 'fonts-noto-cjk'], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: environment,
  })
  if (!findBrowser()) throw new Error('Chromium could not be installed. Run: apt-get install chromium')
}

/** Makes the checkout ready; ends the process with one clear line where it cannot. */
export async function prepare({ browser = false } = {}) {
  try {
    installPackages()
    if (browser) installBrowser()
  } catch (error) {
    console.error(error.message)
    process.exit(1)
  }
}
