import type { Page, Request } from 'playwright-core'
import { assertOpen, isPageBusy } from './frames'
import { TIMEOUTS, until } from './until'

/** How long a page must have nothing to do before a message that may or may not come is no longer waited for. */
export const CALM = 100

/** Requests that a page may keep open for as long as it likes. */
const BACKGROUND = new Set(['ping', 'eventsource', 'websocket', 'media', 'image', 'font'])
const FORGOTTEN_AFTER = 60_000
/** Addresses whose answers never came, as of a tracker's: no page is waited for because of them any more. */
const endless = new Set<string>()
const placeOf = (request: Request) => request.url().split(/[?#]/)[0]

/** Sees whether a page still waits for its server, so that nobody has to wait a fixed time for a window that never opens. */
class Activity {
  private readonly open = new Map<Request, number>()
  /** How many requests the page has made. */
  asked = 0
  private lastSign = performance.now()
  private watchers: (() => void)[] = []

  constructor(page: Page) {
    const sign = () => {
      this.lastSign = performance.now()
      for (const wake of this.watchers.splice(0)) wake()
    }
    const end = (request: Request) => {
      if (this.open.delete(request)) sign()
    }
    page.on('request', (request) => {
      if (BACKGROUND.has(request.resourceType()) || endless.has(placeOf(request))) return
      this.open.set(request, performance.now())
      this.asked++
      sign()
    })
    page.on('requestfinished', end)
    page.on('requestfailed', end)
    page.on('frameattached', sign)
    page.on('framenavigated', (frame) => {
      sign()
      // The automation library takes a moment to settle in a new frame: that is done while the portal still loads it.
      if (frame.url().startsWith('http'))
        frame
          .locator(':root')
          .count()
          .catch(() => {})
    })
    page.on('framedetached', sign)
  }

  /** Gives up what the page has only been reading, for good. */
  giveUpReading() {
    for (const request of this.open.keys()) {
      if (request.method() !== 'GET' || request.isNavigationRequest()) continue
      endless.add(placeOf(request))
      this.open.delete(request)
    }
  }

  get waiting() {
    const oldest = performance.now() - FORGOTTEN_AFTER
    return [...this.open.values()].some((since) => since > oldest)
  }

  /** Settles with the next request, answer or new frame, or after a moment without one. */
  readonly nextSign = () =>
    new Promise<void>((wake) => {
      const timer = setTimeout(wake, 40)
      this.watchers.push(() => {
        clearTimeout(timer)
        wake()
      })
    })

  /** Milliseconds since the last request, answer or new frame; 0 while an answer is due. */
  get calmFor() {
    return this.waiting ? 0 : performance.now() - this.lastSign
  }
}

const watched = new WeakMap<Page, Activity>()

export function activityOf(page: Page): Activity {
  let activity = watched.get(page)
  if (!activity) watched.set(page, (activity = new Activity(page)))
  return activity
}

const LONGEST_ANSWER = 60_000

/** Lets the portal finish what it is doing. */
export function waitForRest(page: Page) {
  const activity = activityOf(page)
  return until(async () => !activity.waiting && !(await isPageBusy(page)), LONGEST_ANSWER, activity.nextSign)
}

/**
 * Waits for something that the portal may or may not show: null once it has had nothing to do for `quiet` milliseconds.
 * With `quiet` 0 only the time limit ends the wait.
 */
export async function ifItComes<T>(
  page: Page,
  look: () => Promise<T | null | undefined | false | ''>,
  { limit = TIMEOUTS.PAGE, quiet = CALM }: { limit?: number; quiet?: number } = {},
): Promise<T | null> {
  const start = performance.now()
  const activity = activityOf(page)
  let found: T | null | undefined | false | '' = null
  const decided = async () => {
    assertOpen(page)
    found = await look()
    if (found || quiet <= 0) return found
    const calm = Math.min(activity.calmFor, performance.now() - start)
    if (calm < quiet || (await isPageBusy(page))) return false
    found = await look()
    return true
  }
  await until(decided, limit, activity.nextSign)
  return found || null
}
