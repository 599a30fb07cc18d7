import { FAX_FILES_MAX } from '../relay'

/**
 * Files in batches that fit into a fax each. Those of one order stay together where they fit; an order with more than a
 * fax full fills whole ones, and its rest begins the next.
 */
export function splitFaxBatches<Entry extends { orderId: number }>(
  entries: readonly Entry[],
  size = FAX_FILES_MAX,
): Entry[][] {
  const batches: Entry[][] = []
  let open: Entry[] = []
  const close = () => {
    if (open.length) batches.push(open)
    open = []
  }
  for (const [at, entry] of entries.entries()) {
    if (entry.orderId !== entries[at - 1]?.orderId) {
      const end = entries.findIndex((other, place) => place > at && other.orderId !== entry.orderId)
      const run = (end < 0 ? entries.length : end) - at
      if (open.length + run > size) close()
    }
    if (open.length === size) close()
    open.push(entry)
  }
  close()
  return batches
}
