/**
 * Stores writes with an unknown outcome, so that a repeated one is recognised, also after a restart. Only a fingerprint
 * and the sender's note are stored, not the input.
 */
const STORE = 'unansweredWrites'
/** The same input on the next day is a new write. */
const MAX_AGE_MS = 12 * 60 * 60 * 1000

type Entries = Record<string, { at: number; note: unknown; openUntil?: number }>

function read(): Entries {
  try {
    const entries = JSON.parse(localStorage.getItem(STORE) ?? '{}') as Entries
    const isFresh = ({ at }: { at: number }) => Math.abs(Date.now() - at) < MAX_AGE_MS
    return Object.fromEntries(Object.entries(entries).filter(([, entry]) => isFresh(entry)))
  } catch {
    return {}
  }
}

function store(entries: Entries): void {
  try {
    if (Object.keys(entries).length) localStorage.setItem(STORE, JSON.stringify(entries))
    else localStorage.removeItem(STORE)
  } catch (error) {
    console.error('응답을 기다리는 요청을 기억하지 못했습니다:', (error as Error).message)
  }
}

export const pendingWrites = {
  getNote: <Note>(mark: string) => read()[mark]?.note as Note | undefined,
  /** When the server can no longer execute it, in epoch milliseconds. 0: it has ended. */
  openUntil: (mark: string): number => read()[mark]?.openUntil ?? 0,
  add: (mark: string, note: unknown, openUntil = 0) =>
    store({ ...read(), [mark]: { at: Date.now(), note, openUntil } }),
  remove(mark: string) {
    const { [mark]: _, ...others } = read()
    store(others)
  },
}

/** Equal for equal input at any time of the day: only the date of a timestamp counts. */
export function fingerprintOf(...input: unknown[]): string {
  const text = JSON.stringify(input, (_, value) => {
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
