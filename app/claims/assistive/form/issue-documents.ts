/*
 * Opens the issuance screen for the selected claim once its input is stored, then reloads the
 * form.
 */
import { $dialog, openScreen } from '@/core'
import { ensureSaved } from '../../form/ensure-saved'
import type { AssistiveForm } from './assistive-form'

/** Issues tax invoice and cash receipt for the stored claim. */
export async function issueDocuments(form: AssistiveForm): Promise<void> {
  if (!form.selected) {
    const text = '먼저 청구 정보를 등록해주세요.'
    return $dialog.alert('warning', '청구 이력 없음', text)
  }
  // A false answer ends here, before the screen opens with the claim's id.
  if (!(await ensureSaved(form.isTouched(), () => form.save(true)))) return
  await openScreen('document-issuance', {
    orderId: form.orderId,
    kind: 'assistive',
    claimId: form.selected.id,
  })
  await form.refresh()
}
