/**
 * A rule that reckons its answer once for each record: of thousands only those that have changed cost anything. For
 * records that are replaced, never changed where they stand.
 */
export function memoize<Of extends object, Answer>(rule: (of: Of) => Answer): (of: Of) => Answer {
  const known = new WeakMap<Of, { answer: Answer }>()
  return (of) => {
    let found = known.get(of)
    if (!found) known.set(of, (found = { answer: rule(of) }))
    return found.answer
  }
}

/** The list of before, where a new one holds the same: for a `computed` whose followers are then left alone. */
export const keepIfEqual = <Item>(
  before: readonly Item[] | undefined,
  after: readonly Item[],
): readonly Item[] =>
  before?.length === after.length && after.every((item, at) => item === before[at]) ? before : after
