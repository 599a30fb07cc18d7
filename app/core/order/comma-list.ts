/** Splits a comma-separated field of a listed order: "a,null,b" → ["a", "b"]. */
export function commaList(value: unknown): string[] {
  return String(value ?? '')
    .split(',')
    .map((piece) => piece.trim())
    .filter((piece) => piece !== '' && piece !== 'null')
}

/** Exactly `length` entries from a list or comma-separated text; missing ones are "". */
export function entriesOf(value: unknown, length: number): string[] {
  const given = Array.isArray(value) ? value : typeof value === 'string' ? value.split(',') : []
  return Array.from({ length: Math.max(0, length) }, (_, index) => String(given[index] ?? ''))
}
