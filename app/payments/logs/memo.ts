/*
 * Lets the user edit a memo in a text dialog, limits its length and confirms once it is stored.
 */
import { $dialog, editText, type EditRequest } from '@/core'

const MAX_LENGTH = 200

interface MemoOptions {
  title: string
  placeholder: string
  saved: string
  failed: string
  memo: string
  read: (request: object) => Promise<string | undefined>
  save: (memo: string, request: EditRequest) => Promise<unknown>
}

/** Edits the memo of a transaction. Returns the stored memo, or null. */
export async function editMemo({ memo, saved, ...options }: MemoOptions): Promise<string | null> {
  const stored = await editText({
    ...options,
    value: memo,
    type: 'textarea',
    // Exactly 200 characters still pass.
    check: (text) => (text.length > MAX_LENGTH ? '메모는 200자 이내로 입력해주세요.' : null),
    cancel: '취소',
  })
  // An emptied memo counts as saved, since only null means nothing was stored. The notice is not
  // awaited, so the caller can update its list at once.
  if (stored !== null) void $dialog.alert('success', '메모 저장 완료', saved, { brief: true })
  return stored
}
