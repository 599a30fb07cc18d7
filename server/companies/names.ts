import type { Records, Row } from '../engine'

/**
 * Names under which orders know a maker's goods. Only the operator gives them: at the registration of the office, or when a
 * super-administrator renames it. A firm that renames itself gains no orders.
 */
export const knownNames = (firm: Row): string[] => firm.known_names ?? []

/** Makers with accounts of their own. Only they see orders by name, so the same name of another firm takes nothing away. */
function offices(allRecords: Records): Row[] {
  const accounts = allRecords.list('staff', { role: 'manufacturer' })
  return allRecords.list('companies', { num: accounts.map(({ companykey }) => companykey) })
}

/** The known names of a firm that a super-administrator renames. A name of another firm stays with that firm. */
export function namesWith(allRecords: Records, firm: Row, name: string): string[] {
  const others = offices(allRecords).filter(({ num }) => num !== firm.num)
  const taken = others.flatMap(knownNames)
  return [...new Set([...knownNames(firm), ...(taken.includes(name) ? [] : [name])])]
}

/** The known names of a new office. A firm that was registered under another name and took this one loses it. */
export function namesOfNew(allRecords: Records, name: string): string[] {
  const holders = offices(allRecords).filter((firm) => knownNames(firm).includes(name))
  if (holders.some((firm) => knownNames(firm)[0] === name)) return []
  for (const firm of holders)
    allRecords.change('companies', firm.num, { known_names: knownNames(firm).filter((one) => one !== name) })
  return [name]
}
