import { $globalState } from './global-state'
import { protectSecrets, protectText, revealSecrets, revealText } from './secrets'

/** Storage keys of unsaved input. A value is the owner's id, a line feed and the encrypted text. */
export const DRAFTS = ['bulkOrder_', 'orderForm_', 'orderEdits_', 'orderRentalModal_', 'floorPlan_']

const ownerOf = (value: string) => (value.includes('\n') ? value.split('\n')[0] : $globalState.id)
const draftKeys = () => Object.keys(localStorage).filter((key) => DRAFTS.some((name) => key.startsWith(name)))

/** On a shared computer, users neither read nor delete each other's drafts. */
const isOthers = (key: string) => ownerOf(localStorage.getItem(key) ?? '') !== $globalState.id
export const isOthersDraft = (key: string): boolean => draftKeys().includes(key) && isOthers(key)
export const hasDrafts = (): boolean => draftKeys().some((key) => !isOthers(key))

export async function protectDraft(text: string): Promise<string> {
  const owner = $globalState.id
  return `${owner}\n${await protectText(text)}`
}

/** Null if there is no draft of this user. */
export async function readDraft(key: string): Promise<string | null> {
  const value = localStorage.getItem(key)
  return value && !isOthers(key) ? revealText(value.slice(value.indexOf('\n') + 1)) : null
}

/** Runs `forgetKey`, which makes all encrypted texts unreadable, and encrypts the drafts of other users with the new key. */
export async function keepOthersDrafts(forgetKey: () => Promise<void>): Promise<void> {
  const keys = draftKeys().filter(isOthers)
  const values = keys.map((key) => localStorage.getItem(key)!)
  const texts = await revealSecrets(values.map((value) => value.slice(value.indexOf('\n') + 1)))
  await forgetKey()
  const kept = await protectSecrets(texts)
  keys.forEach((key, at) => texts[at] && localStorage.setItem(key, `${ownerOf(values[at])}\n${kept[at]}`))
}
