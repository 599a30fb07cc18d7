import { toRaw } from 'vue'

const isRecord = (value: object) => [Object.prototype, null].includes(Object.getPrototypeOf(value))

/** Copies arrays and plain objects at every depth; files and other objects stay shared. */
export function deepCopy<Value>(value: Value): Value {
  const raw = toRaw(value) as unknown
  if (Array.isArray(raw)) return raw.map(deepCopy) as Value
  if (!raw || typeof raw !== 'object' || !isRecord(raw)) return raw as Value
  return Object.fromEntries(Object.entries(raw).map(([name, part]) => [name, deepCopy(part)])) as Value
}

const files = new WeakMap<Blob, number>()
let lastFile = 0
function numberOf(file: Blob): number {
  if (!files.has(file)) files.set(file, ++lastFile)
  return files.get(file)!
}

/** Equal content gives equal JSON, in any order of keys. A file is identified by its object, not its name. */
export const stableStringify = (value: unknown): string | undefined =>
  JSON.stringify(value, (_, part) => {
    if (part instanceof Blob) return `file ${numberOf(part)}`
    if (!part || typeof part !== 'object' || Array.isArray(part)) return part
    return Object.fromEntries(
      Object.keys(part)
        .sort()
        .map((name) => [name, part[name]]),
    )
  })

/** True for blank text, an empty array, null, undefined and false. */
export const isEmpty = (value: unknown): boolean =>
  typeof value === 'string' || Array.isArray(value)
    ? !(typeof value === 'string' ? value.trim() : value).length
    : value === undefined || value === null || value === false
