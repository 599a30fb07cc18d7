const BYTES = '$bytes'

function toBase64(bytes: Uint8Array): string {
  let text = ''
  for (let start = 0; start < bytes.length; start += 0x8000)
    text += String.fromCharCode(...bytes.subarray(start, start + 0x8000))
  return btoa(text)
}

const fromBase64 = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))

/** Plain data as a text. Bytes survive; functions and undefined fields are left out. */
export function encode(value: unknown): string {
  return JSON.stringify(value ?? null, function (this: Record<string, unknown>, key, item) {
    // Some kinds of bytes have turned themselves into lists by the time `item` is read.
    const given = this[key]
    if (given instanceof ArrayBuffer) return { [BYTES]: toBase64(new Uint8Array(given)) }
    if (ArrayBuffer.isView(given))
      return { [BYTES]: toBase64(new Uint8Array(given.buffer, given.byteOffset, given.byteLength)) }
    return item
  })
}

export function decode<Said>(text: string): Said {
  if (!text.includes(`"${BYTES}"`)) return JSON.parse(text)
  return JSON.parse(text, (_, item) => (typeof item?.[BYTES] === 'string' ? fromBase64(item[BYTES]) : item))
}

/** What page and host say to each other, in the order of the fields of each line. */
export type Call = { id: string; call: string; args: unknown[] }
export type Notice = { notice: string; args: unknown[] }
export type Reply = { id: string; result?: unknown; refused?: string }
export type Event = { event: string; payload?: unknown }
