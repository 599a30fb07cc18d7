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
import { ensureSaved } from '../../form/ensure-saved'
import { showIssuedDocumentBlockedAlert } from '../../issued-documents'
import { storeStage } from '../../run/stage'
import { blankDiabetesClaim } from '../record'
import type { DiabetesForm, DiabetesNotifier } from './diabetes-form'
import type { DiabetesEntry } from './history'

export const DIABETES_PATIENT_TYPES = ['일반', '차상위', '기초', '의료급여'] as const
const FIRST = '청구정보저장'
const DONE = '청구완료'

/** What is done with stored claims; it counts at once and leaves what is being typed alone. */
export function diabetesActions(form: DiabetesForm, notify: DiabetesNotifier) {
  const { orderId } = form

  async function bringTo({ id: num }: DiabetesEntry, stage: string, completedOn: string): Promise<void> {
    const change = { num, status: stage, claimCompletedDate: completedOn || null }
    await storeStage('diabetes', change, { silent: true })
    // The history may have been read anew meanwhile.
    const entry = form.history.find(({ id }) => id === num)
    if (entry) Object.assign(entry, { stage, completedOn })
  }

  async function setStage(entry: DiabetesEntry, stage: string): Promise<void> {
    if (stage === entry.stage) return
    const completedOn = stage === DONE ? todayInKorea() : ''
    try {
      await bringTo(entry, stage, completedOn)
    } catch (error) {
      return showFailure(error, '상태 변경 실패', '상태 변경 중 오류가 발생했습니다.')
    }
    notify.saved()
  }

  async function setCompletedOn(entry: DiabetesEntry, day: string): Promise<void> {
    try {
      await bringTo(entry, DONE, day)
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
    if ((before === '기초') !== (patientType === '기초')) await beginAnew()
  }

  /** The other way to the insurer has other stages: what is under way begins again. */
  async function beginAnew(): Promise<void> {
    const underWay = form.history.filter(({ stage }) => stage !== DONE && stage !== FIRST)
    const failed: string[] = []
    for (const entry of underWay) {
      try {
        await bringTo(entry, FIRST, '')
      } catch {
        failed.push(entry.title)
      }
    }
    if (failed.length < underWay.length) notify.saved()
    if (!failed.length) return
    const text = `${failed.join(', ')}의 상태를 청구정보저장으로 바꾸지 못했습니다. 직접 바꿔 주세요.`
    await $dialog.alert('warning', '청구 상태 초기화 일부 실패', text)
  }

  const remove = claimDeletion<DiabetesEntry>(form, {
    kind: 'diabetes',
    question: ({ title }) => `"${title}" 청구를 삭제하시겠습니까?`,
    remove: (num, force) => ask('DELETE /diabetesClaimData/:num', { num, ...force }, { silent: true }),
    insists: (documents) =>
      showIssuedDocumentBlockedAlert(documents, '이 청구에는 <b>발행된 문서</b>가 있습니다.', '그래도 삭제'),
    isDeleted(claimId, wasShown) {
      if (wasShown) form.showNew(blankDiabetesClaim())
      notify.deleted({ orderId, claimId })
    },
  })

  /** Tax invoice and cash receipt of a claim; afterwards its card shows what was issued. */
  async function issue({ id }: DiabetesEntry): Promise<void> {
    if (!(await ensureSaved(id === form.selectedId && form.isTouched(), form.save))) return
    await openScreen('document-issuance', { orderId, kind: 'diabetes', claimId: id })
    await form.refresh()
  }

  return { setStage, setCompletedOn, setRecipientType, remove, issue }
}

export const patientTypeOf = (form: Pick<DiabetesForm, 'isRegistered' | 'recipientType'>): string =>
  form.isRegistered ? form.recipientType || '일반' : '미등록'
