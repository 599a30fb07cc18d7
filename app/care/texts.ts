import { digitsOf } from '@/core/text/digits'
import { textOf } from '@/core/text/text'

export { textOf }

/** Records and lists may hold "-" for an unknown value. */
export const withoutDash = (value: string | null | undefined): string => (value === '-' ? '' : (value ?? ''))

/** "A-1, -, A-2" → ["A-1", "A-2"] */
export const partsOf = (list: unknown): string[] =>
  textOf(list)
    .split(',')
    .map((part) => withoutDash(part.trim()))
    .filter(Boolean)

/** Removes duplicates, "" and "-". */
export const distinct = (texts: readonly string[]): string[] => [
  ...new Set(texts.filter((text) => text && text !== '-')),
]

export const distinctParts = (...lists: unknown[]): string[] => distinct(lists.flatMap(partsOf))

/** Identifies a person by name and resident number. Namesakes without a number count as one person. */
export const personKey = (name: string, residentNumber: string): string =>
  `${name}|${digitsOf(residentNumber)}`
