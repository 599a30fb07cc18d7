import { getCurrentInstance, getCurrentScope, onActivated, onDeactivated, onScopeDispose } from 'vue'

interface Part {
  read: () => unknown
  isInSight: boolean
}
/** What could not be read. The line is down for all of it at once. */
const unread = new Set<Part>()

function readAgain() {
  const due = [...unread].filter(({ isInSight }) => isInSight)
  for (const part of due) unread.delete(part)
  for (const { read } of due) void read()
}
globalThis.addEventListener?.('online', readAgain)

/**
 * Parts of a page that failed together come back together: `const tell = retryTogether(load)`, then `tell(isRead)` after each
 * try. As soon as one that had failed is read, or the line is back, the others are read again; those of a page that rests
 * when it comes back into sight.
 */
export function retryTogether(read: () => unknown): (isRead: boolean) => void {
  const part = { read, isInSight: true }
  let isGone = false
  if (getCurrentInstance()) {
    onDeactivated(() => (part.isInSight = false))
    onActivated(() => {
      part.isInSight = true
      if (unread.delete(part)) void read()
    })
  }
  if (getCurrentScope()) {
    onScopeDispose(() => {
      isGone = true
      unread.delete(part)
    })
  }
  return (isRead) => {
    // A request may fail after its page has gone, as all do that are under way while somebody signs out.
    if (isGone) return
    if (!isRead) unread.add(part)
    else if (unread.delete(part)) readAgain()
  }
}
