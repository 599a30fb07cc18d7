/** For each field of a record, the label of the header cell in front of its value. */
export type FieldTable<Key extends string> = Record<Key, string | RegExp>

interface Cell {
  isHeader: boolean
  text: string
}

/** " 1,234 " → 1234 */
export function toInt(value: string | null | undefined, fallback = 0): number {
  const number = Number.parseInt((value ?? '').replace(/[,\s]/g, ''), 10)
  return Number.isNaN(number) ? fallback : number
}

export const exactNumber = (number: number) => new RegExp(`^\\s*${number}\\s*$`)

/** Reads "총 230건 (1/23페이지)". `count` is the text of the highlighted number. */
export function parseTotalInfo(text: string, count: string | null) {
  const [, current, pages] = /\(\s*([\d,]+)\s*\/\s*([\d,]+)\s*페이지\s*\)/.exec(text) ?? []
  return { totalCount: toInt(count), currentPage: toInt(current, 1), totalPages: toInt(pages, 1) }
}

const labelMatches = (text: string, label: string | RegExp) =>
  typeof label === 'string' ? text.trim() === label : label.test(text)

/** Reads a row in which each value follows its own header cell. */
export function pairsToRecord<Key extends string>(
  cells: Cell[],
  fields: FieldTable<Key>,
): Record<Key, string> {
  const labels = Object.entries(fields) as [Key, string | RegExp][]
  const record = Object.fromEntries(labels.map(([key]) => [key, ''])) as Record<Key, string>
  cells.slice(0, -1).forEach(({ isHeader, text }, index) => {
    if (!isHeader) return
    for (const [key, label] of labels)
      if (!record[key] && labelMatches(text, label)) record[key] = cells[index + 1].text.trim()
  })
  return record
}

export const hasAnyValue = <Key extends string>(record: Record<Key, string>, keys: readonly Key[]) =>
  keys.some((key) => record[key].trim())
