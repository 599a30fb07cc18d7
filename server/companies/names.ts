import type { Records, Row } from '../engine'

/** Names under which orders know a firm's goods. */
export const knownNames = (firm: Row): string[] => firm.known_names ?? [firm.name]

/**
 * Those names once the firm bears another one. Earlier names stay its own, and one that belongs to another firm does not
 * become its own: nobody comes by the orders of somebody else through a change of name.
 */
export function namesWith(allRecords: Records, firm: Row, name: string): string[] {
  const taken = allRecords.list('companies', { num: { not: firm.num } }).flatMap(knownNames)
  return [...new Set([...knownNames(firm), ...(taken.includes(name) ? [] : [name])])]
}
