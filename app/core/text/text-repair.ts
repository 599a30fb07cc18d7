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
