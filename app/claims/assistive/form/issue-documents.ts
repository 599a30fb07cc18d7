import { $dialog, openScreen } from '@/core'
import { lineOfStored } from '@/orders'
import type { AssistiveForm } from './assistive-form'

/** Tax invoice and cash receipt of the stored claim; afterwards the form takes over what was issued. */
export async function issueDocuments(form: AssistiveForm): Promise<void> {
  if (!form.selected) {
    const text = '먼저 청구 정보를 등록해주세요.'
    return $dialog.alert('warning', '청구 이력 없음', text, { button: '확인' })
  }
  if (form.isTouched()) {
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '저장하지 않은 내용이 있습니다',
      text: '문서는 저장된 청구 정보로 발행합니다.\n먼저 저장하시겠습니까?',
      ok: '저장하고 발행',
      cancel: '취소',
    })
    if (answer !== 'ok' || !(await form.save())) return
  }
  const { orderId, order, claim, selectedId } = form
  const of = (name: keyof NonNullable<typeof order>) => String(order?.[name] ?? '')
  await openScreen('document-issuance', {
    ...{ orderId, kind: 'assistance', claimId: selectedId ?? undefined, lines: form.lines.map(lineOfStored) },
    customer: {
      ...{ name: claim.name, number: claim.residentNumber, phone1: claim.phone },
      ...{ email: of('email'), address: of('address'), addressdetail: of('addressdetail') },
      ...{ guardname: of('guardname'), guardtarget: of('guardtarget'), orderdate: of('orderdate') },
      ...{ rental_start: '', rental_end: '', oxygen_start: '', oxygen_end: '' },
    },
  })
  await form.refresh()
}
