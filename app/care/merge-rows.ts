import { stableStringify } from '@/core'

/** The server may store "2L" as a number and return "2.00". */
const normalize = (value: unknown) => {
  const text = String(value ?? '').trim()
  const [, number] = /^(\d+(?:\.\d+)?) ?(?:L|LPM|%|dB)?$/i.exec(text) ?? []
  return number ? Number(number) : text
}
const textOf = (row: object) =>
  stableStringify(Object.fromEntries(Object.entries(row).map(([name, value]) => [name, normalize(value)])))
const textsOf = (rows: readonly object[]) => new Set(rows.map(textOf))

/**
 * The user's rows, with rows that colleagues have added or changed since `base`, and without those they have removed. A row that
 * both sides have changed is kept in both versions, so that the user can decide.
 */
export function mergeRows<Row extends object>(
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
