import { $dialog, $getErrorMessage, ask, isReported, reportFailure, tellPage } from '@/core'
import type { HistoryEntry } from '../history'
import { issuedDocumentsOf, showIssuedDocumentBlockedAlert } from '../issued-documents'
import { alignStage } from '../stages'
import type { ClaimFormState, ClaimNews } from './claim-form'
import TypeChangeForm from './TypeChangeForm.vue'

/** What is done with stored claims; it counts at once and leaves what is being typed alone. */
export function claimActions(form: ClaimFormState, tell: ClaimNews) {
  const { orderId } = form

  /** The stored claim has changed in one thing: so do its card and, where it is shown, the form. */
  function patch(entry: HistoryEntry, fields: Partial<HistoryEntry['claim']>) {
    const isTouched = form.isTouched()
    Object.assign(entry.claim, fields)
    if (entry.id !== form.selectedId) return
    Object.assign(form.claim, fields)
    if (!isTouched) form.settle()
  }

  async function storeStage(entry: HistoryEntry, status: string): Promise<boolean> {
    try {
      const { data } = await ask('PUT /oxygenClaimStatus/:num', { num: entry.id, status })
      patch(entry, { status })
      if (data?.allCompleted && data.updatedOrderIds?.length)
        tellPage('claim-display-status-completed', { orderIds: data.updatedOrderIds })
      tell.stepChanged()
      return true
    } catch (error) {
      await reportFailure(error, '상태 변경 실패', '상태 변경 중 오류가 발생했습니다.')
      return false
    }
  }

  async function setStage(entry: HistoryEntry, status: string): Promise<void> {
    if (status !== entry.claim.status && (await storeStage(entry, status))) form.announce()
  }

  const askDay = (from: string, to: string, note = '') =>
    $dialog.form<{ day: string }>(
      TypeChangeForm,
      { from, to, note },
      { title: '자격유형 변경일 지정', ok: '변경', cancel: '취소' },
    )

  /** Another type can mean another way to the insurer, which begins at its first stage. */
  async function setPatientType(entry: HistoryEntry, patientType: string): Promise<void> {
    const { claim } = entry
    if (patientType === claim.patientType) return
    const chosen = await askDay(claim.patientType, patientType)
    if (!chosen) return
    const change = { patientType, subTypeChangedDate: chosen.day }
    try {
      await ask('PUT /oxygenClaimPatientType/:num', { num: entry.id, ...change })
    } catch (error) {
      return reportFailure(error, '환자 유형 변경 실패', '환자 유형 변경 중 오류가 발생했습니다.')
    }
    patch(entry, { patientType })
    entry.typeChangedOn = chosen.day
    tell.patientTypeChanged(patientType)
    const stage = alignStage(claim.status, patientType)
    if (stage !== claim.status && claim.status !== '청구완료') await storeStage(entry, stage)
    form.announce()
  }

  /** The patient's type, and with it that of every claim that is not complete. */
  async function setRecipientType(patientType: string): Promise<void> {
    const from = form.facts.patientType || form.claim.patientType
    if (patientType === from) return
    const chosen = await askDay(from, patientType, '(일괄 변경)')
    if (!chosen) return
    try {
      const change = { patientType, subTypeChangedDate: chosen.day }
      await ask('PUT /recipientPatientType/:orderId', { orderId, ...change })
    } catch (error) {
      return reportFailure(error, '환자 유형 변경 실패', '환자 유형 변경 중 오류가 발생했습니다.')
    }
    form.facts.patientType = patientType
    for (const entry of form.history.filter(({ claim }) => claim.status !== '청구완료')) {
      patch(entry, { patientType })
      const stage = alignStage(entry.claim.status, patientType)
      if (stage !== entry.claim.status) await storeStage(entry, stage)
    }
    if (form.selectedId === null) form.claim.patientType = patientType
    tell.patientTypeChanged(patientType)
    form.announce()
  }

  async function remove(entry: HistoryEntry | undefined): Promise<void> {
    if (!entry) {
      return $dialog.alert('warning', '청구를 선택해주세요', '삭제할 청구 이력을 먼저 선택해주세요.', {
        button: '확인',
      })
    }
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '청구 삭제',
      text: '선택한 청구를 삭제하시겠습니까?\n삭제한 청구는 되돌릴 수 없습니다.',
      ok: '삭제',
      cancel: '취소',
      danger: true,
    })
    if (answer === 'ok') await destroy(entry)
  }

  async function destroy({ id }: HistoryEntry, force?: true): Promise<void> {
    try {
      await ask('DELETE /oxygenClaimData/:num', { num: id, ...(force && { force }) }, { silent: true })
    } catch (error) {
      if (isReported(error)) return
      const issued = issuedDocumentsOf(error)
      if (issued && !force) {
        if (await showIssuedDocumentBlockedAlert(issued)) await destroy({ id } as HistoryEntry, true)
        return
      }
      // The answer may have been lost after the work, or a colleague was faster.
      await form.refresh()
      const text = $getErrorMessage(error, '삭제 중 오류가 발생했습니다.')
      if (form.history.some((entry) => entry.id === id))
        return $dialog.alert('error', '삭제 실패', text, { button: '확인' })
    }
    form.history = form.history.filter((entry) => entry.id !== id)
    if (form.selectedId === id) form.begin()
    tell.deleted({ orderId, claimId: id })
    tellPage('claim-deleted', { orderId, claimId: id })
    form.announce()
    const text = '선택한 청구가 성공적으로 삭제되었습니다.'
    await $dialog.alert('success', '삭제 완료', text, { button: '확인' })
  }

  return { setStage, setPatientType, setRecipientType, remove }
}
