import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { isDemo, mockScriptsFolder } from '../../demo'
import { log } from '../../log'
import { appFolder, isPackaged, userData } from '../../paths'

/**
 * Folders of the crawler scripts. An installation has two copies that repair each other: `primary` next to the
 * program's folder, `unpacked` inside it.
 */
export interface CrawlerFolders {
  packaged: boolean
  primary: string
  unpacked: string
  /** Every folder that scripts may be loaded from, the preferred one first. */
  candidates: string[]
}

export function crawlerFolders(): CrawlerFolders {
  const unpacked = join(appFolder(), 'crawlers')
  const primary = join(dirname(appFolder()), 'crawlers')
  if (isPackaged()) return { packaged: true, primary, unpacked, candidates: [primary, unpacked] }
  const named = process.env.CORVANTA_CRAWLERS
  const candidates = named ? [resolve(named)] : [...new Set([resolve('crawlers'), unpacked])]
  return { packaged: false, primary: candidates[0], unpacked, candidates }
}

/** Folders to load scripts from. The demo uses mock scripts, because real ones would open the real sites. */
export const scriptSources = () =>
  isDemo() && !process.env.CORVANTA_CRAWLERS ? [mockScriptsFolder()] : crawlerFolders().candidates

/** Names of the scripts directly in a folder. Empty if the folder is unreadable. */
export function listScriptFiles(folder: string): string[] {
  try {
    return readdirSync(folder).filter((name) => name.endsWith('.js'))
  } catch {
    return []
  }
}

/** The copy that an update writes. */
export function updatedFolder(folders = crawlerFolders()): string {
  return folders.candidates.find(existsSync) ?? folders.candidates[0]
}

/** Version of the scripts in a folder, or an empty text. */
export function readScriptVersion(folder: string): string {
  try {
    return readFileSync(join(folder, 'version.txt'), 'utf8').trim()
  } catch {
    return ''
  }
}

/** Scripts that were still missing after the last update. They are not downloaded again for the same version. */
export interface CrawlerRecoveryMarker {
  version: string
  unresolved: string[]
}
const markerFile = () => join(userData(), 'crawler-recovery.json')

export function readCrawlerRecoveryMarker(): CrawlerRecoveryMarker | null {
  try {
    const marker = JSON.parse(readFileSync(markerFile(), 'utf8'))
    return typeof marker === 'object' ? marker : null
  } catch {
    return null
  }
}

export function writeCrawlerRecoveryMarker(version: string, unresolved: string[]) {
  try {
    writeFileSync(markerFile(), JSON.stringify({ version, unresolved }))
  } catch (error) {
    log.warn('Crawler', '복구 표식 기록 실패(무시):', (error as Error).message)
  }
}
