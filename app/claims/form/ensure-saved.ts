import { $dialog } from '@/core'

/** Documents and claims are made from stored data: asks to save changes first. False if they stay unsaved. */
export async function ensureSaved(
  isTouched: boolean,
  save: () => Promise<boolean>,
  { source = '청구 정보', text = '', ok = '저장하고 발행' } = {},
): Promise<boolean> {
  if (!isTouched) return true
  const answer = await $dialog.confirm({
    kind: 'question',
    title: '저장하지 않은 내용이 있습니다',
    text: text || `문서는 저장된 ${source}로 발행합니다.\n먼저 저장하시겠습니까?`,
    ok,
    cancel: '취소',
  })
  return answer === 'ok' && save()
}
