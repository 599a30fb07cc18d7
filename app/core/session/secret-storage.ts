import { protectSecrets, revealSecrets } from './secrets'

/** Records that name patients: messages, last searches and claims in progress. */
const KEY = /^globalMessages_|State$|^claimPatients$|^reclaimsBegun$/
const values = new Map<string, string>()

/** Decrypts what an earlier start has stored. Must end before anything reads it. */
export async function loadSecretStorage(): Promise<void> {
  const keys = Object.keys(localStorage).filter((key) => KEY.test(key))
  const stored = keys.map((key) => localStorage.getItem(key)!)
  const texts = await revealSecrets(stored)
  keys.forEach((key, at) => {
    if (texts[at]) values.set(key, texts[at])
    // An earlier version stored it unencrypted.
    if (texts[at] === stored[at]) secretStorage.setItem(key, texts[at])
  })
}

/** Like `localStorage`, but encrypted on the disk. Reads come from memory, so they need no waiting. */
export const secretStorage = {
  getItem: (key: string): string | null => values.get(key) ?? null,
  setItem(key: string, text: string): void {
    values.set(key, text)
    protectSecrets([text])
      .then(([hidden]) => {
        // Changed or removed meanwhile, for instance by a logout.
        if (values.get(key) === text) localStorage.setItem(key, hidden)
      })
      .catch((error) => console.warn(`${key} 저장 실패:`, (error as Error).message))
  },
  removeItem(key: string): void {
    values.delete(key)
    localStorage.removeItem(key)
  },
  /** The keys themselves are deleted by `clearAllStorage`. */
  forget(survives = (_key: string): boolean => false): void {
    for (const key of values.keys()) if (!survives(key)) values.delete(key)
  },
}
