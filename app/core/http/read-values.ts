import { FIELD_KINDS } from '@bridge/server/field-kinds'
import { decodeText } from '../text/text-repair'

const namesOf = (kind: keyof typeof FIELD_KINDS) => FIELD_KINDS[kind].trim().split(/\s+/)
const kindOf = new Map(
  (['number', 'flag', 'text'] as const).flatMap((kind) => namesOf(kind).map((name) => [name, kind])),
)
const LISTS = new Set(namesOf('list'))

/** Only if no character is lost: "007" and card numbers stay texts. */
function numberIn(text: string): number | string {
  const isExact = /^-?(?:0|[1-9]\d*)(?:\.\d+)?$/.test(text) && text.replace(/\D/g, '').length <= 15
  return isExact ? Number(text) : text
}

const FLAGS: Record<string, boolean> = { 0: false, false: false, 1: true, true: true }

/** Databases fill texts of fixed width with blanks. */
const withoutBlanks = (text: string) => (text.endsWith(' ') ? text.trimEnd() : text)

function readValue(value: unknown, kind: string | undefined): unknown {
  const plain = typeof value === 'string' ? withoutBlanks(decodeText(value)) : value
  if (kind === 'text') return typeof plain === 'number' ? String(plain) : plain
  if (kind === 'number' && typeof plain === 'string') return numberIn(plain)
  if (kind === 'number' && typeof plain === 'boolean') return Number(plain)
  if (kind === 'flag') return FLAGS[String(plain)] ?? plain
  return plain
}

/**
 * Reads the values of a response as its fields are declared: a database may return numbers as texts, and flags as "1". Returns the
 * same object if nothing changed, because responses are long.
 */
export function readValues<T>(value: T, kind?: string): T {
  if (typeof value !== 'object' || value === null) return readValue(value, kind) as T
  if (Array.isArray(value)) {
    const items = value as unknown[]
    let read: unknown[] | undefined
    for (let at = 0; at < items.length; at++) {
      const right = readValues(items[at], kind)
      if (right !== items[at]) (read ??= [...items])[at] = right
    }
    return (read ?? value) as T
  }
  if (Object.prototype.toString.call(value) !== '[object Object]') return value
  const fields = value as Record<string, unknown>
  let read: Record<string, unknown> | undefined
  for (const name in fields) {
    const value = fields[name]
    const right = value === null && LISTS.has(name) ? [] : readValues(value, kindOf.get(name))
    if (right !== value) (read ??= { ...fields })[name] = right
  }
  return (read ?? value) as T
}
