import { fontEnvironment } from './fonts'
import { findBrowser } from './find-browser.mjs'

export class NoBrowserError extends Error {
  constructor() {
    super('Chrome 또는 Chromium을 찾을 수 없습니다. Google Chrome을 설치한 뒤 다시 실행해 주세요.')
  }
}

/**
 * What every start of the installed browser needs, for `chromium.launch` and `launchPersistentContext`.
 * The sandbox stays on, except for root, where the browser refuses to start with it.
 */
export function browserOptions() {
  const executablePath = findBrowser()
  if (!executablePath) throw new NoBrowserError()
  const root = process.getuid?.() === 0
  return {
    executablePath,
    chromiumSandbox: !root,
    // Silences the browser's warning about the missing sandbox.
    args: root ? ['--test-type'] : [],
    env: { ...process.env, ...fontEnvironment() },
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
  }
}
