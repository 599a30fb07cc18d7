import { $dialog, failureReason } from '@/core'

const LENGTH = 200

/** Asks for the memo of a movement and stores it; answers what was stored, or null. */
export async function editMemo(
  words: { title: string; placeholder: string; saved: string; failed: string },
  memo: string,
  store: (memo: string) => Promise<unknown>,
): Promise<string | null> {
  const typed = await $dialog.prompt({
    title: words.title,
    type: 'textarea',
    value: memo,
    placeholder: words.placeholder,
    maxLength: LENGTH,
    // Stored while the dialog is open: what was typed is still there when it fails.
    check: (text) =>
      text.length > LENGTH
        ? '메모는 200자 이내로 입력해주세요.'
        : store(text).then(
            () => null,
            (error) => failureReason(error, words.failed),
          ),
    ok: '저장',
    cancel: '취소',
  })
  if (typed !== null) void $dialog.alert('success', '메모 저장 완료', words.saved, { brief: true })
  return typed
}
