import { getCurrentInstance, getCurrentScope, onActivated, onDeactivated, onScopeDispose } from 'vue'
import { runIn } from './operation'

interface Part {
  read: () => unknown
  isVisible: boolean
}
/** Parts whose last read failed. */
const failed = new Set<Part>()

function retryFailed() {
  const due = [...failed].filter(({ isVisible }) => isVisible)
  for (const part of due) failed.delete(part)
  for (const { read } of due) runIn(undefined, read)
}
globalThis.addEventListener?.('online', retryFailed)

/**
 * Retries failed reads together: `const report = retryTogether(load)`, then `report(isRead)` after each try. When one
 * of them succeeds or the browser is online again, the others are repeated. Hidden pages wait until they are shown.
 */
export function retryTogether(read: () => unknown): (isRead: boolean) => void {
  const part = { read, isVisible: true }
  let isGone = false
  if (getCurrentInstance()) {
    onDeactivated(() => (part.isVisible = false))
    onActivated(() => {
      part.isVisible = true
      if (failed.delete(part)) void read()
    })
  }
  if (getCurrentScope()) {
    onScopeDispose(() => {
      isGone = true
      failed.delete(part)
    })
  }
  return (isRead) => {
    // A request may fail after its page was closed, for instance during a logout.
    if (isGone) return
    if (!isRead) failed.add(part)
    else if (failed.delete(part)) retryFailed()
  }
}
