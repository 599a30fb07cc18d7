import { dayOfText } from './day'
import { careNumber, digitsOf, phoneNumbers, residentNumber } from './numbers'

/**
 * Decides whether two records belong to one person. A complete resident or care number is proof. A birthday or a masked
 * number can only rule a match out. Without complete numbers, name and telephone must be equal.
 */

/** A client, an order, a claim or a row of a workbook. */
export interface PersonRecord {
  name?: unknown
  /** Resident or care number, or a birthday. */
  number?: unknown
  resident?: unknown
  phone?: unknown
  phone1?: unknown
  phone2?: unknown
}

/** `same number`: the number is equal, the name is another one. */
export type Match = 'same' | 'same number' | 'unclear' | 'different'

interface Facts {
  name: string
  resident: string
  care: string
  /** "YYMMDD" and, if known, the digit for century and sex. */
  birth: string
  phones: string[]
}

export const withoutSpaces = (name: unknown): string => String(name ?? '').replace(/\s/g, '')

/** The digits of a complete care or resident number; "" for any other text. */
export const wholeNumber = (number: unknown): string => careNumber(number) || residentNumber(number)

const NO_PHONE = '01000000000'

const BIRTH = /^(\d\d(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\d|3[01]))-?([1-9]?)(?:0?\d{6}|\D*\d?)$/

/** "500101-1******" → "5001011", "1950-01-01" → "500101" */
function birthOf(number: unknown): string {
  const text = String(number ?? '').replace(/\s/g, '')
  if (/^(18|19|20)\d\d[-.]?\d\d[-.]?\d\d$/.test(text)) return digitsOf(dayOfText(text)).slice(2)
  return BIRTH.exec(text)?.slice(1).join('') ?? ''
}

function factsOf({ name, number, resident, phone, phone1, phone2 }: PersonRecord): Facts {
  const numbers = [number, resident].filter(Boolean)
  const whole = numbers.map(residentNumber).find(Boolean) ?? ''
  const births = whole ? [whole.slice(0, 7)] : numbers.filter((text) => !careNumber(text)).map(birthOf)
  return {
    name: withoutSpaces(name),
    resident: whole,
    care: numbers.map(careNumber).find(Boolean) ?? '',
    birth: births.find(Boolean) ?? '',
    phones: [phone, phone1, phone2]
      .filter(Boolean)
      .flatMap(phoneNumbers)
      .map(digitsOf)
      .filter((digits) => digits && digits !== NO_PHONE),
  }
}

const sharesNumber = (one: Facts, other: Facts) =>
  (one.resident !== '' && one.resident === other.resident) || (one.care !== '' && one.care === other.care)

function compare(one: Facts, other: Facts): Match {
  const differ = (first: string, second: string) => first && second && first !== second
  const haveBirths = one.birth && other.birth
  if (differ(one.resident, other.resident) || differ(one.care, other.care)) return 'different'
  if (haveBirths && !one.birth.startsWith(other.birth) && !other.birth.startsWith(one.birth))
    return 'different'
  if (sharesNumber(one, other)) return differ(one.name, other.name) ? 'same number' : 'same'
  if (differ(one.name, other.name)) return 'different'
  const sharesPhone = one.phones.some((phone) => other.phones.includes(phone))
  if (!one.name || !other.name) return sharesPhone || haveBirths ? 'unclear' : 'different'
  if (sharesPhone) return 'same'
  return one.phones.length && other.phones.length && !haveBirths ? 'different' : 'unclear'
}

export const comparePeople = (one: PersonRecord, other: PersonRecord): Match =>
  compare(factsOf(one), factsOf(other))

/** True for equal numbers even if the names differ. */
export const isSamePerson = (one: PersonRecord, other: PersonRecord): boolean =>
  ['same', 'same number'].includes(comparePeople(one, other))

/** Whether all records can belong to one person. */
export function areOnePerson(records: readonly PersonRecord[]): boolean {
  // Patients have a record for each month, with mostly equal facts.
  const people = [...new Map(records.map(factsOf).map((facts) => [JSON.stringify(facts), facts])).values()]
  return people.every((one, at) => people.slice(at + 1).every((other) => compare(one, other) !== 'different'))
}

export interface FoundPerson<Known> {
  same?: Known
  /** All possible matches, if none is certain. */
  unclear: Known[]
  /** The possible match with the same number under another name. */
  sameNumber?: Known
}

/** Searches people in a list. `put` adds or replaces a record. */
export function peopleAmong<Known extends PersonRecord>(records: Iterable<Known>) {
  const index = new Map<string, Set<Known>>()
  const factsOfKnown = new Map<Known, Facts>()
  const keysOf = ({ name, resident, care, birth, phones }: Facts, all = true) =>
    [
      name && `name ${name}`,
      resident && `resident ${resident}`,
      care && `care ${care}`,
      all && birth ? `birth ${birth.slice(0, 6)}` : '',
      ...(all ? phones.map((phone) => `phone ${phone}`) : []),
    ].filter(Boolean)

  function put(record: Known, before?: Known): void {
    if (before) {
      const facts = factsOfKnown.get(before)
      for (const key of facts ? keysOf(facts) : []) index.get(key)?.delete(before)
      factsOfKnown.delete(before)
    }
    const facts = factsOf(record)
    factsOfKnown.set(record, facts)
    for (const key of keysOf(facts)) {
      const listed = index.get(key)
      if (listed) listed.add(record)
      else index.set(key, new Set([record]))
    }
  }
  for (const record of records) put(record)

  function matchesOf(facts: Facts) {
    // A record with another name matches only by number.
    const candidates = new Set(keysOf(facts, !facts.name).flatMap((key) => [...(index.get(key) ?? [])]))
    return [...candidates]
      .map((record) => ({ record, known: factsOfKnown.get(record)! }))
      .map((entry) => ({ ...entry, match: compare(facts, entry.known) }))
      .filter(({ match }) => match !== 'different')
  }

  /** All records that can belong to a person. */
  const like = (person: PersonRecord): Known[] => matchesOf(factsOf(person)).map(({ record }) => record)

  function find(person: PersonRecord): FoundPerson<Known> {
    const facts = factsOf(person)
    const found = matchesOf(facts)
    const numbered = found.filter(({ known }) => sharesNumber(facts, known))
    const same = (numbered.length ? numbered : found).filter(({ match }) => match === 'same')
    const areOne = same.every(({ known }) =>
      same.every((other) => compare(known, other.known) !== 'different'),
    )
    if (same.length && areOne) return { same: same[0].record, unclear: [] }
    return {
      unclear: found.map(({ record }) => record),
      sameNumber: numbered.find(({ match }) => match === 'same number')?.record,
    }
  }
  return { find, like, put }
}
