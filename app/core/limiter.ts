/** `const inTurn = queue(6)`: of all that is handed to `inTurn`, six pieces of work run at a time and the others wait. */
export function createLimiter(places = 6) {
  let free = places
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

/** Works on all items, each when `inTurn` lets it. Once one has failed no other is begun, and none runs on when this rejects. */
export async function forEachLimited<Item>(
  items: readonly Item[],
  work: (item: Item) => Promise<unknown>,
  inTurn = createLimiter(),
): Promise<void> {
  const failures: unknown[] = []
  const one = async (item: Item) => {
    if (!failures.length) await work(item).catch((error: unknown) => failures.push(error))
  }
  await Promise.all(items.map((item) => inTurn(() => one(item))))
  if (failures.length) throw failures[0]
}

/** A list that the server cuts into pages, whole: the first page says how many there are, then the rest is read. */
export async function fetchAllPages<Page extends { totalPages?: number | null }>(
  read: (page: number) => Promise<Page>,
): Promise<Page[]> {
  const inTurn = createLimiter()
  const first = await read(1)
  const rest = Array.from({ length: Math.max(0, (first.totalPages ?? 1) - 1) }, (_, index) => index + 2)
  return [first, ...(await Promise.all(rest.map((page) => inTurn(() => read(page)))))]
}
