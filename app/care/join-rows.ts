import { stableStringify } from '@/core'

/** A server that keeps a number writes "2L" as "2.00". */
const plain = (value: unknown) => {
  const text = String(value ?? '').trim()
  const [, number] = /^(\d+(?:\.\d+)?) ?(?:L|LPM|%|dB)?$/i.exec(text) ?? []
  return number ? Number(number) : text
}
const textOf = (row: object) =>
  stableStringify(Object.fromEntries(Object.entries(row).map(([name, value]) => [name, plain(value)])))
const textsOf = (rows: readonly object[]) => new Set(rows.map(textOf))

/**
 * The rows as they stand here, with what colleagues have added or changed since `base` was read, and without what they have
 * removed. A row that both have changed is there twice: nothing is lost, and somebody can see it.
 */
export function joinRows<Row extends object>(
  base: readonly Row[],
  mine: readonly Row[],
  theirs: readonly Row[],
): Row[] {
  if (String(mine.map(textOf)) === String(base.map(textOf))) return [...theirs]
  const [before, here, there] = [textsOf(base), textsOf(mine), textsOf(theirs)]
  return [
    ...mine.filter((row) => !before.has(textOf(row)) || there.has(textOf(row))),
    ...theirs.filter((row) => !before.has(textOf(row)) && !here.has(textOf(row))),
  ]
}

/** What was added between `before` and `after` and is not there `now`. */
export function lostRows<Row extends object>(
  before: readonly Row[],
  after: readonly Row[],
  now: readonly Row[],
): Row[] {
  const known = textsOf([...before, ...now])
  return after.filter((row) => !known.has(textOf(row)))
}
