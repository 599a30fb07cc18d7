import { dayOfText } from './day'
import { careNumber, digitsOf, phoneNumbers, residentNumber } from './numbers'

/**
 * Whether two records are about one person. Only a whole number proves it: a resident number or a care number. A birthday
 * or a masked number can only contradict. Without whole numbers, name and telephone together are enough.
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
  /** "YYMMDD", with the digit of century and sex where it is known. */
  birth: string
  phones: string[]
}

export const plainName = (name: unknown): string => String(name ?? '').replace(/\s/g, '')

/** The whole number by which a person is known; "" without one. */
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
    name: plainName(name),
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

/** An equal number is enough, also under another name. */
export const isSamePerson = (one: PersonRecord, other: PersonRecord): boolean =>
  ['same', 'same number'].includes(comparePeople(one, other))

/** Whether no two of several records are of different people. */
export function areOnePerson(records: readonly PersonRecord[]): boolean {
  // A patient has a record for each month, most of them equal.
  const people = [...new Map(records.map(factsOf).map((facts) => [JSON.stringify(facts), facts])).values()]
  return people.every((one, at) => people.slice(at + 1).every((other) => compare(one, other) !== 'different'))
}

export interface FoundPerson<Known> {
  same?: Known
  /** Who else it could be, where nobody is certain to be the same. */
  unclear: Known[]
  /** The one of these who has the number under another name. */
  sameNumber?: Known
}

/** Finds people in a list, which may grow and change meanwhile. */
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
    // Whoever has a name differs from everybody with another name, unless the numbers are equal.
    const candidates = new Set(keysOf(facts, !facts.name).flatMap((key) => [...(index.get(key) ?? [])]))
    return [...candidates]
      .map((record) => ({ record, known: factsOfKnown.get(record)! }))
      .map((entry) => ({ ...entry, match: compare(facts, entry.known) }))
      .filter(({ match }) => match !== 'different')
  }

  /** Every record that can be of a person. */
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
