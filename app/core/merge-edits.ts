import { contentOf } from './content'

const isSame = (one: unknown, other: unknown): boolean => one === other || contentOf(one) === contentOf(other)

/**
 * What is shown after somebody else has stored the same record: `mine` where it was changed here since `base` was read,
 * else `theirs`. Both changed differently: it stays as typed here and is named in `clashes`.
 */
export function mergeEdits<Fields extends object>(base: Fields, mine: Fields, theirs: Fields) {
  const merged = { ...theirs }
  const clashes: (keyof Fields)[] = []
  for (const name of Object.keys(mine) as (keyof Fields)[]) {
    if (isSame(mine[name], base[name])) continue
    merged[name] = mine[name]
    if (!isSame(theirs[name], base[name]) && !isSame(theirs[name], mine[name])) clashes.push(name)
  }
  return { merged, clashes }
}
