import { onScopeDispose } from 'vue'
import { mayDiscard } from './dialog-flow'

/** Entries that would be lost: a form, a table that people type into, a paper. */
export interface Unsaved {
  readonly isChanged: boolean
  readonly isSaving: boolean
}

const standing = new Set<Unsaved>()

/** For whatever people type into: signing out, another company and the end of the program ask about it while it stands. */
export function registerUnsaved(entry: Unsaved): void {
  standing.add(entry)
  onScopeDispose(() => standing.delete(entry))
}

/** A date or an amount counts once its field is left; the keyboard stays there all the same. */
function leaveField() {
  const field = document.activeElement
  if (!(field instanceof HTMLElement)) return
  field.blur()
  field.focus({ preventScroll: true })
}

/** For the `before-close` of a window: one question for all that is unsaved in it, and no end in the middle of a save. */
export async function mayClose(...entries: Unsaved[]): Promise<boolean> {
  leaveField()
  if (entries.some((entry) => entry.isSaving)) return false
  return !entries.some((entry) => entry.isChanged) || mayDiscard('저장하지 않고 닫을까요?')
}
