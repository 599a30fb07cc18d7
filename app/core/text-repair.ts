const utf8 = new TextDecoder('utf-8', { fatal: true })

/** Repairs UTF-8 text that was read as Latin-1 on its way; any other text stays as it is. */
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

/** The same for every text inside a record or list. */
export function decodeObject<T>(value: T): T {
  if (typeof value === 'string') return decodeText(value) as T
  if (Array.isArray(value)) return value.map(decodeObject) as T
  if (value && Object.prototype.toString.call(value) === '[object Object]') {
    return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, decodeObject(field)])) as T
  }
  return value
}
