import { getCurrentScope, onScopeDispose } from 'vue'

/** What could not be read. The line is down for all of it at once. */
const unread = new Set<() => unknown>()

function readAgain() {
  const due = [...unread]
  unread.clear()
  for (const read of due) void read()
}
globalThis.addEventListener?.('online', readAgain)

/**
 * Parts of a page that failed together come back together: `const tell = recovering(load)`, then `tell(isRead)` after each
 * try. As soon as one that had failed is read, or the line is back, the others are read again.
 */
export function recovering(read: () => unknown): (isRead: boolean) => void {
  let isGone = false
  if (getCurrentScope()) {
    onScopeDispose(() => {
      isGone = true
      unread.delete(read)
    })
  }
  return (isRead) => {
    // A request may fail after its page has gone, as all do that are under way while somebody signs out.
    if (isGone) return
    if (!isRead) unread.add(read)
    else if (unread.delete(read)) readAgain()
  }
}
