import { companyKey, protectText, revealText, session } from '@/core'

/**
 * Half-filled papers wait ten minutes for whoever closed them by mistake. They name resident numbers, so that they are kept
 * protected, whose they are included; a signature is never among them, and all of it goes with the session.
 */
interface Draft {
  /** Patient and order. */
  of: string
  savedAt: number
  text: string
}
const MAX_AGE_MS = 600_000

/** Papers as they wait. */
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

/** One after the other: what was closed a moment ago is there when it is opened again. */
let last: Promise<unknown> = Promise.resolve()
function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = last.then(work)
  last = result.catch(() => {})
  return result
}

/** The papers of a patient's order as they were left, or null. Those that have waited too long are removed. */
export function readDraft<Papers>(of: string): Promise<Papers | null> {
  const owner = session.number
  return inTurn(async () => {
    const all = await readAll()
    await writeAll(all, owner)
    const kept = all.find((one) => one.of === of)
    return kept ? (JSON.parse(kept.text) as Papers) : null
  }).catch((error) => {
    console.error('폼 상태 복원 실패:', (error as Error).message)
    return null
  })
}

export function saveDraft(of: string, text: string): void {
  const owner = session.number
  const kept = { of, savedAt: Date.now(), text }
  void inTurn(async () => {
    const others = (await readAll()).filter((one) => one.of !== of)
    await writeAll([...others, kept], owner)
  }).catch((error) => console.error('폼 상태 저장 실패:', (error as Error).message))
}
