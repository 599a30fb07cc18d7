import { $dialog } from './dialog'

/** Blocks the page with a busy dialog until `work` has ended. */
export async function withBusyDialog<T>(title: string, text: string, work: () => Promise<T>): Promise<T> {
  const notice = $dialog.busy(title, text)
  try {
    return await work()
  } finally {
    notice.close()
  }
}

/** Asks before a form with unsaved input closes. */
export async function confirmDiscard(
  title: string,
  text = '입력한 내용은 저장되지 않습니다.',
): Promise<boolean> {
  const answer = await $dialog.confirm({
    kind: 'question',
    title,
    text,
    ok: '닫기',
    cancel: '계속 작성',
    danger: true,
    focus: 'cancel',
  })
  return answer === 'ok'
}
