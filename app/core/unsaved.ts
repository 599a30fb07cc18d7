import { mayDiscard } from './dialog-flow'

/** Entries that would be lost: a form, a table that people type into, a paper. */
export interface Unsaved {
  readonly isChanged: boolean
  readonly isSaving: boolean
}

/** For the `before-close` of a window: one question for all that is unsaved in it, and no end in the middle of a save. */
export async function mayClose(...entries: Unsaved[]): Promise<boolean> {
  // A date or an amount counts once its field is left.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  if (entries.some((entry) => entry.isSaving)) return false
  return !entries.some((entry) => entry.isChanged) || mayDiscard('저장하지 않고 닫을까요?')
}
