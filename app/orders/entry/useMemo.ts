/*
 * Edits the memo as one newline-separated string, whose non-blank lines supply the positions used
 * for removal.
 */
import { computed } from 'vue'
import type { OrderDraft } from './order-draft'

/** The memo of the order, line by line. */
export function useMemo(draft: OrderDraft) {
  const commentLines = computed(() => draft.orderComment.split('\n').filter((line) => line.trim()))

  function commentAdd() {
    const line = draft.orderCommentAdd.trim()
    if (!line) return
    draft.orderComment = draft.orderComment ? `${draft.orderComment}\n${line}` : line
    draft.orderCommentAdd = ''
  }

  // The index counts non-blank lines: in 'a\n\nb', index 1 removes b and leaves 'a'.
  function removeCommentLine(index: number) {
    draft.orderComment = commentLines.value.filter((_, at) => at !== index).join('\n')
  }

  return { commentLines, commentAdd, removeCommentLine }
}
