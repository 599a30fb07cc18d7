import { $dialog, type PromptOptions } from '../dialogs/dialog'
import { failureReason } from '../dialogs/failure'
import type { EditRequest } from './edits'
import { RefusedPayload } from './error'
import { DELETED_ELSEWHERE, mergeEdits, saveCompared } from './merge-edits'

export interface StoredText {
  title: string
  /** The text that the user has changed. */
  value: string
  /** The text as it is stored now; undefined when its record was deleted. */
  read: (request: { silent: true }) => Promise<string | null | undefined>
  save: (text: string, request: EditRequest) => Promise<unknown>
}

/** Saves one text after comparing it with the stored one. Returns the stored text, or false when the user cancelled. */
export function saveText({ title, value, read, save }: StoredText, typed: string): Promise<string | false> {
  const compare = async () => {
    const stored = await read({ silent: true })
    if (stored === undefined) throw new RefusedPayload(DELETED_ELSEWHERE)
    const theirs = stored ?? ''
    const { merged, conflicts } = mergeEdits({ text: value }, { text: typed }, { text: theirs })
    return { ...merged, conflicts: conflicts.map(() => ({ label: title, theirs, mine: typed })) }
  }
  return saveCompared(compare, async ({ text }, request) => {
    await save(text, request)
    return text
  })
}

/**
 * Edits one stored text in a dialog, which stays open until the text is saved. Returns the stored text, or null when the user
 * cancelled.
 */
export async function editText({
  read,
  save,
  failed,
  ...prompt
}: PromptOptions & StoredText & { failed: string }): Promise<string | null> {
  const { title, value, check } = prompt
  let saved = value
  let stored: string | null | undefined
  const text: StoredText = {
    title,
    value,
    read: async (request) => (stored = await read(request)),
    save,
  }
  const answer = await $dialog.prompt({
    ok: '저장',
    ...prompt,
    async check(typed) {
      const fault = await check?.(typed)
      if (fault) return fault
      try {
        const result = await saveText(text, typed)
        if (result === false) return `저장된 내용: ${stored || '없음'}`
        saved = result
        return null
      } catch (error) {
        return failureReason(error, failed)
      }
    },
  })
  return answer === null ? null : saved
}
