import { companyKey, protectText, revealText, session } from '@/core'

/**
 * Unfinished documents are stored for ten minutes, in case the dialog was closed by mistake. They contain resident numbers,
 * so everything is encrypted. Signatures are left out, and signing out deletes all drafts.
 */
interface Draft {
  /** Identifies patient and order. */
  of: string
  savedAt: number
  text: string
}
const MAX_AGE_MS = 600_000

/** Leaves out signatures. */
export const serialize = (papers: unknown): string =>
  JSON.stringify(papers, (name, value) => (/signature$/i.test(name) ? '' : value))

const storageKey = () => `elec_form_v7_${companyKey()}`

async function readAll(): Promise<Draft[]> {
  const text = localStorage.getItem(storageKey())
  if (!text) return []
  try {
    const all = JSON.parse(await revealText(text)) as Draft[]
    return all.filter(({ savedAt }) => Date.now() - savedAt <= MAX_AGE_MS)
  } catch (error) {
    console.error('폼 상태 복원 실패:', (error as Error).message)
    return []
  }
}

async function writeAll(all: Draft[], owner: number): Promise<void> {
  const isOver = () => session.number !== owner || !session.signedIn
  if (!all.length) return void (isOver() || localStorage.removeItem(storageKey()))
  const text = await protectText(JSON.stringify(all))
  if (!isOver()) localStorage.setItem(storageKey(), text)
}

/** Adds to `fresh` what was typed, so that it has the order's current data everywhere else. */
export function addTyped<Papers extends object>(fresh: Papers, proposed: Papers, written: Papers): void {
  for (const name of Object.keys(fresh) as (keyof Papers)[]) {
    const [before, after] = [proposed[name], written[name]]
    if (typeof fresh[name] !== 'object' || !fresh[name]) {
      if (after !== before) fresh[name] = after
    } else if (before && after) addTyped(fresh[name], before as object, after as object)
  }
}

/** Runs in sequence, so that a dialog that is reopened at once finds its draft. */
let last: Promise<unknown> = Promise.resolve()
function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = last.then(work)
  last = result.catch(() => {})
  return result
}

/** Also deletes expired drafts. */
export function readDraft<Papers>(of: string): Promise<Papers | null> {
  const owner = session.number
  return inTurn(async () => {
    const all = await readAll()
    await writeAll(all, owner)
    const draft = all.find((one) => one.of === of)
    return draft ? (JSON.parse(draft.text) as Papers) : null
  }).catch((error) => {
    console.error('폼 상태 복원 실패:', (error as Error).message)
    return null
  })
}

export function saveDraft(of: string, text: string): void {
  const owner = session.number
  const draft = { of, savedAt: Date.now(), text }
  void inTurn(async () => {
    const others = (await readAll()).filter((one) => one.of !== of)
    await writeAll([...others, draft], owner)
  }).catch((error) => console.error('폼 상태 저장 실패:', (error as Error).message))
}
