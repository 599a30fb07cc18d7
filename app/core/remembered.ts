/**
 * A rule that reckons its answer once for each record: of thousands only those that have changed cost anything. For
 * records that are replaced, never changed where they stand.
 */
export function remembered<Of extends object, Answer>(rule: (of: Of) => Answer): (of: Of) => Answer {
  const known = new WeakMap<Of, { answer: Answer }>()
  return (of) => {
    let found = known.get(of)
    if (!found) known.set(of, (found = { answer: rule(of) }))
    return found.answer
  }
}
