const utf8 = new TextDecoder('utf-8', { fatal: true })

/** Repairs UTF-8 text that was read as Latin-1; other texts stay unchanged. */
export function decodeText(text: string): string {
  let beyondAscii = false
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i)
    if (code > 0xff) return text
    if (code > 0x7f) beyondAscii = true
  }
  if (!beyondAscii) return text
  try {
    return utf8.decode(Uint8Array.from(text, (character) => character.charCodeAt(0)))
  } catch {
    return text
  }
}

/** Repairs every text in a record or list. Returns the same object if nothing changed, because responses are long. */
export function decodeObject<T>(value: T): T {
  if (typeof value === 'string') return decodeText(value) as T
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) {
    const items = value as unknown[]
    let repaired: unknown[] | undefined
    for (let at = 0; at < items.length; at++) {
      const right = decodeObject(items[at])
      if (right !== items[at]) (repaired ??= [...items])[at] = right
    }
    return (repaired ?? value) as T
  }
  if (Object.prototype.toString.call(value) !== '[object Object]') return value
  const fields = value as Record<string, unknown>
  let repaired: Record<string, unknown> | undefined
  for (const key in fields) {
    const right = decodeObject(fields[key])
    if (right !== fields[key]) (repaired ??= { ...fields })[key] = right
  }
  return (repaired ?? value) as T
}
