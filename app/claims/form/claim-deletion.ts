/*
 * Builds the delete action of a claim form. The returned function asks for confirmation, and
 * `deleteClaim` then removes the claim, updates the form's history and tells the rest of the page.
 * An error does not settle the outcome by itself: the reloaded history decides whether the claim
 * is really still there.
 */
import { $dialog, emitPageEvent, failureReason, isReported } from '@/core'
import { issuedDocumentsOf, type IssuedDocument } from '../issued-documents'
import type { ClaimKind } from '../kinds'
import { assertNotInProgress } from '../run/assert-not-in-progress'
import type { ClaimEditor, StoredClaim } from './claim-editor'

/** Deletes a claim after a confirmation, and after a second one if it has issued documents. */
export function claimDeletion<Entry extends StoredClaim<object>>(
  form: Pick<ClaimEditor<object, Entry>, 'history' | 'selectedId' | 'refresh'> & { orderId: number },
  how: {
    kind: ClaimKind
    question: (entry: Entry) => string
    remove: (id: number, force?: { force: true }) => Promise<unknown>
    confirmForce: (documents: IssuedDocument[]) => Promise<boolean>
    onDeleted: (id: number, wasShown: boolean) => void
  },
) {
  const alert = (kind: 'success' | 'warning' | 'error', title: string, text: string) =>
    $dialog.alert(kind, title, text)

  async function deleteClaim(id: number, force?: { force: true }): Promise<void> {
    try {
      await assertNotInProgress(how.kind, id)
      await how.remove(id, force)
    } catch (error) {
      if (isReported(error)) return
      const issued = issuedDocumentsOf(error)
      // Without `force`, an error that carries issued documents leads to the second question, and
      // a yes starts the whole deletion again, including the progress check. With `force` set, the
      // same error is handled like any other, so the question cannot repeat.
      if (issued && !force) {
        if (await how.confirmForce(issued)) await deleteClaim(id, { force: true })
        return
      }
      // The claim may be deleted despite the error: the response got lost, or a colleague was faster.
      await form.refresh()
      // Still listed after the reload means that the deletion failed. Otherwise control falls
      // through to the success steps below.
      if (form.history.some((entry) => entry.id === id))
        return alert('error', '삭제 실패', failureReason(error, '삭제 중 오류가 발생했습니다.'))
    }
    form.history = form.history.filter((entry) => entry.id !== id)
    how.onDeleted(id, form.selectedId === id)
    emitPageEvent('claim-deleted', { orderId: form.orderId, claimId: id })
    await alert('success', '삭제 완료', '선택한 청구가 성공적으로 삭제되었습니다.')
  }

  return async (entry: Entry | undefined): Promise<void> => {
    if (!entry) return alert('warning', '청구를 선택해주세요', '삭제할 청구 이력을 먼저 선택해주세요.')
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '청구 삭제',
      text: how.question(entry),
      ok: '삭제',
      cancel: '취소',
      danger: true,
    })
    if (answer === 'ok') await deleteClaim(entry.id)
  }
}
