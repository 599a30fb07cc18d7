import { isDemoAccount } from './global-state'

/** People of whom the demonstration login has read. Its sentences do without them; what stands on a page is blurred there. */
const people = new Set<string>()

const NAME = /^[가-힣]{2,4}$/
/** A field with the name of a person, whatever else the record tells; others only beside a number of theirs. */
const PERSON =
  /(patient|client|customer|recipient|rental|guardian|member|receiver|order)_?name$|^(cusnm|renter)$/i
const NUMBER = /^(phone\d?|number|resident|residentNumber|mobile|mobileno)$/i

/** Hears of every reply of the server. */
export function collectNames(said: unknown): void {
  if (!isDemoAccount() || typeof said !== 'object' || said === null || said instanceof Blob) return
  if (Array.isArray(said)) return said.forEach(collectNames)
  const fields = Object.entries(said)
  const isPerson = fields.some(([key]) => NUMBER.test(key))
  for (const [key, value] of fields) {
    if (typeof value === 'object') collectNames(value)
    else if ((PERSON.test(key) || (isPerson && key === 'name')) && NAME.test(String(value).trim()))
      people.add(String(value).trim())
  }
}

const NOBODY = '○○○'
/** Words that a sentence addresses politely, too. */
const ROLES = /(고객|회원|환자|보호자|담당자|관리자|사용자|대표|직원|선생)$/
const NUMBERS = /\b(0\d{1,2}-?\d{3,4}-?\d{4}|\d{6}-?[1-8]\d{6})\b/g

function withoutPeopleIn(text: string): string {
  const known = (word: string) => [4, 3, 2].find((length) => people.has(word.slice(0, length)))
  return text
    .replace(/[가-힣]{2,}/g, (word) => (known(word) ? NOBODY + word.slice(known(word)) : word))
    .replace(/([가-힣]{2,4})((?:<\/\w+>)?\s?님)/g, (all, name: string, rest: string) =>
      ROLES.test(name) ? all : NOBODY + rest,
    )
    .replace(NUMBERS, (number) => number.replace(/\d/g, '○'))
}

const WORDS = ['title', 'text', 'html', 'details', 'label', 'options']
/** What the program says, or a record of such words, as the demonstration login may read it; for others it stays as it is. */
export function redactNames<Said>(said: Said): Said {
  if (!isDemoAccount()) return said
  if (typeof said === 'string') return withoutPeopleIn(said) as Said
  if (Array.isArray(said)) return said.map(redactNames) as Said
  if (typeof said !== 'object' || said === null) return said
  const words = WORDS.filter((key) => key in said).map((key) => [key, redactNames(said[key as keyof Said])])
  return { ...said, ...Object.fromEntries(words) }
}
