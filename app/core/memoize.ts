/** Computes `rule` once per object, for lists of thousands. Objects must be replaced on change, never mutated. */
export function memoize<Item extends object, Result>(rule: (item: Item) => Result): (item: Item) => Result {
  const cache = new WeakMap<Item, { result: Result }>()
  return (item) => {
    let cached = cache.get(item)
    if (!cached) cache.set(item, (cached = { result: rule(item) }))
    return cached.result
  }
}

/** Returns `before` if both lists hold the same items. Dependents of a `computed` then do not update. */
export const keepIfEqual = <Item>(
  before: readonly Item[] | undefined,
  after: readonly Item[],
): readonly Item[] =>
  before?.length === after.length && after.every((item, at) => item === before[at]) ? before : after
