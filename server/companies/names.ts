import type { Records, Row } from '../engine'

/**
 * Manufacturer names whose orders the firm sees. Only the operator sets them: when the office is registered, or when a
 * super-administrator renames it. A firm that renames itself gains no orders.
 */
export const knownNames = (firm: Row): string[] => firm.known_names ?? []

/** Manufacturers with accounts. Only they see orders by name, so other firms may have the same name. */
function offices(allRecords: Records): Row[] {
  const accounts = allRecords.list('staff', { role: 'manufacturer' })
  return allRecords.list('companies', { num: accounts.map(({ companykey }) => companykey) })
}

/** Known names after a super-administrator renames the firm. A name of another manufacturer stays with that one. */
export function knownNamesAfterRename(allRecords: Records, firm: Row, name: string): string[] {
  const others = offices(allRecords).filter(({ num }) => num !== firm.num)
  const taken = others.flatMap(knownNames)
  return [...new Set([...knownNames(firm), ...(taken.includes(name) ? [] : [name])])]
}

/** Known names of a new office. It takes the name from an office that was registered under a different one. */
export function knownNamesOfNewOffice(allRecords: Records, name: string): string[] {
  const holders = offices(allRecords).filter((firm) => knownNames(firm).includes(name))
  if (holders.some((firm) => knownNames(firm)[0] === name)) return []
  for (const firm of holders)
    allRecords.change('companies', firm.num, { known_names: knownNames(firm).filter((one) => one !== name) })
  return [name]
}
