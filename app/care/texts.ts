import { digitsOf } from '@/core/text/digits'
import { textOf } from '@/core/text/text'

export { textOf }

/** Records and lists write "-" where nothing is known. */
export const known = (value: string | null | undefined): string => (value === '-' ? '' : (value ?? ''))

/** The texts of a list such as "A-1, A-2"; "-" stands for none. */
export const partsOf = (list: unknown): string[] =>
  textOf(list)
    .split(',')
    .map((part) => known(part.trim()))
    .filter(Boolean)

/** Each text once, in the order in which they come; "-" stands for none. */
export const distinct = (texts: readonly string[]): string[] => [
  ...new Set(texts.filter((text) => text && text !== '-')),
]

/** The texts of several lists, each once. */
export const listed = (...lists: unknown[]): string[] => distinct(lists.flatMap(partsOf))

/** A name alone does not tell people apart; where there is no resident number, it decides. */
export const personKey = (name: string, residentNumber: string): string =>
  `${name}|${digitsOf(residentNumber)}`
