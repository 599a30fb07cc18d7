import type { FinishedCrawl } from '@bridge'
import { onPageConnection, send } from '../channels'
import { log } from '../log'
import { messageOf } from './common/redact'

/** A result that came this shortly before a page was loaded anew may have reached nobody. */
const RELOAD = 5_000

/** What the present page was told lately, and what no page has heard of. */
let recent: { crawl: FinishedCrawl; at: number }[] = []
let unheard: FinishedCrawl[] = []
let connected = false
let listening = false

onPageConnection((isThere) => {
  connected = isThere
  if (!isThere) listening = false
  else if (listening) tellUnheard()
})

function tell(crawl: FinishedCrawl) {
  try {
    send('crawling-finished', crawl)
  } catch (error) {
    log.warn('Crawling', '종료 알림 전송 실패:', messageOf(error))
  }
}

const isRecent = ({ at }: { at: number }) => at > Date.now() - RELOAD

function tellUnheard() {
  const late = unheard
  unheard = []
  late.forEach(announceFinished)
}

/** Tells the page that a crawl has ended; without a page the next one will hear of it. */
export function announceFinished(crawl: FinishedCrawl) {
  if (!connected) return void unheard.push(crawl)
  recent = [...recent.filter(isRecent), { crawl, at: Date.now() }]
  tell(crawl)
}

/**
 * Who begins to listen for the end of crawls asks for the running ones, and then also hears of those that ended while the
 * page was being loaded. Several parts of a page do so, one after the other: each may hear of an end twice.
 */
export function repeatMissedResults() {
  listening = true
  unheard.push(...recent.filter(isRecent).map(({ crawl }) => crawl))
  recent = []
  // The answer to the page's question goes first.
  if (connected) setImmediate(tellUnheard)
}
