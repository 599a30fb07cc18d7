import { currentOperation, runIn } from './operation'

/** `const limit = createLimiter(6)`: of all tasks passed to `limit`, six run at once and the others wait. */
export function createLimiter(maxRunning = 6) {
  let free = maxRunning
  const waiting: (() => void)[] = []
  return async <T>(work: () => Promise<T>): Promise<T> => {
    const operation = currentOperation()
    if (free > 0) free--
    else await new Promise<void>((resolve) => waiting.push(resolve))
    try {
      return await runIn(operation, work)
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

interface Page<Row> {
  rows: readonly Row[]
  totalPages?: number | null
  /** Number of rows on all pages, where the server reports it. */
  totalItems?: number | null
}
const MAX_ATTEMPTS = 3

/**
 * Reads all pages of a server list. A row that is added, deleted or moved meanwhile shifts others between the pages, so that
 * some are read twice and others never: the pages are then read again. Rows without a key are never taken for the same one.
 */
export async function fetchAllPages<Row>(
  read: (page: number) => Promise<Page<Row>>,
  keyOf: (row: Row) => string | number | false | undefined,
): Promise<Row[]> {
  const limit = createLimiter()
  const contentOf = ({ rows, totalPages, totalItems }: Page<Row>) =>
    JSON.stringify([totalPages, totalItems, rows.map((row) => keyOf(row) || row)])
  function withoutRepeats(rows: readonly Row[]): Row[] {
    const seen = new Set<unknown>()
    return rows.filter((row) => {
      const key = keyOf(row)
      return !key || (!seen.has(key) && seen.add(key))
    })
  }

  let first = await read(1)
  for (let attempt = 1; ; attempt++) {
    const rest = Array.from({ length: Math.max(0, (first.totalPages ?? 1) - 1) }, (_, index) => index + 2)
    const pages = await Promise.all(rest.map((page) => limit(() => read(page))))
    const rows = [first, ...pages].flatMap((page) => page.rows)
    const distinct = withoutRepeats(rows)
    if (!pages.length) return distinct
    const latest = await read(1)
    if (distinct.length === rows.length && contentOf(latest) === contentOf(first)) return distinct
    if (attempt === MAX_ATTEMPTS) return withoutRepeats([...latest.rows.filter(keyOf), ...rows])
    first = latest
  }
}
