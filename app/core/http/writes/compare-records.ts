/** Days may come back with a time, amounts as texts with decimals, flags as numbers, and nothing in several ways, as 0 too. */
function plain(value: unknown): string {
  if (value === true) return '1'
  if (typeof value === 'object' && value !== null) return JSON.stringify(value)
  const text = String(value || '')
    .replace(/\s+/g, ' ')
    .trim()
  if (/^\d{4}-\d\d-\d\d/.test(text)) return text.slice(0, 10)
  return /^-?\d+(\.\d+)?$/.test(text) && !/^0\d/.test(text) ? String(Number(text) || '') : text
}

const inSnakeCase = (name: string) => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)

/** Fields have one of two ways of writing their names. What a stored record does not have counts as `missing`. */
const compare =
  (missing: boolean) =>
  (sent: object) =>
  (stored: object): boolean =>
    Object.entries(sent).every(([name, value]) => {
      const own = [name, inSnakeCase(name)].find((one) => one in stored)
      return own ? plain((stored as Record<string, unknown>)[own]) === plain(value) : missing
    })

/** Whether a record that was not there before says what was sent, as far as it has these fields. */
export const matches = compare(true)
/** Whether a record that was there before now has all that was sent. */
export const matchesAllFields = compare(false)

/** One record for each time that something says so, where records have no number of their own. */
export const indexKeys = (found: readonly unknown[]): number[] => found.map((_, at) => at)

interface Line {
  id?: unknown
  product_set_id?: unknown
  catalogNum?: unknown
  b_product_id?: unknown
  product_id?: unknown
  quantity?: unknown
  buyprice?: unknown
  rentprice?: unknown
  options?: { bcode?: unknown } | null
}
const amount = (value: unknown) => Number(value ?? 0) || 0

/** What the lines of an order come to, in any order. A sent line names its item in `id`, a stored one elsewhere. */
export const linesText = (lines: readonly Line[]): string =>
  lines
    .map((line) =>
      [
        line.product_set_id || line.catalogNum || line.b_product_id || line.product_id || line.id,
        ...[line.quantity, line.buyprice, line.rentprice].map(amount),
        [line.options?.bcode ?? []].flat().filter(Boolean).join(),
      ].join(),
    )
    .sort()
    .join(' ')
