/**
 * Writes of which nobody has said what became of them, so that the same one, sent again, is recognised, also after a
 * restart. What was typed is not kept, only a mark by which it is known again, and what the sender wants to remember.
 */
const STORE = 'unansweredWrites'
/** Whoever types the same on the next day means another one. */
const KEPT_MS = 12 * 60 * 60 * 1000

type Kept = Record<string, { at: number; note: unknown }>

function read(): Kept {
  try {
    const kept = JSON.parse(localStorage.getItem(STORE) ?? '{}') as Kept
    const isFresh = ({ at }: { at: number }) => Math.abs(Date.now() - at) < KEPT_MS
    return Object.fromEntries(Object.entries(kept).filter(([, entry]) => isFresh(entry)))
  } catch {
    return {}
  }
}

function store(kept: Kept): void {
  try {
    if (Object.keys(kept).length) localStorage.setItem(STORE, JSON.stringify(kept))
    else localStorage.removeItem(STORE)
  } catch (error) {
    console.error('응답을 기다리는 요청을 기억하지 못했습니다:', (error as Error).message)
  }
}

export const pendingWrites = {
  noteOf: <Note>(mark: string) => read()[mark]?.note as Note | undefined,
  keep: (mark: string, note: unknown) => store({ ...read(), [mark]: { at: Date.now(), note } }),
  forget(mark: string) {
    const { [mark]: _, ...others } = read()
    store(others)
  },
}

/** The same for what was typed alike, whenever it was sent: of a moment only the day counts. */
export function fingerprintOf(...sent: unknown[]): string {
  const text = JSON.stringify(sent, (_, value) => {
    if (value instanceof Blob) return [(value as File).name, value.size, value.type]
    return typeof value === 'string' && /^\d{4}-\d\d-\d\dT\d/.test(value) ? value.slice(0, 10) : value
  })
  return [0x811c9dc5, 0x1b873593].map((seed) => hash(text, seed)).join('')
}

function hash(text: string, seed: number): string {
  let sum = seed
  for (let at = 0; at < text.length; at++) sum = Math.imul(sum ^ text.charCodeAt(at), 0x01000193)
  return (sum >>> 0).toString(36).padStart(7, '0')
}
