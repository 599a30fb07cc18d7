const RESERVED = /^(con|prn|aux|nul|com[0-9¹²³]|lpt[0-9¹²³])(\.|$)/i
const MAX_BYTES = 200

/** Shortens a text to a number of UTF-8 bytes without splitting a character. */
function cut(text: string, bytes: number) {
  let result = ''
  let used = 0
  for (const character of text) {
    used += Buffer.byteLength(character)
    if (used > bytes) break
    result += character
  }
  return result
}

/**
 * Turns any text into a file name that is valid on every system and contains no path. Keeps Korean letters, and the
 * extension of a long name.
 */
export function safeFileName(name: unknown, fallback = '파일'): string {
  const last = String(name ?? '')
    .normalize('NFC')
    .split(/[/\\]/)
    .filter((part) => part.trim())
    .pop()
  let safe = (last ?? '')
    .replace(/[\u0000-\u001f\u007f\u202a-\u202e\u2066-\u2069]/g, '')
    .replace(/[<>:"|?*]/g, '_')
    .trim()
    .replace(/[. ]+$/, '')
  if (!safe) safe = fallback
  if (RESERVED.test(safe)) safe = '_' + safe
  if (Buffer.byteLength(safe) <= MAX_BYTES) return safe
  const extension = /\.[^.\s]{1,10}$/.exec(safe)?.[0] ?? ''
  return (
    cut(safe.slice(0, safe.length - extension.length), MAX_BYTES - Buffer.byteLength(extension)).trimEnd() +
    extension
  )
}
