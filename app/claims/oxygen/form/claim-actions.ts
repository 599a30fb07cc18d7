/*
 * Changes the stage or type of stored claims, deletes them and opens the issuance of their
 * documents. A change is sent first; `patch` then copies it to the claim's card and, if selected,
 * to the form, and `form.announce` follows. A new type can also move the stage. For the whole
 * recipient, the server changes all open claims at once, and those that ended earlier are then
 * given back their former state one by one.
 */
import { $dialog, ask, openScreen, showFailure } from '@/core'
import { countLabel, type HistoryEntry } from '../history'
import { claimDeletion } from '../../form/claim-deletion'
import { reportClassChange } from '../../form/class-change'
import { ensureSaved } from '../../form/ensure-saved'
import { showIssuedDocumentBlockedAlert } from '../../issued-documents'
import { storeStage } from '../../run/stage'
import { periodText, usagePeriods } from '../picker/claim-choice'
import type { OxygenClaimForm } from '../record'
import { alignStage } from '../stages'
import type { ClaimNotifier } from '../../form/claim-notifier'
import type { ClaimFormState } from './oxygen-form'
import TypeChangeForm from './TypeChangeForm.vue'

/**
 * Days are compared as text, which suits year-first dates. A period that ends on the day itself
 * does not end before it. The length check matters because `every` is true for an empty list, and
 * a claim without periods would count as ended.
 */
function endsBefore(claim: OxygenClaimForm, day: string): boolean {
  const periods = usagePeriods(claim)
  return periods.length > 0 && periods.every(({ end }) => end < day)
}

const titled = ({ claim }: HistoryEntry) => ({ title: countLabel(claim), stage: claim.status, claim })

/** Operations on stored claims. They take effect at once and keep unsaved input. */
export function claimActions(form: ClaimFormState, notify: ClaimNotifier) {
  const { orderId } = form

  /** Applies a stored change to the claim's card and, if the claim is selected, to the form. */
  function patch(entry: HistoryEntry, fields: Partial<HistoryEntry['claim']>) {
    // Must be read before the assignment, which would itself make the form look edited. Without
    // unsaved input the new state becomes the saved one; otherwise the input still counts as
    // unsaved.
    const isTouched = form.isTouched()
    Object.assign(entry.claim, fields)
    if (entry.id !== form.selectedId) return
    Object.assign(form.claim, fields)
    if (!isTouched) form.markSaved()
  }

  // The card changes only after the server has accepted the stage. A failure is shown here and
  // returned as false, so callers need no catch.
  async function changeStage(entry: HistoryEntry, status: string): Promise<boolean> {
    try {
      await storeStage('oxygen', { num: entry.id, status })
      patch(entry, { status })
      notify.stepChanged()
      return true
    } catch (error) {
      await showFailure(error, '상태 변경 실패', '상태 변경 중 오류가 발생했습니다.')
      return false
    }
  }

  async function setStage(entry: HistoryEntry, status: string): Promise<void> {
    if (status !== entry.claim.status && (await changeStage(entry, status))) form.announce()
  }

  const askDay = (from: string, to: string, note = '') =>
    $dialog.form<{ day: string }>(
      TypeChangeForm,
      { from, to, note },
      { title: '자격유형 변경일 지정', ok: '변경', cancel: '취소' },
    )

  /** Another type can have other stages; the claim then restarts at the first one. */
  async function setPatientType(entry: HistoryEntry, patientType: string): Promise<void> {
    // `claim` is the same object that `patch` alters, so the old type has to be compared and shown
    // in the dialog before that call.
    const { claim } = entry
    if (patientType === claim.patientType) return
    const chosen = await askDay(claim.patientType, patientType)
    if (!chosen) return
    const change = { patientType, subTypeChangedDate: chosen.day }
    try {
      await ask('PUT /oxygenClaimPatientType/:num', { num: entry.id, ...change })
    } catch (error) {
      return showFailure(error, '환자 유형 변경 실패', '환자 유형 변경 중 오류가 발생했습니다.')
    }
    patch(entry, { patientType })
    entry.typeChangedOn = chosen.day
    notify.patientTypeChanged(patientType)
    // A completed claim keeps its stage even if the new type would align it to another one.
    const stage = alignStage(claim.status, patientType)
    if (stage !== claim.status && claim.status !== '청구완료') await changeStage(entry, stage)
    reportClassChange(orderId, patientType, [titled(entry)])
    form.announce()
  }

  /** Gives a claim back its type and stage from before the change. */
  async function restore({ id, claim, typeChangedOn }: HistoryEntry, now: HistoryEntry): Promise<boolean> {
    // `id`, `claim` and `typeChangedOn` come from the state before the change, `now` from the
    // state after it. An empty day is sent as null.
    const { patientType, status } = claim
    try {
      const type = { patientType, subTypeChangedDate: typeChangedOn || null }
      await ask('PUT /oxygenClaimPatientType/:num', { num: id, ...type }, { silent: true })
      // The stage is stored again only if the bulk change moved it or `form.isOld` is set.
      const hasChanged = form.isOld || now.claim.status !== status
      if (status && hasChanged) await storeStage('oxygen', { num: id, status }, { silent: true })
      return true
    } catch (error) {
      // Not shown at once: the caller collects the claims that failed and names them in one alert
      // at the end.
      console.error('자격유형 복원 실패:', (error as Error).message)
      return false
    }
  }

  /** Changes the type of the patient, and of open claims unless they ended before the chosen day. */
  async function setRecipientType(patientType: string): Promise<void> {
    const from = form.facts.patientType || form.claim.patientType
    if (patientType === from) return
    const chosen = await askDay(from, patientType, '(일괄 변경)')
    if (!chosen) return
    // The server changes all open claims. Some get their present state back, which may have changed since the form was opened.
    await form.refresh()
    // The former types and stages are read from this list after the next refresh, so that refresh
    // has to bring new entries and leave these as they are.
    const before = form.history
    let failure: unknown
    try {
      const change = { patientType, subTypeChangedDate: chosen.day }
      await ask('PUT /recipientPatientType/:orderId', { orderId, ...change }, { silent: true })
    } catch (error) {
      // Kept instead of shown, because the refreshed type decides whether the request really
      // failed.
      failure = error
    }
    // A claim that a run has completed meanwhile stays completed.
    await form.refresh()
    // If only the response was lost, the type has changed.
    if (failure && form.facts.patientType !== patientType)
      return showFailure(failure, '환자 유형 변경 실패', '환자 유형 변경 중 오류가 발생했습니다.')
    form.facts.patientType = patientType
    const left: HistoryEntry[] = []
    const changed: HistoryEntry[] = []
    for (const entry of form.history.filter(({ claim }) => claim.status !== '청구완료')) {
      // A claim that appeared only after the first refresh has no old state and is treated as
      // changed.
      const old = before.find(({ id }) => id === entry.id)
      // For a change on 2026-03-10, a claim that ended on 2026-01-31 is restored, while one that
      // ends on 2026-03-31 takes the new type.
      if (old && endsBefore(old.claim, chosen.day)) {
        if (await restore(old, entry)) {
          patch(entry, { patientType: old.claim.patientType, status: old.claim.status })
          entry.typeChangedOn = old.typeChangedOn
        } else left.push(old)
        continue
      }
      patch(entry, { patientType })
      entry.typeChangedOn = chosen.day
      changed.push(entry)
      const stage = alignStage(entry.claim.status, patientType)
      if (stage !== entry.claim.status) await changeStage(entry, stage)
    }
    // Restored claims are left out, so only documents of claims that really changed class are
    // reported.
    reportClassChange(orderId, patientType, changed.map(titled))
    // A new claim that is not stored yet has no entry in the history, so the loop above did not
    // reach it.
    if (form.selectedId === null) form.claim.patientType = patientType
    notify.patientTypeChanged(patientType)
    form.announce()
    if (!left.length) return
    const names = left.map(({ claim }) =>
      [countLabel(claim), periodText(claim), claim.patientType, claim.status].join(' · '),
    )
    // Shows what the server now holds for the claims that could not be restored. Their names were
    // built before from the old state, which staff need for doing it by hand.
    await form.refresh()
    const text =
      '변경일 전에 끝난 청구인데 자격유형이 함께 바뀌었습니다. 아래 자격유형과 단계로 직접 되돌려주세요.'
    await $dialog.alert('warning', '되돌리지 못한 청구가 있습니다', [text, ...names].join('\n'))
  }

  const remove = claimDeletion(form, {
    kind: 'oxygen',
    question: ({ claim }) => `"${countLabel(claim)}" 청구를 삭제하시겠습니까?`,
    remove: (num, force) => ask('DELETE /oxygenClaimData/:num', { num, ...force }, { silent: true }),
    confirmForce: showIssuedDocumentBlockedAlert,
    onDeleted(claimId, wasShown) {
      if (wasShown) form.begin()
      notify.deleted({ orderId, claimId })
      form.announce()
    },
  })

  /** Opens the issuance of tax invoice and cash receipt. */
  async function issue({ id }: HistoryEntry): Promise<void> {
    // Issuance opens for the stored claim, so unsaved input is saved first, but only if this claim
    // is the one in the form. If that does not succeed, the screen stays closed.
    if (!(await ensureSaved(id === form.selectedId && form.isTouched(), form.save))) return
    await openScreen('document-issuance', { orderId, kind: 'oxygen', claimId: id })
  }

  return { setStage, setPatientType, setRecipientType, remove, issue }
}
