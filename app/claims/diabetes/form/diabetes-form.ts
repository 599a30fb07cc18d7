/*
 * Holds the state and the actions for editing the diabetes claims of one order, and passes them to
 * components through provide and inject. The claim editor loads the claims together with the
 * order, tracks which entry is selected and calls back into this code, while `around` keeps what
 * belongs to the order or to the display. Storing runs from `save` through `editor.store` to
 * `send`, which changes a stored claim or creates one, looks for a duplicate and then sets the
 * stage. New claims start from the order, from a sibling claim or from a copy.
 */
import { inject, provide, reactive, toRefs, type InjectionKey } from 'vue'
import type { DiabetesClaim, StoredOrder } from '@bridge/server'
import { $dialog, $getErrorMessage, ask, isReported, type EditRequest } from '@/core'
import { dayOf } from '@/core/text/days'
import { residentNumberOf } from '@/core/text/person'
import { enteredClaim } from '../entered-claim'
import { lineOfStored } from '@/core/order/line-sources'
import { type OrderLine } from '@/core/order/line'
import type { ClaimNotifier } from '../../form/claim-notifier'
import { claimEditor, type ClaimEditor } from '../../form/claim-editor'
import { useOpenSections } from '../../form/persisted-ref'
import { ClaimExistsError, mergeIntoExisting } from '../../form/existing-claim'
import { askClaimPatient } from '../../patient'
import { claimedLines } from '../../claimed-lines'
import {
  blankDiabetesClaim,
  diabetesClaimOfRow,
  sentDiabetesClaim,
  siblingClaim,
  type DiabetesClaimForm,
} from '../record'
import { copiedClaim, diabetesHistory, OPEN_AFTER_COPY, type DiabetesEntry } from './history'

export type DiabetesNotifier = Omit<ClaimNotifier, 'stepChanged'>

/** Fields that distinguish the claims of an order. */
const KEY_FIELDS = ['prescriptionDate', 'purchaseDate', 'useStartDate', 'continuousGlucose'] as const

const SECTIONS = { patient: true, prescription: true, cgm: true, lot: true, issuance: false }

/**
 * Besides the first load, this runs again after a creation, so that claims stored by others since
 * then are seen too.
 */
const readDiabetesClaims = (orderId: number) =>
  ask('GET /diabetesClaimData/:orderId', { orderId }, { silent: true })

/** The diabetes claims of an order and the one that is being edited. */
export function createDiabetesForm(orderId: number, firstId: number | null, notify: DiabetesNotifier) {
  const around = reactive({
    order: null as StoredOrder | null,
    lines: [] as OrderLine[],
    /** Whether the customer is a registered client. */
    isRegistered: true,
    recipientType: '',
    /** Fields filled in by OCR. */
    marks: {} as Partial<Record<keyof DiabetesClaimForm, 'ai'>>,
    /** Fields to fill in after copying a claim. */
    openFields: [] as readonly (keyof DiabetesClaimForm)[],
  })
  /** A new claim before any input, and the claims that existed then. */
  let initial = { claim: blankDiabetesClaim(), knownIds: [] as number[] }
  // The callbacks use `editor` themselves, so they can run only after this constant is assigned.
  // `load` is called further down.
  const editor: ClaimEditor<DiabetesClaimForm, DiabetesEntry> = claimEditor({
    read: () =>
      Promise.all([
        readDiabetesClaims(orderId),
        ask('GET /orderDetail/:id', { id: orderId }, { silent: true }),
      ]),
    take([claims, { order, products }]) {
      // Set before the history is returned, because `begin` and `missingSibling` read the order
      // and its lines from here.
      Object.assign(around, { order, lines: products.map(lineOfStored) })
      // Only an explicit false means unregistered. An answer without the field counts as
      // registered.
      around.isRegistered = claims.recipientExists !== false
      around.recipientType = claims.recipientCustomerType || around.recipientType
      return diabetesHistory(claims.data)
    },
    // Relies on `diabetesHistory` sorting newest first. The list needs at least one entry, since
    // taking `id` from undefined throws.
    newest: ([{ id }]) => id,
    firstId,
    blank: blankDiabetesClaim,
    // The order is read at the time of the call. When the form is created it is still null.
    begin: () => begin(enteredClaim(around.order)),
    // Marks belong to the claim shown before, so they go each time. The fields left open by a copy
    // go only when another claim is shown.
    entered(isOther) {
      around.marks = {}
      if (isOther) around.openFields = []
      // A copy, because later input changes `editor.claim` in place. The ids let
      // `deleteIfDuplicate` tell claims that were there at the start from those added meanwhile.
      if (editor.selectedId === null)
        initial = { claim: { ...editor.claim }, knownIds: editor.history.map(({ id }) => id) }
    },
  })
  const sections = useOpenSections('diabetesClaimFormSections', SECTIONS)

  // `toRefs` keeps the link to both objects: setting `form.marks` also sets `around.marks`.
  // Spreading the objects directly would copy the values once and lose later changes.
  const form = reactive({ ...toRefs(editor), ...toRefs(around), orderId, sections, startNew, copy, save })
  void editor.load()

  /** Shows a new claim, prefilled from the order. */
  function begin(known: Partial<DiabetesClaim> = {}): void {
    const { order } = around
    const orderedOn = dayOf(order?.orderdate)
    const claim = diabetesClaimOfRow(known)
    // Name, resident number and phone follow the spread, so the order's values replace those in
    // `known`. The dates only fill gaps: with no purchase date and an order of 2026-03-05, the
    // purchase date becomes 2026-03-05.
    editor.showNew({
      ...claim,
      name: order?.name ?? '',
      residentNumber: residentNumberOf(order),
      phone: order?.phone1 ?? '',
      purchaseDate: claim.purchaseDate || orderedOn,
      useStartDate: claim.useStartDate || orderedOn,
    })
  }

  /** The claim for sensors or other supplies of the order that have none, with the prescription of the newest claim. */
  function missingSibling(): DiabetesClaimForm | undefined {
    // With an empty history there is no sibling, and the result is undefined whatever the lines
    // contain.
    const [last] = editor.history
    const sibling = last && siblingClaim(last.claim)
    const continuous_glucose = sibling?.continuousGlucose
    // The whole history counts, not just the newest claim. If the newest is for sensors and an
    // older one for supplies, nothing is missing.
    if (editor.history.some(({ claim }) => claim.continuousGlucose === continuous_glucose)) return
    return claimedLines('diabetes', { continuous_glucose }, around.lines).length ? sibling : undefined
  }

  async function startNew(): Promise<void> {
    if (editor.isSaving || !(await editor.confirmLeave())) return
    const [last] = editor.history
    // Without an earlier claim there is nobody to compare with, so no question is asked. An empty
    // answer leaves the editor as it is.
    const whose = last ? await askClaimPatient(around.order, last.claim) : 'same'
    if (!whose) return
    const sibling = whose === 'same' && missingSibling()
    if (sibling) return editor.showNew(sibling)
    // The editor stands in the list for the claim on screen, so one sensor claim there or in the
    // history makes the new one a sensor claim.
    begin({ continuous_glucose: [editor, ...editor.history].some(({ claim }) => claim.continuousGlucose) })
    if (whose !== 'claim') return
    const { name, residentNumber, phone } = last.claim
    Object.assign(editor.claim, { name, residentNumber, phone })
    // The patient data was put in after `begin`, and would otherwise count as unsaved input.
    editor.markSaved()
  }

  /** The copy is saved at once. The user fills in its dates afterwards. */
  async function copy(): Promise<void> {
    // Taken before the dialogs, so that the title in the question and the copied claim come from
    // the same entry.
    const { selected } = editor
    if (editor.isSaving) return
    if (!selected) {
      const text = '복사할 청구 이력을 먼저 선택해주세요.'
      return $dialog.alert('warning', '청구를 선택해주세요', text)
    }
    if (!(await editor.confirmLeave())) return
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '청구 복사',
      text: `"${selected.title}" 청구를 복사해 새 청구로 바로 등록하시겠습니까?`,
      ok: '복사',
      cancel: '취소',
    })
    if (answer !== 'ok') return
    const whose = await askClaimPatient(around.order, selected.claim)
    if (!whose) return
    // For the order's own patient the old prescription is not copied. Only the kind of claim
    // carries over, and nothing is stored yet.
    if (whose === 'order') return begin({ continuous_glucose: selected.claim.continuousGlucose })
    editor.showNew(copiedClaim(selected.claim))
    // Until it is stored, the whole copy is unsaved input.
    editor.markSaved(false)
    // Has to follow `showNew`, since `entered` empties this list when another claim is shown.
    around.openFields = OPEN_AFTER_COPY
    sections.value.patient = true
    await save(
      '복사 완료',
      `"${selected.title}" 청구를 복사해 새 청구로 등록했습니다. 처방전 발행일·구입일·사용개시일을 입력한 뒤 저장해주세요.`,
    )
  }

  // Resolves to true only after the claim is stored and the success message is closed. The
  // parameters let `copy` show its own message.
  async function save(
    title = '저장 완료',
    text = '당뇨소모성재료 청구 정보가 성공적으로 저장되었습니다.',
  ): Promise<boolean> {
    try {
      if (!(await editor.store(send))) return false
    } catch (error) {
      if (isReported(error)) return false
      if (error instanceof ClaimExistsError) {
        // Reached when `deleteIfDuplicate` has thrown inside `send`. The result is false, because
        // this save did not store a claim of its own.
        await mergeIntoExisting(editor, initial.claim, error)
        return false
      }
      console.error('당뇨 청구 정보 저장 오류:', (error as Error).message)
      const fault = '당뇨소모성재료 청구 정보 저장 중 오류가 발생했습니다.'
      const reason = $getErrorMessage(error, '')
      await $dialog.alert('error', '저장 실패', [fault, reason].filter(Boolean).join('\n'))
      return false
    }
    // Runs before the dialog, so listeners need not wait until the user closes it.
    notify.saved()
    await $dialog.alert('success', title, text)
    return true
  }

  async function change(num: number, claim: DiabetesClaimForm, request: EditRequest): Promise<number> {
    const sent = { num, orderId, ...sentDiabetesClaim(claim), forceNew: false }
    await ask('PUT /diabetesClaimData/:num', sent, request)
    return num
  }

  async function create(claim: DiabetesClaimForm): Promise<number> {
    // If the answer carries no id, the new claim is the one that this list lacks: with 4 and 7
    // known and 4, 7 and 9 on the server, it is 9.
    const known = editor.history.map(({ id }) => id)
    const sent = { orderId, ...sentDiabetesClaim(claim), forceNew: true }
    const { data } = await ask('POST /diabetesClaimData', sent, { silent: true })
    if (data?.diabetesDataId) return data.diabetesDataId
    const made = (await readDiabetesClaims(orderId)).data.find(({ num }) => !known.includes(num))
    if (!made) throw new Error('the new claim is nowhere to be found')
    return made.num
  }

  /** If a colleague has created the same claim meanwhile, the later one is deleted. */
  async function deleteIfDuplicate(num: number, claim: DiabetesClaimForm): Promise<void> {
    // If the list cannot be read, the check is skipped and the new claim stays.
    const known = await readDiabetesClaims(orderId).catch(() => null)
    // Only lower numbers that appeared since the claim was begun count, so just one side gives
    // way. With 4 known, a colleague's 8 and our 9, ours is deleted if the key fields agree. Seen
    // from 8, the 9 is higher and is ignored.
    const theirs = known?.data
      .filter((row) => row.num < num && !initial.knownIds.includes(row.num))
      .map((row) => ({ id: row.num, claim: diabetesClaimOfRow(row) }))
      .find((other) => KEY_FIELDS.every((name) => other.claim[name] === claim[name]))
    if (!theirs) return
    // Deletion comes first, so that the input can then go into the remaining claim. If it fails,
    // its own error goes up instead of `ClaimExistsError`.
    await ask('DELETE /diabetesClaimData/:num', { num, force: true }, { silent: true })
    throw new ClaimExistsError(theirs.claim, theirs.id)
  }

  async function send(claim: DiabetesClaimForm, id: number | null, request: EditRequest): Promise<number> {
    // Only a new claim passes through the steps below. The duplicate check precedes the stage, so
    // a deleted claim is never given one.
    if (id !== null) return change(id, claim, request)
    const num = await create(claim)
    await deleteIfDuplicate(num, claim)
    // A failure has no effect: a claim without a stage counts as being in the first one.
    await ask('PUT /diabetesClaimStatus/:num', { num, status: '청구정보저장' }, { silent: true }).catch(
      (error: Error) => console.error('청구 단계 저장 오류:', error.message),
    )
    return num
  }

  return form
}
export type DiabetesForm = ReturnType<typeof createDiabetesForm>

const key: InjectionKey<DiabetesForm> = Symbol('diabetes claim form')
export const provideDiabetesForm = (form: DiabetesForm) => provide(key, form)
/**
 * Needs `provideDiabetesForm` in a component above. Without it, `inject` returns undefined in
 * spite of the type.
 */
export const useDiabetesForm = (): DiabetesForm => inject(key)!
