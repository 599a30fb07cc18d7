import { isDemoAccount } from '../session/global-state'

/** Names that the demo login has received. Messages mask them; pages blur them. */
const names = new Set<string>()

const NAME = /^[가-힣]{2,4}$/
/** Fields with a person's name. A plain `name` is one only if the record also has a field of `NUMBER`. */
const PERSON_NAME =
  /(patient|client|customer|recipient|rental|guardian|member|receiver|order)_?name$|^(cusnm|renter)$/i
const NUMBER = /^(phone\d?|number|resident|residentNumber|mobile|mobileno)$/i

/** Called with every response of the server. */
export function collectNames(reply: unknown): void {
  if (!isDemoAccount() || typeof reply !== 'object' || reply === null || reply instanceof Blob) return
  if (Array.isArray(reply)) return reply.forEach(collectNames)
  const fields = Object.entries(reply)
  const isPerson = fields.some(([key]) => NUMBER.test(key))
  for (const [key, value] of fields) {
    if (typeof value === 'object') collectNames(value)
    else if ((PERSON_NAME.test(key) || (isPerson && key === 'name')) && NAME.test(String(value).trim()))
      names.add(String(value).trim())
  }
}

const MASK = '○○○'
/** Roles that are followed by 님 like a name. */
const ROLES = /(고객|회원|환자|보호자|담당자|관리자|사용자|대표|직원|선생)$/
const NUMBERS = /\b(0\d{1,2}-?\d{3,4}-?\d{4}|\d{6}-?[1-8]\d{6})\b/g

function maskNames(text: string): string {
  const known = (word: string) => [4, 3, 2].find((length) => names.has(word.slice(0, length)))
  return text
    .replace(/[가-힣]{2,}/g, (word) => (known(word) ? MASK + word.slice(known(word)) : word))
    .replace(/([가-힣]{2,4})((?:<\/\w+>)?\s?님)/g, (all, name: string, rest: string) =>
      ROLES.test(name) ? all : MASK + rest,
    )
    .replace(NUMBERS, (number) => number.replace(/\d/g, '○'))
}

const TEXT_FIELDS = ['title', 'text', 'html', 'details', 'label', 'options']
/** Masks names and numbers in a text, or in a record's texts, for the demo login. Others get the value unchanged. */
export function redactNames<Value>(value: Value): Value {
  if (!isDemoAccount()) return value
  if (typeof value === 'string') return maskNames(value) as Value
  if (Array.isArray(value)) return value.map(redactNames) as Value
  if (typeof value !== 'object' || value === null) return value
  const masked = TEXT_FIELDS.filter((key) => key in value).map((key) => [
    key,
    redactNames(value[key as keyof Value]),
  ])
  return { ...value, ...Object.fromEntries(masked) }
}
