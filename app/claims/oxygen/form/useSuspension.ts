/*
 * Keeps the suspension history of an order and the actions that extend or delete it. The loaded
 * history drives `form.isSuspended`, which the claim form checks before it creates or copies a
 * claim. Each successful change goes through `reloadAndNotify`, so the flag follows the stored
 * entries and isn't set by the actions themselves.
 */
import { reactive, watch } from 'vue'
import type { Suspension } from '@bridge/server'
import { $dialog, ask, emitPageEvent, showFailure, todayInKorea } from '@/core'
import { dayOf } from '@/core/text/days'
import { useQuery } from '@/shell/ui'
import type { ClaimFormState } from './oxygen-form'
import SuspensionForm, { type SuspensionFacts } from './SuspensionForm.vue'

/** "입원: 2026-03-02 ~ 2026-03-20" */
export function suspensionPeriod({ category, category_start_date, category_end_date }: Suspension): string {
  // A death on 2026-03-02 without an end gives "사망일: 2026-03-02". Without a start the result is
  // empty, even if there is an end.
  const [start, end] = [dayOf(category_start_date), dayOf(category_end_date)]
  return start && `${category === '사망' ? '사망일' : '입원'}: ${start}${end && ` ~ ${end}`}`
}

/** Claims are suspended while a patient is in hospital, and after a death. The newest entry decides. */
export function useSuspension(form: ClaimFormState) {
  const { orderId } = form
  const history = useQuery(
    async (request) => (await ask('GET /oxygenSuspension/:orderId', { orderId }, request)).data,
    '중지 이력을 불러오지 못했습니다.',
  )
  // Relies on the newest entry coming first. An empty history means not suspended, and while
  // nothing is loaded the flag keeps its value. The synchronous flush updates it as soon as the
  // data changes, not at the next render.
  watch(
    () => history.data,
    (entries) => entries && (form.isSuspended = entries[0]?.action === '중지'),
    { flush: 'sync' },
  )
  const state = reactive({ history, isChanging: false, toggle, remove, removeAll })

  /** Reloads the history and notifies boards, which show suspensions too. */
  async function reloadAndNotify(done?: '중지' | '재개'): Promise<void> {
    // The history is renewed first, so the flag is current when other pages are told and the
    // message appears.
    await history.renew()
    form.announce()
    emitPageEvent('refresh-oxygen-history')
    if (!done) return
    const text = `환자의 청구가 성공적으로 ${done}되었습니다.`
    await $dialog.alert('success', `${done} 완료`, text, { brief: true })
  }

  async function toggle(): Promise<void> {
    if (state.isChanging) return
    // Stays set while the dialog is open, so a second click does nothing; `finally` releases it
    // after a failure too.
    state.isChanging = true
    await (form.isSuspended ? resume() : suspend()).finally(() => (state.isChanging = false))
  }

  const patient = () => form.claim.name || form.order?.name || '해당 환자'

  async function suspend() {
    // The dialog calls `store` itself, so once it returns facts there is nothing left to send.
    const facts = await $dialog.form<SuspensionFacts>(
      SuspensionForm,
      { patient: patient() },
      { title: '환자 중지', ok: '중지', cancel: '취소', store: (typed) => store('중지', typed) },
    )
    if (facts) await reloadAndNotify('중지')
  }

  async function resume() {
    const text = `"${patient()}" 환자의 청구를 재개하시겠습니까?`
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '환자 재개',
      text,
      ok: '재개',
      cancel: '취소',
    })
    // Resuming has no reason or period, but sends the same fields as a suspension.
    const none = { reason: '', category: null, categoryStartDate: null, categoryEndDate: null }
    if (answer === 'ok' && (await store('재개', none))) await reloadAndNotify('재개')
  }

  async function store(
    action: '중지' | '재개',
    facts: Omit<SuspensionFacts, 'category'> & { category: string | null },
  ): Promise<boolean> {
    // Null instead of the "해당 환자" used in the dialogs, so that this wording isn't sent as a name.
    const patientName = form.claim.name || form.order?.name || null
    try {
      await ask('POST /oxygenSuspension', {
        orderId,
        action,
        actionDate: todayInKorea(),
        patientName,
        ...facts,
      })
    } catch (error) {
      await showFailure(error, `${action} 실패`, `${action} 중 오류가 발생했습니다.`)
      // Tells the caller that nothing was stored, after the failure has been shown.
      return false
    }
    return true
  }

  const confirmDeletion = async (title: string, text: string, ok: string) =>
    (await $dialog.confirm({ kind: 'warning', title, text, ok, cancel: '취소', danger: true })) === 'ok'

  async function remove(num: number) {
    if (!(await confirmDeletion('이력 삭제', '해당 이력을 삭제하시겠습니까?', '삭제'))) return
    try {
      await ask('DELETE /oxygenSuspension/:num', { num })
    } catch (error) {
      return showFailure(error, '삭제 실패', '이력 삭제 중 오류가 발생했습니다.')
    }
    // The next entry now decides: deleting a newest "중지" above a "재개" ends the suspension. No
    // success message is shown.
    await reloadAndNotify()
  }

  async function removeAll() {
    if (!(await confirmDeletion('전체 이력 삭제', '모든 중지/재개 이력을 삭제하시겠습니까?', '전체 삭제')))
      return
    try {
      await ask('DELETE /oxygenSuspension/all/:orderId', { orderId })
    } catch (error) {
      return showFailure(error, '삭제 실패', '전체 이력 삭제 중 오류가 발생했습니다.')
    }
    // The empty history also lifts a suspension.
    await reloadAndNotify()
  }

  return state
}
