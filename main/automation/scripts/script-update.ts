import { existsSync } from 'node:fs'
import type { CrawlerUpdateResult, LatestVersions } from '@bridge'
import { log } from '../../log'
import { programVersion } from '../../paths'
import { classifyCrawlerError } from './crawler-error'
import { integrityResult, repairAndRemember, repairCrawlerScripts } from './integrity'
import { downloadAsset, fetchRelease, findAsset, type FeedRelease } from '../../release-feed'
import { missingFrom, shouldAttemptZipRecovery } from './repair-plan'
import { readScriptArchive } from './script-archive'
import {
  crawlerFolders,
  readCrawlerRecoveryMarker,
  updatedFolder,
  writeCrawlerRecoveryMarker,
  type CrawlerFolders,
} from './script-folders'
import { installedScriptVersion, installStagedScripts, stagedScripts, stageScripts } from './staged-scripts'

const RELEASE = 'tags/crawlers-latest'

/** The version of a release. Empty if it has none, null if its record is unreadable. */
async function releasedVersion(release: FeedRelease): Promise<string | null> {
  const asset = findAsset(release, 'crawlers-version.json')
  if (!asset) return ''
  const text = (await downloadAsset(asset, 10_000)).toString('utf8')
  try {
    return String(JSON.parse(text)?.version ?? '').trim()
  } catch (error) {
    log.warn('Crawler Update', '버전 JSON 파싱 실패:', (error as Error).message)
    return null
  }
}

interface UpdateOptions {
  /** While scripts are in use, new ones are only staged: old and new scripts must not run together. */
  isInUse(): boolean
  folders?: CrawlerFolders
}

let running: Promise<CrawlerUpdateResult | null> | null = null

/** Updates the crawler scripts to the released version. Null if that version is unreadable. */
export function updateCrawlerScripts(options: UpdateOptions): Promise<CrawlerUpdateResult | null> {
  running ??= update(options)
    .catch((error): CrawlerUpdateResult => {
      const { kind, message } = classifyCrawlerError(error)
      log.error('Crawler', `업데이트 실패 [${kind}] ${message} (원문: ${(error as Error).message})`)
      return { success: false, error: message, kind }
    })
    .finally(() => (running = null))
  return running
}

async function update({
  isInUse,
  folders = crawlerFolders(),
}: UpdateOptions): Promise<CrawlerUpdateResult | null> {
  const release = await fetchRelease(RELEASE)
  const latestVersion = await releasedVersion(release)
  if (latestVersion === null) return null
  if (!latestVersion) {
    log.warn('Crawler Update', '릴리즈에 crawlers-version.json asset이 없습니다.')
    return { success: false, error: 'crawlers-version.json asset을 찾을 수 없습니다.' }
  }

  const folder = updatedFolder(folders)
  const currentVersion = installedScriptVersion(folder) || '0.0.0'
  const missing = missingFrom(integrityResult().stillMissing, stagedScripts(folder)?.files)
  const recover = shouldAttemptZipRecovery(missing, readCrawlerRecoveryMarker(), latestVersion)
  if (currentVersion === latestVersion && !recover) {
    if (missing.length)
      log.warn('Crawler', `배포본(${latestVersion})에 없는 파일이라 복구를 건너뜁니다: ${missing.join(', ')}`)
    else log.info('Crawler', `이미 최신 버전 (${currentVersion})`)
    return { success: true, updated: false, currentVersion, latestVersion, missing }
  }
  if (recover)
    log.warn('Crawler', `파일 ${missing.length}개가 없어 zip 으로 복구합니다: ${missing.join(', ')}`)

  const archive = findAsset(release, 'crawlers.zip')
  if (!archive) throw new Error('crawlers.zip asset을 찾을 수 없습니다.')
  const files = await readScriptArchive(await downloadAsset(archive, 60_000))
  await stageScripts(folder, latestVersion, files)
  if (!isInUse()) await installStagedScripts(folder)
  if (folder !== folders.unpacked && existsSync(folders.unpacked)) {
    const scripts = files.filter(({ name }) => name.endsWith('.js') && !name.includes('/'))
    try {
      await stageScripts(folders.unpacked, latestVersion, scripts)
      if (!isInUse()) await installStagedScripts(folders.unpacked)
    } catch {
      // The program uses the first copy. The second one keeps its old scripts.
    }
  }

  const repaired = repairAndRemember(folders)
  const unresolved = missingFrom(repaired.stillMissing, stagedScripts(folder)?.files)
  writeCrawlerRecoveryMarker(latestVersion, unresolved)
  if (unresolved.length)
    log.error(
      'Crawler',
      `복구했지만 여전히 없는 파일: ${unresolved.join(', ')} (앱 빌드와 크롤러 배포본의 세대 차이일 수 있습니다)`,
    )
  log.info('Crawler', `업데이트 완료: ${currentVersion} -> ${latestVersion}`)
  return { success: true, updated: true, currentVersion, latestVersion }
}

/** Installs scripts that were staged while the old ones were in use, and completes interrupted installations. */
export async function installPendingScripts(folders = crawlerFolders()) {
  for (const folder of new Set([...folders.candidates, folders.unpacked])) {
    try {
      await installStagedScripts(folder)
    } catch (error) {
      log.error('Crawler', '대기 중인 스크립트 적용 실패:', (error as Error).message)
    }
  }
}

/** The installed and the released versions of the program and of the crawler scripts. An unknown version is empty. */
export async function collectLatestVersions(folders = crawlerFolders()): Promise<LatestVersions> {
  const unknown = (part: string) => (error: Error) => {
    log.warn('Version Check', `${part} 최신 버전 확인 실패:`, error.message)
    return ''
  }
  const [crawlerLatest, programLatest] = await Promise.all([
    fetchRelease(RELEASE).then(releasedVersion).catch(unknown('크롤러')),
    fetchRelease('latest')
      // The newest release may be one of the scripts, whose tag is no version.
      .then(({ tag_name = '' }) => /^v?(\d+\.\d+\.\d+)$/i.exec(tag_name.trim())?.[1] ?? '')
      .catch(unknown('프로그램')),
  ])
  const folder = updatedFolder(folders)
  const crawler = { current: installedScriptVersion(folder), latest: crawlerLatest ?? '' }
  const program = { current: programVersion(), latest: programLatest }
  const missing = missingFrom(repairCrawlerScripts(folders).stillMissing, stagedScripts(folder)?.files)
  return {
    program: { ...program, upToDate: Boolean(program.latest) && program.latest === program.current },
    crawler: {
      ...crawler,
      upToDate: Boolean(crawler.latest) && crawler.latest === crawler.current && !missing.length,
    },
  }
}
