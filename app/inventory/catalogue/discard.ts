import { $dialog } from '@/core'

/** Asked before a form with unsaved entries closes. */
export async function mayDiscard(title: string): Promise<boolean> {
  const answer = await $dialog.confirm({
    kind: 'question',
    title,
    text: '입력한 내용은 저장되지 않습니다.',
    ok: '닫기',
    cancel: '계속 작성',
    danger: true,
    focus: 'cancel',
  })
  return answer === 'ok'
}
