import type { FinishedCrawl } from '@bridge'
import { onPageConnection, send } from '../channels'
import { log } from '../log'
import { messageOf } from './common/redact'

/** A result sent this shortly before a page reload may be lost. */
const RELOAD_MS = 5_000

/** Results recently sent to the current page. */
let recent: { crawl: FinishedCrawl; at: number }[] = []
/** Results that no page has received. */
let undelivered: FinishedCrawl[] = []
let isConnected = false
let isListening = false

onPageConnection((isOpen) => {
  isConnected = isOpen
  if (!isOpen) isListening = false
  else if (isListening) deliverMissed()
})

function sendToPage(crawl: FinishedCrawl) {
  try {
    send('crawling-finished', crawl)
  } catch (error) {
    log.warn('Crawling', '종료 알림 전송 실패:', messageOf(error))
  }
}

const isRecent = ({ at }: { at: number }) => at > Date.now() - RELOAD_MS

function deliverMissed() {
  const late = undelivered
  undelivered = []
  late.forEach(announceFinished)
}

/** Reports a finished crawl to the page, or to the next page if none is open. */
export function announceFinished(crawl: FinishedCrawl) {
  if (!isConnected) return void undelivered.push(crawl)
  recent = [...recent.filter(isRecent), { crawl, at: Date.now() }]
  sendToPage(crawl)
}

/**
 * Called when a part of the page starts to listen. It then receives the results that came during a reload. Several
 * parts of a page call this, so each may receive a result twice.
 */
export function repeatMissedResults() {
  isListening = true
  undelivered.push(...recent.filter(isRecent).map(({ crawl }) => crawl))
  recent = []
  // The response to the page's request goes first.
  if (isConnected) setImmediate(deliverMissed)
}
