const BYTES = '$bytes'

function toBase64(bytes: Uint8Array): string {
  let text = ''
  for (let start = 0; start < bytes.length; start += 0x8000)
    text += String.fromCharCode(...bytes.subarray(start, start + 0x8000))
  return btoa(text)
}

const fromBase64 = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))

/** Converts plain data to JSON. Bytes are preserved; functions and undefined fields are left out. */
export function encode(value: unknown): string {
  return JSON.stringify(value ?? null, function (this: Record<string, unknown>, key, item) {
    // Node buffers have a `toJSON` method, so `item` is no longer the buffer.
    const original = this[key]
    if (original instanceof ArrayBuffer) return { [BYTES]: toBase64(new Uint8Array(original)) }
    if (ArrayBuffer.isView(original))
      return { [BYTES]: toBase64(new Uint8Array(original.buffer, original.byteOffset, original.byteLength)) }
    return item
  })
}

export function decode<Value>(text: string): Value {
  if (!text.includes(`"${BYTES}"`)) return JSON.parse(text)
  return JSON.parse(text, (_, item) => (typeof item?.[BYTES] === 'string' ? fromBase64(item[BYTES]) : item))
}

/** The messages between page and host. */
export type Call = { id: string; call: string; args: unknown[] }
export type Notice = { notice: string; args: unknown[] }
export type Reply = { id: string; result?: unknown; refused?: string }
export type Event = { event: string; payload?: unknown }
