import { protectDraft, readDraft } from '../session/drafts'
import { session } from '../session/session'

const SOON_MS = 500

/**
 * Stores unsaved input. It is encrypted, because it contains resident numbers and bank data. It survives a restart and an
 * expired session; a logout deletes it. `what` names it in the log.
 */
export function useKeptText(key: string, what: string, current: () => string) {
  const owner = session.number
  let isWanted = false
  let writing: Promise<void> | null = null
  /** Increases with every removal, so that a write in progress is dropped. */
  let round = 0

  /** Writes one by one, always the newest state. Resolves when it is stored. */
  function save(): Promise<void> {
    isWanted = true
    writing ??= Promise.resolve().then(write)
    return writing
  }

  /** Collects keystrokes, because a write takes longer than a key. */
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
        // A logout has cleared the storage, which must stay empty.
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

/** Null if nothing readable is stored. */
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
