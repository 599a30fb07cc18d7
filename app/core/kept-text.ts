import { protectDraft, readDraft } from './session/drafts'
import { session } from './session/session'

const SOON_MS = 500

/**
 * Unfinished work that outlives the program. It holds resident numbers and bank data, so that it is stored protected. It
 * outlives the session when that expires, and goes when its owner signs out. `what` names the work in the log.
 */
export function useKeptText(key: string, what: string, current: () => string) {
  const owner = session.number
  let isWanted = false
  let writing: Promise<void> | null = null
  /** Counts up with every removal: what was being written then is out of date. */
  let round = 0

  /** One write at a time, always of the newest state; resolves when that is stored. */
  function save(): Promise<void> {
    isWanted = true
    writing ??= Promise.resolve().then(write)
    return writing
  }

  /** What is typed is gathered for a moment: a write takes longer than a key. */
  let waiting: ReturnType<typeof setTimeout> | undefined
  const saveSoon = () => void (waiting ??= setTimeout(flush, SOON_MS))
  function flush() {
    if (waiting === undefined) return
    clearTimeout(waiting)
    waiting = undefined
    void save()
  }

  async function write() {
    while (isWanted) {
      isWanted = false
      const mine = round
      try {
        const kept = await protectDraft(current())
        // Signing out has emptied the storage: nothing comes back into it.
        if (round === mine && session.number === owner) localStorage.setItem(key, kept)
      } catch (error) {
        console.error(`${what} 임시저장 실패:`, (error as Error).message)
      }
    }
    writing = null
  }

  function clear() {
    clearTimeout(waiting)
    waiting = undefined
    round++
    isWanted = false
    localStorage.removeItem(key)
  }

  return { save, saveSoon, flush, clear }
}

/** Reads what was kept; null where there is nothing that can be read. */
export async function readKept<Work>(
  key: string,
  what: string,
  read: (text: string) => Work | null,
): Promise<Work | null> {
  try {
    const kept = await readDraft(key)
    return kept === null ? null : read(kept)
  } catch (error) {
    console.error(`${what} 복원 실패:`, (error as Error).message)
    return null
  }
}
