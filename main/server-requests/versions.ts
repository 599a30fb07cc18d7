import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { crawlerFolders, readScriptVersion } from '../automation/scripts/script-folders'
import { handle } from '../channels'
import { log } from '../log'
import { programVersion, userData } from '../paths'

function currentVersion() {
  try {
    return programVersion()
  } catch {
    return ''
  }
}

const lastRunFile = () => join(userData(), 'app-version.json')

/** The version at the last call of `consumeAppUpdateFlag`, or null. */
function lastRunVersion(): string | null {
  try {
    return JSON.parse(readFileSync(lastRunFile(), 'utf8')).version || null
  } catch {
    return null
  }
}

/** `updated` is true once for each new version. The page then signs the user out and shows the release notes. */
export function consumeAppUpdateFlag(current = currentVersion()) {
  const previousVersion = lastRunVersion()
  let updated = previousVersion !== current
  if (updated) {
    try {
      writeFileSync(lastRunFile(), JSON.stringify({ version: current }))
    } catch (error) {
      log.warn('App', '실행 버전 기록 실패:', error)
      updated = false
    }
  }
  return { updated, previousVersion, currentVersion: current }
}

export function registerVersions() {
  handle('get-app-versions', () => ({
    appVersion: currentVersion(),
    crawlerVersion: crawlerFolders().candidates.map(readScriptVersion).find(Boolean) ?? '',
  }))
  handle('consume-app-update-flag', () => consumeAppUpdateFlag())
}
