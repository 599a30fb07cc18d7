/** Short chunks pass the DevTools pipe several times faster than one long text, and let other calls through. */
const CHUNK_LENGTH = 256 * 1024
/** After this many chunks the sender pauses for other work. */
const CHUNKS_PER_TURN = 16

const yieldTurn = () => new Promise((resolve) => setTimeout(resolve))
const splitsCharacter = (text: string, at: number) => /[\uD800-\uDBFF]/.test(text[at - 1] ?? '')

let sent = 0

/** Sends a long text as numbered chunks: "7:first", "7:second", "7.last". */
export async function sendInChunks(text: string, send: (chunk: string) => void) {
  const number = ++sent
  let count = 0
  for (let start = 0; ;) {
    let end = Math.min(start + CHUNK_LENGTH, text.length)
    if (end < text.length && splitsCharacter(text, end)) end--
    const last = end === text.length
    send(`${number}${last ? '.' : ':'}${text.slice(start, end)}`)
    if (last) return
    start = end
    if (++count % CHUNKS_PER_TURN === 0) await yieldTurn()
  }
}

/** Joins the chunks of one sender. Returns the whole text with its last chunk. */
export function createChunkCollector() {
  const open = new Map<string, string[]>()
  return (chunk: string): string | undefined => {
    const [head, number, end] = /^(\d+)([.:])/.exec(chunk) ?? []
    if (!head) return undefined
    const rest = chunk.slice(head.length)
    if (end === '.' && !open.has(number)) return rest
    const parts = open.get(number) ?? []
    parts.push(rest)
    if (end === ':') open.set(number, parts)
    else open.delete(number)
    return end === '.' ? parts.join('') : undefined
  }
}
