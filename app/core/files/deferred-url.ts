import type { RouterHistory } from 'vue-router'

/** By then the new page has loaded its first rows. */
const DELAY_MS = 200

let pendingUpdates: (() => void)[] = []

/** Applies pending URL updates. Call it before reading or setting the URL. */
export function flushUrl(): void {
  pendingUpdates.splice(0).forEach((write) => write())
}

/**
 * For about 20 ms after a URL change, the browser holds back the page's requests and responses. The URL therefore
 * changes shortly after the page.
 */
export function deferUrlUpdates(history: RouterHistory): RouterHistory {
  const { push, replace, go } = history
  const defer = (write: () => void) => {
    if (pendingUpdates.push(write) === 1) setTimeout(flushUrl, DELAY_MS)
  }
  // After going back, the pending URLs belong to a page that was left.
  history.listen(() => (pendingUpdates = []))
  // F5 and Alt+← need the current URL.
  for (const press of ['keydown', 'pointerdown']) addEventListener(press, flushUrl, true)
  return Object.assign(history, {
    push: (...to: Parameters<typeof push>) => defer(() => push(...to)),
    replace: (...to: Parameters<typeof replace>) => defer(() => replace(...to)),
    go(...steps: Parameters<typeof go>) {
      flushUrl()
      go.apply(history, steps)
    },
  })
}
