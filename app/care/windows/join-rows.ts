import { contentOf } from '@/core'

/**
 * The rows as they stand here, with what colleagues have added or changed since `base` was read, and without what they have
 * removed. A row that both have changed is there twice: nothing is lost, and somebody can see it.
 */
export function joinRows<Row extends object>(
  base: readonly Row[],
  mine: readonly Row[],
  theirs: readonly Row[],
): Row[] {
  const textsOf = (rows: readonly Row[]) => new Set(rows.map(contentOf))
  const [before, here, there] = [textsOf(base), textsOf(mine), textsOf(theirs)]
  return [
    ...mine.filter((row) => !before.has(contentOf(row)) || there.has(contentOf(row))),
    ...theirs.filter((row) => !before.has(contentOf(row)) && !here.has(contentOf(row))),
  ]
}
