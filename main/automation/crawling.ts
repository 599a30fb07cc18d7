import { apiBase, serverReady } from '../central-server'
import { branchId, onBranchId } from '../branch'
import { handle } from '../channels'
import { sweepCrawlingTemp } from '../files/crawling-temp'
import { log } from '../log'
import { saveCrawlingFiles } from './attachments'
import { startAutoCrawling, stopBackgroundCrawl } from './background-crawl'
import { registerBuiltinFlows } from './builtin-flows'
import { messageOf } from './common/redact'
import { crawlers } from './crawlers'
import { installScriptHooks, prewarmNhis, startCrawling } from './dispatcher'
import { repeatMissedResults } from './finished-crawls'
import { closeAutomationBrowsers } from './flows'
import { activeRuns, runningCrawls } from './runs'
import { sentClaims } from './sent-claims'
import { repairAndRemember } from './scripts/integrity'
import { killStrayProcesses } from '../quit/stray-processes'
import { hasReleaseFeed } from '../release-feed'
import { collectLatestVersions, installPendingScripts, updateCrawlerScripts } from './scripts/script-update'
import { stopCrawling } from './stop'

const PROFILE_CLEANUP_DELAY_MS = 30_000

/** Registers the channels through which pages use the automation. */
export function registerCrawling() {
  // By default, register lookups run on the program's own flows.
  process.env.USE_PW_NHIS_REGISTER ||= 'on'
  registerBuiltinFlows()
  installScriptHooks()

  handle('save-crawling-files', saveCrawlingFiles)
  handle('start-crawling', startCrawling)
  handle('get-running-crawls', () => {
    repeatMissedResults()
    return runningCrawls()
  })
  handle('prewarm-nhis', prewarmNhis)
  handle('stop-crawling', stopCrawling)
  handle('get-sent-claims', sentClaims)
  handle('get-crawling-status', (category) => crawlers.status(category))
  handle('start-auto-crawling', startAutoCrawling)
  handle('update-crawlers-now', updateCrawlersNow)
  handle('check-latest-versions', latestVersions)
  void sweepCrawlingTemp()
}

/** Ends browsers of earlier runs, repairs the crawler scripts and starts their log. Tasks wait for it. Never throws. */
export function prepareCrawlers() {
  crawlers.prepared = prepare()
  onBranchId(setBranch)
  setTimeout(cleanupStaleProfiles, PROFILE_CLEANUP_DELAY_MS).unref()
}

async function prepare() {
  await killStrayProcesses()
  if (!crawlers.modules.isInUse) await installPendingScripts()
  repairAndRemember()
  void loadLogStreamer()
}

async function loadLogStreamer() {
  crawlers.modules.loadStreamer()
  await serverReady()
  try {
    crawlers.modules.streamer()?.setApiUrl(apiBase() + '/crawler-log')
  } catch (error) {
    log.warn('Background', 'LogStreamer API URL 설정 실패:', messageOf(error))
  }
  if (branchId() !== 'UNKNOWN') setBranch(branchId())
}

function setBranch(id: string) {
  try {
    crawlers.modules.streamer()?.setBranchId(id)
  } catch (error) {
    log.warn('Background', 'LogStreamer 브랜치 ID 업데이트 실패:', messageOf(error))
  }
}

async function cleanupStaleProfiles() {
  try {
    const { removed = 0, skipped = 0, inUse = 0 } = (await crawlers.modules.cleanupStaleProfiles()) ?? {}
    if (removed || inUse)
      log.info(
        'Background',
        `임시 크롬 프로필 정리: ${removed}개 삭제 / ${skipped}개 유지(최근) / ${inUse}개 건너뜀(사용 중)`,
      )
  } catch (error) {
    log.warn('CrawlingService', '임시 프로필 정리 실패(무시):', messageOf(error))
  }
}

async function update() {
  const { modules } = crawlers
  // At the start, scripts staged earlier may be on their way into place.
  await crawlers.prepared
  const result = await updateCrawlerScripts({ isInUse: () => modules.isInUse })
  if (result?.success && result.updated && !modules.isInUse) {
    await flushCrawlerLog()
    modules.unload()
    await loadLogStreamer()
  }
  return result
}

/** Updates the scripts when an installed program starts. Does nothing without a release feed. */
export async function updateCrawlersAtStart() {
  if (hasReleaseFeed()) await update()
}

async function updateCrawlersNow() {
  repairAndRemember()
  return (await update()) ?? { success: false as const, error: '업데이트 결과를 확인할 수 없습니다.' }
}

async function latestVersions() {
  try {
    return await collectLatestVersions()
  } catch (error) {
    const unknown = { current: '', latest: '', upToDate: false }
    return { program: unknown, crawler: unknown, error: messageOf(error) }
  }
}

/** Stops all runs and closes every automation browser. New tasks can start afterwards. */
export async function closeAutomation() {
  for (const run of activeRuns()) run.stop.abort()
  void stopBackgroundCrawl()
  await Promise.all([crawlers.cleanup(), closeAutomationBrowsers()])
}

/** Sends the last lines of the scripts' log. */
export async function flushCrawlerLog() {
  try {
    await crawlers.modules.streamer()?.flush?.()
  } catch (error) {
    log.warn('Cleanup', 'LogStreamer flush 실패:', messageOf(error))
  }
}
