import { fontEnvironment } from './fonts'
import { findBrowser } from './find-browser.mjs'

export class NoBrowserError extends Error {
  constructor() {
    super('Chrome 또는 Chromium을 찾을 수 없습니다. Google Chrome을 설치한 뒤 다시 실행해 주세요.')
  }
}

/**
 * Options for `chromium.launch` and `launchPersistentContext`. The sandbox is on, except for root: there the browser
 * does not start with it.
 */
export function browserOptions() {
  const executablePath = findBrowser()
  if (!executablePath) throw new NoBrowserError()
  const root = process.getuid?.() === 0
  return {
    executablePath,
    chromiumSandbox: !root,
    // Hides the browser's warning about the missing sandbox.
    args: root ? ['--test-type'] : [],
    env: { ...process.env, ...fontEnvironment() },
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
  }
}
