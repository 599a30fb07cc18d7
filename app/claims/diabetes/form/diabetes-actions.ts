/*
 * Changes the stage, completion date and patient type of stored claims, and deletes them or issues
 * their documents. Each action sends its request first and updates the form's history only after
 * it has succeeded, so a failure leaves the old values on screen. The callbacks in `notify` then
 * tell the owner of the form what has changed. A change of patient type can also reset the stages
 * of several claims.
 */
import {
  $dialog,
  $getErrorMessage,
  $toast,
  ask,
  isReported,
  openScreen,
  showFailure,
  todayInKorea,
} from '@/core'
import { claimDeletion } from '../../form/claim-deletion'
import { reportClassChange } from '../../form/class-change'
import { ensureSaved } from '../../form/ensure-saved'
import { showIssuedDocumentBlockedAlert } from '../../issued-documents'
import { claimLog } from '../../run/claim-log'
import { storeStage } from '../../run/stage'
import { acceptedClaimIds } from '../../run/accepted-claims'
import { blankDiabetesClaim } from '../record'
import type { DiabetesForm, DiabetesNotifier } from './diabetes-form'
import type { DiabetesEntry } from './history'

export const DIABETES_PATIENT_TYPES = ['일반', '차상위', '기초', '의료급여'] as const
const FIRST = '청구정보저장'
const DONE = '청구완료'

/** Actions on stored claims. They are saved at once and keep unsaved input. */
export function diabetesActions(form: DiabetesForm, notify: DiabetesNotifier) {
  const { orderId } = form

  async function saveStage({ id: num }: DiabetesEntry, stage: string, completedOn: string): Promise<void> {
    // An empty day is sent as null, which clears the stored completion date.
    const change = { num, status: stage, claimCompletedDate: completedOn || null }
    await storeStage('diabetes', change, { silent: true })
    // The history may have been reloaded meanwhile.
    const entry = form.history.find(({ id }) => id === num)
    if (entry) Object.assign(entry, { stage, completedOn })
  }

  async function setStage(entry: DiabetesEntry, stage: string): Promise<void> {
    if (stage === entry.stage) return
    // Completing a claim dates it today in Korea; a move to another stage clears the date.
    const completedOn = stage === DONE ? todayInKorea() : ''
    try {
      await saveStage(entry, stage, completedOn)
    } catch (error) {
      return showFailure(error, '상태 변경 실패', '상태 변경 중 오류가 발생했습니다.')
    }
    notify.saved()
  }

  async function setCompletedOn(entry: DiabetesEntry, day: string): Promise<void> {
    try {
      // The stage is sent along as completed even if the day is empty, so deleting the date does
      // not reopen the claim.
      await saveStage(entry, DONE, day)
    } catch (error) {
      if (isReported(error)) return
      const description = $getErrorMessage(error, '완료일을 저장하지 못했습니다. 다시 시도해주세요.')
      return $toast.error('청구 완료일 저장 실패', description)
    }
    if (day) $toast.success('청구 완료일 저장', `${entry.title} · ${day}`)
    else $toast.info('청구 완료일 삭제', entry.title)
    notify.saved()
  }

  async function setRecipientType(patientType: string): Promise<void> {
    // Must be read before `form.recipientType` is overwritten below, since the old type decides
    // whether the stages are reset. An empty type counts as "일반", so choosing that one changes
    // nothing.
    const before = patientTypeOf(form)
    if (!form.isRegistered) {
      const text = '아직 등록되지 않은 고객입니다. 고객 관리에서 먼저 등록해주세요.'
      return $dialog.alert('warning', '미등록 고객', text)
    }
    if (patientType === before) return
    try {
      await ask('PUT /recipientPatientType/:orderId', { orderId, patientType }, { silent: true })
    } catch (error) {
      return showFailure(error, '변경 실패', '환자 유형 변경에 실패했습니다.')
    }
    form.recipientType = patientType
    notify.patientTypeChanged(patientType)
    reportClassChange(orderId, patientType, form.history)
    // True only if the change goes to or from "기초": "일반" to "기초" resets the stages, "일반" to "차상위"
    // does not.
    if ((before === '기초') !== (patientType === '기초')) await restartClaims()
  }

  /** Basic recipients have other stages, so claims in progress return to the first one, unless the insurer has them. */
  async function restartClaims(): Promise<void> {
    await claimLog.load('diabetes')
    const accepted = acceptedClaimIds('diabetes')
    // Picked after the wait for the log, so a history that was reloaded in the meantime is the one
    // used.
    const inProgress = form.history.filter(
      ({ id, stage }) => stage !== DONE && stage !== FIRST && !accepted.has(id),
    )
    const failed: string[] = []
    // One claim at a time, and a failure does not stop the rest. If one of three fails, the other
    // two are reset and the message names the one.
    for (const entry of inProgress) {
      try {
        await saveStage(entry, FIRST, '')
      } catch {
        failed.push(entry.title)
      }
    }
    // Also false if no claim was in progress (0 < 0), so nothing is reported as saved then.
    if (failed.length < inProgress.length) notify.saved()
    if (!failed.length) return
    const text = `${failed.join(', ')}의 상태를 청구정보저장으로 바꾸지 못했습니다. 직접 바꿔 주세요.`
    await $dialog.alert('warning', '청구 상태 초기화 일부 실패', text)
  }

  const remove = claimDeletion<DiabetesEntry>(form, {
    kind: 'diabetes',
    question: ({ title }) => `"${title}" 청구를 삭제하시겠습니까?`,
    remove: (num, force) => ask('DELETE /diabetesClaimData/:num', { num, ...force }, { silent: true }),
    confirmForce: (documents) =>
      showIssuedDocumentBlockedAlert(documents, '이 청구에는 <b>발행된 문서</b>가 있습니다.', '그래도 삭제'),
    onDeleted(claimId, wasShown) {
      // Deleting a claim that is not on screen leaves the form and its unsaved input alone.
      if (wasShown) form.showNew(blankDiabetesClaim())
      notify.deleted({ orderId, claimId })
    },
  })

  /** Issues tax invoice and cash receipt for a claim. */
  async function issue({ id }: DiabetesEntry): Promise<void> {
    // Unsaved input only matters if this very claim is on screen; it then has to be saved before
    // the documents are issued, or the action ends here.
    if (!(await ensureSaved(id === form.selectedId && form.isTouched(), form.save))) return
    await openScreen('document-issuance', { orderId, kind: 'diabetes', claimId: id })
    // Runs after the issuing screen has closed and brings in what was issued there, such as an
    // approval number.
    await form.refresh()
  }

  return { setStage, setCompletedOn, setRecipientType, remove, issue }
}

/**
 * An unregistered customer gets "미등록" whatever type the form holds. That value is not in
 * `DIABETES_PATIENT_TYPES`, so it can be shown but not chosen from that list.
 */
export const patientTypeOf = (form: Pick<DiabetesForm, 'isRegistered' | 'recipientType'>): string =>
  form.isRegistered ? form.recipientType || '일반' : '미등록'
