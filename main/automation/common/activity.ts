import type { Page, Request } from 'playwright-core'
import { assertOpen, isPageBusy } from './frames'
import { TIMEOUTS, until } from './until'

/** After this idle time an optional message is no longer expected. */
export const IDLE_MS = 100

/** Types of requests that may stay open while a page is idle. */
const BACKGROUND = new Set(['ping', 'eventsource', 'websocket', 'media', 'image', 'font'])
const MAX_PENDING_MS = 60_000
/** URLs that never respond, such as trackers. No page waits for them again. */
const endlessUrls = new Set<string>()
const urlWithoutQuery = (request: Request) => request.url().split(/[?#]/)[0]

/** Watches a page's requests, to tell whether an element that has not appeared may still come. */
class Activity {
  private readonly open = new Map<Request, number>()
  requestCount = 0
  private lastEvent = performance.now()
  private listeners: (() => void)[] = []

  constructor(page: Page) {
    const onEvent = () => {
      this.lastEvent = performance.now()
      for (const wake of this.listeners.splice(0)) wake()
    }
    const end = (request: Request) => {
      if (this.open.delete(request)) onEvent()
    }
    page.on('request', (request) => {
      if (BACKGROUND.has(request.resourceType()) || endlessUrls.has(urlWithoutQuery(request))) return
      this.open.set(request, performance.now())
      this.requestCount++
      onEvent()
    })
    page.on('requestfinished', end)
    page.on('requestfailed', end)
    page.on('frameattached', onEvent)
    page.on('framenavigated', (frame) => {
      onEvent()
      // The automation library needs some time for each new frame. This starts it while the portal still loads.
      if (frame.url().startsWith('http'))
        frame
          .locator(':root')
          .count()
          .catch(() => {})
    })
    page.on('framedetached', onEvent)
  }

  /** Stops waiting for pending GET requests, now and on later pages. */
  ignorePendingReads() {
    for (const request of this.open.keys()) {
      if (request.method() !== 'GET' || request.isNavigationRequest()) continue
      endlessUrls.add(urlWithoutQuery(request))
      this.open.delete(request)
    }
  }

  get isWaiting() {
    const oldest = performance.now() - MAX_PENDING_MS
    return [...this.open.values()].some((since) => since > oldest)
  }

  /** Resolves with the next request, response or change of frames, after 40 ms at the latest. */
  readonly nextEvent = () =>
    new Promise<void>((wake) => {
      const timer = setTimeout(wake, 40)
      this.listeners.push(() => {
        clearTimeout(timer)
        wake()
      })
    })

  /** Milliseconds since the last request, response or change of frames; 0 while a response is pending. */
  get idleFor() {
    return this.isWaiting ? 0 : performance.now() - this.lastEvent
  }
}

const watched = new WeakMap<Page, Activity>()

export function activityOf(page: Page): Activity {
  let activity = watched.get(page)
  if (!activity) watched.set(page, (activity = new Activity(page)))
  return activity
}

const MAX_RESPONSE_MS = 60_000

/** Waits for pending requests, loading documents and the portal's progress bar. */
export function waitUntilSettled(page: Page) {
  const activity = activityOf(page)
  return until(
    async () => !activity.isWaiting && !(await isPageBusy(page)),
    MAX_RESPONSE_MS,
    activity.nextEvent,
  )
}

/**
 * Waits for something that the portal may show. Null once the portal has been idle for `quiet` milliseconds; with
 * `quiet` 0 only after the time limit.
 */
export async function waitForOptional<T>(
  page: Page,
  look: () => Promise<T | null | undefined | false | ''>,
  { limit = TIMEOUTS.PAGE, quiet = IDLE_MS }: { limit?: number; quiet?: number } = {},
): Promise<T | null> {
  const start = performance.now()
  const activity = activityOf(page)
  let found: T | null | undefined | false | '' = null
  const decided = async () => {
    assertOpen(page)
    found = await look()
    if (found || quiet <= 0) return found
    const calm = Math.min(activity.idleFor, performance.now() - start)
    if (calm < quiet || (await isPageBusy(page))) return false
    found = await look()
    return true
  }
  await until(decided, limit, activity.nextEvent)
  return found || null
}
