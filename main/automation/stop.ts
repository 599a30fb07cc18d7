import { setTimeout as delay } from 'node:timers/promises'
import type { StopAnswer } from '@bridge'
import { stopBackgroundCrawl } from './background-crawl'
import { stopOrdering } from './catalog/register'
import { messageOf } from './common/redact'
import { loadedFlows } from './flows'
import { activeRuns, type Run } from './runs'

/** A run that takes longer to end is not reported as stopped. */
const STOP_TIMEOUT_MS = 15_000

/** Stops runs. `stopped` counts those that ended early, `finished` those that succeeded first. */
async function stopAndCount(runs: Run[]) {
  for (const run of runs) run.stop.abort()
  const limit = new AbortController()
  const late = delay(STOP_TIMEOUT_MS, null, { signal: limit.signal }).catch(() => null)
  const results = await Promise.all(runs.map(({ ended }) => Promise.race([ended, late])))
  limit.abort()
  return {
    stopped: results.filter((result) => result && !result.success).length,
    finished: results.filter((result) => result?.success).length,
  }
}

async function stopRuns(runs: Run[], message: string): Promise<StopAnswer> {
  const { stopped, finished } = await stopAndCount(runs)
  if (stopped) return { success: true, message }
  if (finished) return { success: false, message: '중단하기 전에 작업이 이미 완료되었습니다.' }
  return {
    success: false,
    error: '중단을 요청했지만 아직 끝나지 않았습니다. 잠시 후 다시 확인해 주세요.',
  }
}

const messageFor = ({ engine, category }: Run) =>
  engine === 'lookup'
    ? '공단 품목 조회가 중단되었습니다.'
    : engine === 'claim'
      ? '공단 청구가 중단되었습니다.'
      : `${category} 크롤링이 중단되었습니다.`

/**
 * Stops one run by its claim id, all runs of a category, or with "catalog" the order at a shop. Without a name it stops
 * everything that pages started. Resolves when the runs have ended.
 */
export async function stopCrawling(what?: string | number): Promise<StopAnswer> {
  try {
    const name = String(what ?? '')
    if (name === 'catalog')
      return stopOrdering()
        ? { success: true, message: '발주가 중단되었습니다.', category: name }
        : { success: false, message: '진행 중인 발주가 없습니다.' }
    const runs = activeRuns()
    if (!name || name === 'nhis-register') closeLeftovers()
    const isNamed = (run: Run) => run.claimId === name || run.crawl?.id === name
    const chosen = !name
      ? runs
      : runs.some(isNamed)
        ? runs.filter(isNamed)
        : runs.filter((run) => run.category === name)
    if (chosen.length) {
      const [{ engine, category }] = chosen
      const isOneKind = chosen.every((run) => run.category === category) && (name || engine !== 'scripts')
      return isOneKind
        ? { ...(await stopRuns(chosen, messageFor(chosen[0]))), category }
        : await stopRuns(chosen, `${chosen.length}개의 크롤링이 중단되었습니다.`)
    }
    if (name === 'auto-crawl' && (await stopBackgroundCrawl()))
      return { success: true, message: `${name} 크롤링이 중단되었습니다.`, category: name }
    const message = name ? `${name} 크롤링이 실행 중이 아닙니다.` : '실행 중인 크롤링이 없습니다.'
    return { success: false, message }
  } catch (error) {
    return { success: false, error: messageOf(error) }
  }
}

/** Closes the windows that failed lookups left open. No run needs them. */
function closeLeftovers() {
  for (const flow of loadedFlows()) void flow.closeLeftovers?.().catch(() => {})
}
