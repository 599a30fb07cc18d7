import type { Page, Request } from 'playwright-core'

/** How long a page must have nothing to do before a message that may or may not come is no longer waited for. */
export const CALM = 250

/** Requests that a page may keep open for as long as it likes. */
const BACKGROUND = new Set(['ping', 'eventsource', 'websocket', 'media', 'image', 'font'])
const FORGOTTEN_AFTER = 60_000

/** Sees whether a page still waits for its server, so that nobody has to wait a fixed time for a window that never opens. */
class Activity {
  private readonly open = new Map<Request, number>()
  private lastSign = performance.now()

  constructor(page: Page) {
    const sign = () => void (this.lastSign = performance.now())
    const end = (request: Request) => {
      if (this.open.delete(request)) sign()
    }
    page.on('request', (request) => {
      if (BACKGROUND.has(request.resourceType())) return
      this.open.set(request, performance.now())
      sign()
    })
    page.on('requestfinished', end)
    page.on('requestfailed', end)
    page.on('frameattached', sign)
    page.on('framenavigated', sign)
    page.on('framedetached', sign)
  }

  get waiting() {
    const oldest = performance.now() - FORGOTTEN_AFTER
    return [...this.open.values()].some((since) => since > oldest)
  }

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
