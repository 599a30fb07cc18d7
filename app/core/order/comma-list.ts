/** Many fields of a listed order are comma lists; an item without a value may stand there as "null". */
export function commaList(value: unknown): string[] {
  return String(value ?? '')
    .split(',')
    .map((piece) => piece.trim())
    .filter((piece) => piece !== '' && piece !== 'null')
}

/** Exactly `length` entries out of a list or comma text; missing ones are empty. */
export function entriesOf(value: unknown, length: number): string[] {
  const given = Array.isArray(value) ? value : typeof value === 'string' ? value.split(',') : []
  return Array.from({ length: Math.max(0, length) }, (_, index) => String(given[index] ?? ''))
}
