/*
 * Builds the reactive form for the device claim of one order. Claims and order details are loaded
 * together, and the editor shows the newest claim or a new one prefilled from the order. A save
 * goes through create() or change(), which stop with ClaimExistsError if another claim has come
 * first, and the input is then merged into that claim. The battery follows once the claim has a
 * number. Stage and patient type bypass the save and are sent at once. Components below the
 * provider share the same form.
 */
import { computed, inject, provide, reactive, toRefs, watch, type InjectionKey } from 'vue'
import type { AssistiveClaim, StoredLine, StoredOrder } from '@bridge/server'
import { $dialog, ask, companyKey, showFailure, type EditRequest } from '@/core'
import { digitsOf, firstNumberOf } from '@/core/text/digits'
import { normalizedContent } from '../../form/claim-content'
import type { ClaimNotifier } from '../../form/claim-notifier'
import { claimEditor, type StoredClaim } from '../../form/claim-editor'
import { reportClassChange } from '../../form/class-change'
import { ClaimExistsError, mergeIntoExisting } from '../../form/existing-claim'
import { storeStage } from '../../run/stage'
import { hasBattery } from '../device-items'
import { claimOfOrder, fillFromOrder } from '../from-order'
import { assistiveClaimOfRow, sentAssistiveClaim, statusChange, type AssistiveClaimForm } from '../record'
import { batteryRecord } from './battery'

type AssistiveNotifier = Pick<ClaimNotifier, 'saved' | 'patientTypeChanged'>
type AssistiveEntry = StoredClaim<AssistiveClaimForm>

/**
 * The stage given to a new claim, and shown for a stored one without a status.
 */
const FIRST_STAGE = '청구정보저장'
/**
 * Serves both as the stage of a claim not stored yet and as the patient type of an unregistered
 * customer.
 */
const UNREGISTERED = '미등록'

/** The claim for the device of an order. An order has only one. */
export function createAssistiveForm(orderId: number, notify: AssistiveNotifier) {
  const battery = batteryRecord(orderId)
  const facts = reactive({
    orderId,
    order: null as StoredOrder | null,
    lines: [] as StoredLine[],
    /** "미등록" if the customer is not a registered client. */
    patientType: '일반',
  })
  // What the order alone would put into a claim. It is also the base for merging, where a field
  // that still equals it does not count as input.
  let prefilled = assistiveClaimOfRow({})

  const readClaims = () => ask('GET /assistanceClaimData/:orderId', { orderId }, { silent: true })
  const entryOf = (row: AssistiveClaim): AssistiveEntry => ({
    id: row.num,
    claim: fillFromOrder(assistiveClaimOfRow(row), prefilled),
  })
  const editor = claimEditor({
    // If either request fails, the load fails as a whole, since a claim cannot be completed
    // without its order.
    read: () => Promise.all([readClaims(), ask('GET /orderDetail/:id', { id: orderId }, { silent: true })]),
    take([{ data, recipientExists, recipientCustomerType }, { order, products }]): AssistiveEntry[] {
      facts.patientType = recipientExists === false ? UNREGISTERED : recipientCustomerType || '일반'
      facts.order = order
      facts.lines = products
      // Must be set before the rows are mapped, because entryOf() fills their gaps from it.
      prefilled = claimOfOrder(order, products)
      // Two users can create a claim at the same moment. The newest counts everywhere.
      return data.slice(0, 1).map(entryOf)
    },
    newest: ([first]) => first.id,
    firstId: null,
    blank: () => assistiveClaimOfRow({}),
    // Shows a copy, so that typing does not change the base for a later merge.
    begin: () => editor.showNew({ ...prefilled }),
  })

  // The refs keep the form tied to the editor and the facts: writing form.claim.name changes the
  // editor's claim.
  const form = reactive({
    ...toRefs(editor),
    ...toRefs(facts),
    battery,
    hasBattery: computed((): boolean => hasBattery(editor.claim.deviceItem)),
    stage: computed((): string =>
      editor.selectedId === null ? UNREGISTERED : editor.claim.status || FIRST_STAGE,
    ),
    // Battery input counts only while the chosen device has a battery. After a change to crutches
    // it no longer holds the form back.
    isTouched: (): boolean => editor.isTouched() || (form.hasBattery && battery.isTouched()),
    save,
    setStage,
    setPatientType,
  })

  // Waits for the editor, because the item is unknown before that. Only an unread record is loaded
  // here, so switching devices back and forth does not read it again.
  watch(
    () => editor.phase === 'ready' && form.hasBattery,
    (isNeeded) => isNeeded && battery.phase === 'unread' && battery.load(),
  )

  const alert = (kind: 'success' | 'warning' | 'error', title: string, text: string) =>
    $dialog.alert(kind, title, text)

  // Compares claims by what would be sent, so differences that never reach the server do not
  // count.
  const contentOf = (claim: AssistiveClaimForm) => normalizedContent(sentAssistiveClaim(claim))
  /** If the order has a claim with other content already, a colleague was faster. */
  async function create(typed: AssistiveClaimForm): Promise<number> {
    const claim = { ...typed, status: FIRST_STAGE }
    const isMine = (row: AssistiveClaim) => contentOf(assistiveClaimOfRow(row)) === contentOf(claim)
    // Reads the claims again, since one may have been created after the form was loaded.
    const [known] = (await readClaims()).data
    if (known && !isMine(known)) throw new ClaimExistsError(entryOf(known).claim, known.num)
    // The same content means that an earlier request arrived although its response did not. Taking
    // over its number avoids a second claim.
    if (known) return known.num
    const sent = { orderId, ...sentAssistiveClaim(claim) }
    const { data } = await ask('POST /assistanceClaimData', sent, { silent: true })
    // The claim is stored, even if the claims cannot be listed now.
    const rows = (await readClaims().catch(() => null))?.data ?? []
    // The number in the response comes first; the newest listed claim is only the substitute.
    const num = data?.num ?? rows.at(0)?.num
    if (!num) throw new Error('the new claim is nowhere to be found')
    // A claim created at the same moment stays hidden behind this one, so its content is merged.
    const hidden = rows.find((row) => row.num < num)
    // The error pairs the content of the older claim with the number of the new one. With claims 2
    // and 1, the content of 1 is merged into the form and 2 becomes the selected claim.
    if (hidden && !isMine(hidden)) throw new ClaimExistsError(entryOf(hidden).claim, num)
    return num
  }
  async function change(num: number, claim: AssistiveClaimForm, request: EditRequest): Promise<number> {
    // Only the newest claim may be changed. If the form holds claim 1 and claim 2 exists, the
    // input has to move to claim 2 before anything is sent.
    const [newest] = editor.history
    if (newest && newest.id !== num) throw new ClaimExistsError(newest.claim, newest.id)
    const sent = { orderId, ...sentAssistiveClaim(claim), status: claim.status || FIRST_STAGE }
    await ask('PUT /assistanceClaimData/:num', { num, ...sent }, request)
    return num
  }

  // Takes the claim that was just sent and not the editor's, which the user may have edited since.
  // "미등록" is no patient type of its own, so it is sent as "".
  function saveBattery(claim: AssistiveClaimForm): Promise<boolean> {
    return battery.save({
      patientName: claim.name,
      ssn: digitsOf(claim.residentNumber),
      phone: firstNumberOf(claim.phone),
      recipientType: facts.patientType === UNREGISTERED ? '' : facts.patientType,
      disabilityName: claim.disabilityName,
      address: facts.order?.address ?? '',
    })
  }

  /** `isSilent`: no message about success, because another step follows. */
  async function save(isSilent = false): Promise<boolean> {
    if (!companyKey()) {
      const text = '회사 정보를 찾을 수 없습니다. 다시 로그인해주세요.'
      await alert('error', '회사 정보 없음', text)
      return false
    }
    // Stays false if the battery step fails, is cancelled or is never reached.
    let isBatterySaved = false
    try {
      const isStored = await editor.store(async (claim, id, request) => {
        const num = id === null ? await create(claim) : await change(id, claim, request)
        // An error of the battery is only logged. The claim is already stored, and passing the
        // error on would make its save look failed.
        if (hasBattery(claim.deviceItem))
          await saveBattery(claim).then(
            (isStored) => (isBatterySaved = isStored),
            (error: Error) => console.error('배터리 정보 저장 오류:', error.message),
          )
        return num
      })
      if (!isStored) return false
    } catch (error) {
      // The stage is not user input.
      const { status, claimCompletedDate } = editor.claim
      // The current stage and completion date go into the base, so that they do not appear as
      // edits and override those of the other claim.
      if (error instanceof ClaimExistsError)
        await mergeIntoExisting(editor, { ...prefilled, status, claimCompletedDate }, error)
      else await showFailure(error, '저장 실패', '저장 중 오류가 발생했습니다.')
      return false
    }
    notify.saved()
    const text = '보장구 청구 정보가 성공적으로 저장되었습니다.'
    // If the response for the claim got lost, the battery was not sent.
    if (form.hasBattery && !isBatterySaved)
      await alert('warning', '저장 완료', `${text}\n배터리 정보는 저장하지 못했습니다. 다시 저장해주세요.`)
    else if (!isSilent) await alert('success', '저장 완료', text)
    // True says that the claim is stored, even if the battery is not.
    return true
  }

  /** Saves the stage at once, but no other input. */
  async function setStage(status: string): Promise<void> {
    // Kept for the time after the request, when the user may have selected another claim.
    const { selected } = editor
    if (!selected || editor.isSaving || status === form.stage) return
    const stage = statusChange(status)
    // Saving the claim at the same time would restore the old stage.
    editor.isSaving = true
    try {
      await storeStage('assistance', { num: selected.id, ...stage }, { silent: true })
    } catch (error) {
      // The editor is released as soon as the message is shown, not when it is closed.
      return showFailure(error, '변경 실패', '청구 상태 변경에 실패했습니다.')
    } finally {
      editor.isSaving = false
    }
    // Has to be asked before the new stage is entered, which would itself look like unsaved input.
    const isTouched = editor.isTouched()
    // A stage without a completion date clears the old date.
    const fields = { ...stage, claimCompletedDate: stage.claimCompletedDate ?? '' }
    Object.assign(selected.claim, fields)
    if (editor.selectedId === selected.id) Object.assign(editor.claim, fields)
    // With other input pending, marking the claim as saved would hide that this input was never
    // sent.
    if (!isTouched) editor.markSaved()
    notify.saved()
  }

  async function setPatientType(patientType: string): Promise<void> {
    if (facts.patientType === UNREGISTERED) {
      const text = '아직 등록되지 않은 고객입니다. 고객 관리에서 먼저 등록해주세요.'
      return alert('warning', '미등록 고객', text)
    }
    if (patientType === facts.patientType) return
    try {
      await ask('PUT /recipientPatientType/:orderId', { orderId, patientType }, { silent: true })
    } catch (error) {
      return showFailure(error, '변경 실패', '환자 유형 변경에 실패했습니다.')
    }
    // Set only after the server has accepted it, so a failure leaves the old type on display.
    facts.patientType = patientType
    notify.patientTypeChanged(patientType)
    const { claim } = editor
    reportClassChange(orderId, patientType, [{ title: '보장구 청구', stage: claim.status, claim }])
  }

  // Not awaited: the caller gets the form at once and follows its phase.
  void editor.load()
  return form
}
export type AssistiveForm = ReturnType<typeof createAssistiveForm>

const key: InjectionKey<AssistiveForm> = Symbol('assistive claim form')
export const provideAssistiveForm = (form: AssistiveForm) => provide(key, form)
/**
 * Works only below a component that called provideAssistiveForm(); elsewhere the result is
 * undefined despite its type.
 */
export const useAssistiveForm = (): AssistiveForm => inject(key)!
