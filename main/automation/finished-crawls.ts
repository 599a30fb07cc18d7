import type { FinishedCrawl } from '@bridge'
import { pageSince, send } from '../channels'
import { log } from '../log'
import { messageOf } from './common/redact'

/** A result that came this shortly before the page was loaded anew may have reached nobody. */
const RELOAD = 3_000
const KEPT = 20

let finished: { crawl: FinishedCrawl; at: number; unheard: boolean }[] = []
let listener = 0

function tell(crawl: FinishedCrawl) {
  try {
    send('crawling-finished', crawl)
  } catch (error) {
    log.warn('Crawling', '종료 알림 전송 실패:', messageOf(error))
  }
}

/** Tells the page that a crawl has ended. */
export function announceFinished(crawl: FinishedCrawl) {
  finished = [...finished, { crawl, at: Date.now(), unheard: !pageSince() }].slice(-KEPT)
  tell(crawl)
}

/**
 * A newly loaded page asks for the running crawls as soon as it listens for their end. It then also hears of those
 * that ended while the page was being loaded.
 */
export function repeatMissedResults() {
  const loaded = pageSince()
  if (listener === loaded) return
  listener = loaded
  const missed = finished.filter(({ at, unheard }) => unheard || at > loaded - RELOAD)
  finished = []
  setImmediate(() => missed.forEach(({ crawl }) => tell(crawl)))
}
