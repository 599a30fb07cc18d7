/** `const limit = createLimiter(6)`: of all tasks passed to `limit`, six run at once and the others wait. */
export function createLimiter(maxRunning = 6) {
  let free = maxRunning
  const waiting: (() => void)[] = []
  return async <T>(work: () => Promise<T>): Promise<T> => {
    if (free > 0) free--
    else await new Promise<void>((resolve) => waiting.push(resolve))
    try {
      return await work()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else free++
    }
  }
}

/** After a failure no further item is started. Rejects with the first error once the running ones have ended. */
export async function forEachLimited<Item>(
  items: readonly Item[],
  work: (item: Item) => Promise<unknown>,
  limit = createLimiter(),
): Promise<void> {
  const failures: unknown[] = []
  const one = async (item: Item) => {
    if (!failures.length) await work(item).catch((error: unknown) => failures.push(error))
  }
  await Promise.all(items.map((item) => limit(() => one(item))))
  if (failures.length) throw failures[0]
}

/** Reads all pages of a server list; the first one gives `totalPages`. */
export async function fetchAllPages<Page extends { totalPages?: number | null }>(
  read: (page: number) => Promise<Page>,
): Promise<Page[]> {
  const limit = createLimiter()
  const first = await read(1)
  const rest = Array.from({ length: Math.max(0, (first.totalPages ?? 1) - 1) }, (_, index) => index + 2)
  return [first, ...(await Promise.all(rest.map((page) => limit(() => read(page)))))]
}
