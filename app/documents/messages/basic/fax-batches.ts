import { FAX_FILES_MAX } from '../relay'

/**
 * Splits files into batches that fit into one fax each. Files of one order stay together if they fit. Larger orders are
 * split; their last batch can take the next orders.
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
      const count = (end < 0 ? entries.length : end) - at
      if (open.length + count > size) close()
    }
    if (open.length === size) close()
    open.push(entry)
  }
  close()
  return batches
}
