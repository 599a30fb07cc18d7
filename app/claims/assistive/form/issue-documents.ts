import { $dialog, openScreen } from '@/core'
import type { AssistiveForm } from './assistive-form'

/** Tax invoice and cash receipt of the stored claim; afterwards the form takes over what was issued. */
export async function issueDocuments(form: AssistiveForm): Promise<void> {
  if (!form.selected) {
    const text = '먼저 청구 정보를 등록해주세요.'
    return $dialog.alert('warning', '청구 이력 없음', text)
  }
  if (form.isTouched()) {
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '저장하지 않은 내용이 있습니다',
      text: '문서는 저장된 청구 정보로 발행합니다.\n먼저 저장하시겠습니까?',
      ok: '저장하고 발행',
      cancel: '취소',
    })
    if (answer !== 'ok' || !(await form.save(true))) return
  }
  await openScreen('document-issuance', {
    orderId: form.orderId,
    kind: 'assistive',
    claimId: form.selected.id,
  })
  await form.refresh()
}
