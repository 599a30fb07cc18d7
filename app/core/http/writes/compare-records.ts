import { inSnakeCase } from '../../text/text'

/**
 * The server may return days with a time, amounts as texts, flags as numbers, and 0 or null for an empty value. So 0 equals an
 * empty value here, unlike in `mergeEdits`.
 */
function withoutZero(value: unknown): string {
  if (value === true) return '1'
  if (typeof value === 'object' && value !== null) return JSON.stringify(value)
  const text = String(value || '')
    .replace(/\s+/g, ' ')
    .trim()
  if (/^\d{4}-\d\d-\d\d/.test(text)) return text.slice(0, 10)
  return /^-?\d+(\.\d+)?$/.test(text) && !/^0\d/.test(text) ? String(Number(text) || '') : text
}

/** Stored names may be in snake_case. `missing` is the result for fields that the stored record does not have. */
const compare =
  (missing: boolean) =>
  (sent: object) =>
  (stored: object): boolean =>
    Object.entries(sent).every(([name, value]) => {
      const own = [name, inSnakeCase(name)].find((one) => one in stored)
      return own ? withoutZero((stored as Record<string, unknown>)[own]) === withoutZero(value) : missing
    })

/** For a new record: it has the sent values in all of these fields that it contains. */
export const matches = compare(true)
/** For a changed record: it contains all sent fields with their values. */
export const matchesAllFields = compare(false)

/** Keys for records without a number of their own: 0, 1, 2 ... */
export const indexKeys = (found: readonly unknown[]): number[] => found.map((_, at) => at)
