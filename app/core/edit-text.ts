import { $dialog, type PromptOptions } from './dialog'
import { failureReason } from './failure'
import type { EditRequest } from './http/edits'
import { RefusedPayload } from './http/error'
import { DELETED_ELSEWHERE, mergeEdits, saveCompared } from './merge-edits'

interface TextOptions extends PromptOptions {
  value: string
  /** The text as it is stored now; undefined when its record was deleted. */
  read: (request: { silent: true }) => Promise<string | null | undefined>
  save: (text: string, request: EditRequest) => Promise<unknown>
  failed: string
}

/**
 * Edits one stored text in a dialog, which stays open until the text is saved. Returns the stored text, or null when the user
 * cancelled.
 */
export async function editText({ read, save, failed, ...prompt }: TextOptions): Promise<string | null> {
  const { title, value, check } = prompt
  let saved = value
  const answer = await $dialog.prompt({
    ok: '저장',
    ...prompt,
    async check(typed) {
      const fault = await check?.(typed)
      if (fault) return fault
      let stored: string | null | undefined
      const compare = async () => {
        stored = await read({ silent: true })
        if (stored === undefined) throw new RefusedPayload(DELETED_ELSEWHERE)
        const theirs = stored ?? ''
        const { merged, conflicts } = mergeEdits({ text: value }, { text: typed }, { text: theirs })
        return { ...merged, conflicts: conflicts.map(() => ({ label: title, theirs, mine: typed })) }
      }
      try {
        const isSaved = await saveCompared(compare, async ({ text }, request) => {
          await save(text, request)
          saved = text
          return true
        })
        return isSaved ? null : `저장된 내용: ${stored || '없음'}`
      } catch (error) {
        return failureReason(error, failed)
      }
    },
  })
  return answer === null ? null : saved
}
