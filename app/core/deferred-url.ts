import type { RouterHistory } from 'vue-router'

/** By then the page has asked for its first rows and has them. */
const LATE = 200

let waiting: (() => void)[] = []

/** Brings the address up to date, for whoever is about to read or set it. */
export function flushUrl(): void {
  waiting.splice(0).forEach((write) => write())
}

/**
 * For some 20 ms after its address has changed, the browser passes on no request of the page and no answer. So the address
 * follows a moment after the new page.
 */
export function deferUrlUpdates(history: RouterHistory): RouterHistory {
  const { push, replace, go } = history
  const later = (write: () => void) => {
    if (waiting.push(write) === 1) setTimeout(flushUrl, LATE)
  }
  // Whoever goes back meanwhile has left the page whose address is waiting.
  history.listen(() => (waiting = []))
  // F5 and Alt+← mean the page that is about to be seen.
  for (const press of ['keydown', 'pointerdown']) addEventListener(press, flushUrl, true)
  return Object.assign(history, {
    push: (...to: Parameters<typeof push>) => later(() => push(...to)),
    replace: (...to: Parameters<typeof replace>) => later(() => replace(...to)),
    go(...steps: Parameters<typeof go>) {
      flushUrl()
      go.apply(history, steps)
    },
  })
}
