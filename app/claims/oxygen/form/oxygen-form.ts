/*
 * Builds the reactive state behind the form in which the oxygen claims of one order are created,
 * copied and changed. A generic claim editor holds the history and the claim being edited; the
 * order, its devices and the marks of filled-in fields sit beside it, and both are joined into one
 * `form` object that the actions read and write. Data enters through the editor's `read` and
 * `take` and leaves through `save`, which checks the claim, stores it with `create` or `change`
 * and then tells other pages. Loading starts after `form` exists, because the editor's callbacks
 * use it.
 */
import { computed, inject, provide, reactive, toRefs, type InjectionKey } from 'vue'
import type { StoredOrder } from '@bridge/server'
import { $dialog, ask, companyKey, onPageEvents, emitPageEvent, showFailure, type EditRequest } from '@/core'
import { dayOf } from '@/core/text/days'
import { residentNumberOf } from '@/core/text/person'
import type { ClaimNotifier } from '../../form/claim-notifier'
import { claimEditor, type ClaimEditor } from '../../form/claim-editor'
import { ClaimExistsError, mergeIntoExisting } from '../../form/existing-claim'
import { askClaimPatient } from '../../patient'
import { countLabel, findDuplicateClaim, type HistoryEntry } from '../history'
import { nextClaim, NO_DEVICES, type OrderFacts } from '../next-claim'
import { addToGroups, deleteIfDuplicate, readOrder } from '../order-claims'
import { describeExisting, describeNewType } from '../next-claim-texts'
import { blankClaim, sentClaim, type OxygenClaimForm } from '../record'
import { receiptTypeOf, SIDES, sidesOf, usageEnd, withOwnSides, type Side } from '../sides'
import { alignStage, firstStageOf } from '../stages'
import { useFormSections } from './view-state'

/** Fields of patient and doctor that a new claim takes over from the last one. */
const INHERITED = [
  ...(['name', 'residentNumber', 'phone', 'diseaseName', 'diseaseCode'] as const),
  ...(['doctorLicense', 'specialistLicense'] as const),
] as const

/**
 * Start field, end field and label of each period. The first backwards one is reported, so the
 * order here decides which label the user sees. Dates are compared as text, which works for
 * year-month-day: "2025-01-31" is before "2025-02-01". An empty end is skipped, and an empty start
 * is never later than an end.
 */
const PERIODS = [
  ['startDate', 'endDate', '처방기간'],
  ['homeContractStartDate', 'homeContractEndDate', '가정용 업체계약기간'],
  ['mobileContractStartDate', 'mobileContractEndDate', '휴대용 업체계약기간'],
  ['homeStartDate', 'homeEndDate', '가정용 사용기간'],
  ['mobileStartDate', 'mobileEndDate', '휴대용 사용기간'],
] as const
/** Returns the label of a period that ends before it begins. */
const backwardsPeriod = (claim: OxygenClaimForm) =>
  PERIODS.find(([start, end]) => claim[end] && claim[end] < claim[start])?.[2]

/** The order already has the same claim. */
class SameClaim extends Error {
  /**
   * Takes the finished count label, such as "3차 / 5차". `save` shows this message to the user as it
   * stands.
   */
  constructor(count: string) {
    super(
      `접수구분·청구차수·사용기간이 같은 ${count} 청구가 이미 등록되어 있습니다.\n차수나 사용기간을 바꾼 뒤 저장해주세요.`,
    )
  }
}

/** The oxygen claims of an order and the one that is being edited. */
export function createClaimForm(orderId: number, initialClaimId: number | null, notify: ClaimNotifier) {
  /** Prevents a reload caused by the form's own event. */
  let isAnnouncing = false

  /** A new claim before any input, and the claims that existed then. */
  let initial = { claim: blankClaim(), knownIds: [] as number[] }
  // Copies the claim, so that later typing doesn't change the remembered one. `save` needs the ids
  // to tell a claim that was already listed from one that appeared while the user was typing.
  const rememberNew = () =>
    (initial = { claim: { ...editor.claim }, knownIds: editor.history.map(({ id }) => id) })

  const around = reactive({
    /** Fields filled in by text recognition ("ai") or by a new claim ("changed"). */
    marks: {} as Partial<Record<keyof OxygenClaimForm, 'ai' | 'changed'>>,
    facts: { collectedOn: '', returnedOn: { home: '', mobile: '' }, patientType: '' } as OrderFacts,
    order: null as StoredOrder | null,
    devices: NO_DEVICES,
  })
  const editor: ClaimEditor<OxygenClaimForm, HistoryEntry> = claimEditor({
    read: () => readOrder(orderId),
    // Writes into the existing `around` object instead of replacing it, because the refs in `form`
    // point to its fields.
    take({ history, facts, order, devices }) {
      Object.assign(around, { facts, order, devices })
      return history
    },
    // The highest id counts as the newest claim, whatever its dates are.
    newest: (history) => Math.max(...history.map(({ id }) => id)),
    showsNew: true,
    firstId: initialClaimId,
    blank: () => blankClaim({ issuanceType: '', patientType: around.facts.patientType || '일반' }),
    begin: () => begin(),
    // Marks belong to the claim shown before, so they are dropped first. The person is filled in
    // before `rememberNew`, so that these values count as part of the untouched claim and not as
    // input.
    entered() {
      around.marks = {}
      fillPerson()
      if (editor.selectedId === null) rememberNew()
    },
    // A stage that is already set stays; an empty one becomes the first stage of the patient type.
    complete(claim) {
      claim.status ||= firstStageOf(claim.patientType)
      Object.assign(claim, withOwnSides(claim))
    },
  })

  // `toRefs` keeps both sources linked: reading or assigning `form.claim` reads or assigns
  // `editor.claim`. Spreading the objects directly would copy their values once and lose later
  // changes.
  const form = reactive({
    ...toRefs(editor),
    ...toRefs(around),
    orderId,
    isSuspended: false,
    /** Unfolded sections, shared by all orders. */
    sections: useFormSections(),
    /** Devices whose fields are enabled; both until a receipt type is chosen. */
    sides: computed((): Side[] => {
      const sides = sidesOf(editor.claim.receiptType)
      return sides.length ? sides : [...SIDES]
    }),
    begin,
    startNew,
    copy,
    save,
    orderedType,
    setReceiptType,
    fillDevice,
    setStart,
    announce,
  })
  void editor.load()

  onPageEvents({ 'refresh-oxygen-patients': () => isAnnouncing || editor.refresh() })

  /** Notifies other pages without reloading this form. */
  function announce(): void {
    // The flag covers handlers that run during the emit call itself, since it is reset on the next
    // line.
    isAnnouncing = true
    emitPageEvent('refresh-oxygen-patients', {})
    isAnnouncing = false
  }

  // Fills empty fields only, so a stored claim keeps its own name, number and phone even if the
  // order has changed since.
  function fillPerson() {
    const { claim, order } = form
    claim.name ||= order?.name ?? ''
    claim.residentNumber ||= residentNumberOf(order)
    claim.phone ||= order?.phone1 ?? ''
  }

  const refuse = (title: string, text: string) => $dialog.alert('warning', title, text)

  /** Receipt type for the devices that the patient has, or had if all were returned. */
  function orderedType(): string {
    const held = SIDES.filter((side) => form.devices[side].length)
    const type = form.order?.oxygen_type ?? ''
    // Devices still held decide first. Otherwise the order's type is used, where "가정용/휴대용" becomes
    // "동시접수", the claim's word for both; "휴대용" stays as it is, and a missing order gives an empty
    // string.
    return receiptTypeOf(held) || (type === '가정용/휴대용' ? '동시접수' : type)
  }

  /** Starts a new claim with data of the order and, unless it is for another patient, of the last claim. */
  function begin(isOther = false): void {
    const { claim, order, facts } = form
    // `claim` is the one shown until now, so its values are taken before `showNew`. The lines
    // after that go through `form.claim` to reach the new claim.
    const kept = isOther ? {} : Object.fromEntries(INHERITED.map((name) => [name, claim[name]]))
    editor.showNew(blankClaim({ ...kept, patientType: facts.patientType || '일반' }))
    // A later claim that is not a copy has a new prescription.
    if (isOther || !form.history.length)
      Object.assign(form.claim, { startDate: dayOf(order?.oxygen_start), endDate: dayOf(order?.oxygen_end) })
    setReceiptType(orderedType())
    const marked = [
      ...INHERITED,
      ...(['homeOxygenNumber', 'mobileOxygenNumber', 'receiptType', 'issuanceType'] as const),
    ] as const
    // Comes after `setReceiptType`, which may have filled in the type and the device numbers.
    // Empty fields get no mark: with a name but no phone, only the name is marked.
    form.marks = Object.fromEntries(
      marked.filter((name) => form.claim[name]).map((name) => [name, 'changed']),
    )
    // Prefilled values don't count as unsaved input, and they belong to the remembered starting
    // claim.
    editor.markSaved()
    rememberNew()
  }

  async function startNew(): Promise<void> {
    const text = '청구가 중지된 환자입니다.\n재개 후 새로운 청구를 생성할 수 있습니다.'
    if (form.isSuspended) return refuse('청구 생성 불가', text)
    if (!(await editor.confirmLeave())) return
    const whose = await askClaimPatient(form.order, form.claim)
    // No answer means that the user cancelled, and the form stays as it is. The answer "order"
    // starts from the order's data without the fields of the last claim.
    if (whose) begin(whose === 'order')
  }

  /** Fills the form with the next cycle of the selected claim. */
  async function copy(): Promise<void> {
    const { selected, facts, devices, history } = form
    if (form.isSuspended)
      return refuse('청구 생성 불가', '청구가 중지된 환자입니다.\n재개 후 청구 이력을 복사할 수 있습니다.')
    if (!selected) return refuse('청구를 선택해주세요', '복사할 청구 이력을 먼저 선택해주세요.')
    // The selected claim is the base of the next one and is passed separately, so it isn't among
    // those that could already be that next claim.
    const others = history.filter(({ id }) => id !== selected.id).map(({ claim }) => claim)
    const { claim: next, existing } = nextClaim(selected.claim, others, facts, devices)
    // There are three reasons for having no next claim, told apart in this order: it exists
    // already, the devices were collected, or a device of this receipt type was returned.
    if (!next) {
      if (existing) return $dialog.alert('info', '이미 같은 청구가 있습니다', describeExisting(existing))
      const reason = facts.collectedOn
        ? `회수가 완료되어 더 이상 청구를 생성할 수 없습니다.\n회수일: ${facts.collectedOn}`
        : '부분 회수한 기기라 더 이상 이 접수구분의 청구를 생성할 수 없습니다.'
      return $dialog.alert('info', '청구 생성 완료', reason)
    }
    if (!(await editor.confirmLeave())) return
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '청구 복사',
      text: `"${countLabel(selected.claim)}" 청구 데이터를 폼에 복사하시겠습니까?`,
      ok: '복사',
      cancel: '취소',
    })
    if (answer !== 'ok') return
    const whose = await askClaimPatient(form.order, selected.claim)
    if (!whose) return
    // For the order's own patient nothing is copied; the form begins a new claim from the order
    // instead.
    if (whose === 'order') return begin(true)
    const { status } = selected.claim
    // A finished claim must not pass on its final stage: "청구완료" becomes "청구등록", while other stages
    // are kept. The result is then matched to the patient type of the next claim, which may
    // differ.
    const stage = alignStage(status === '청구완료' ? '청구등록' : status, next.patientType)
    editor.showNew({ ...next, status: stage })
    // The copy counts as unsaved input.
    editor.markSaved(false)
    const text = ['청구 데이터가 폼에 복사되었습니다.', describeNewType(selected.claim, next)]
    await $dialog.alert('success', '복사 완료', text.filter(Boolean).join('\n'))
  }

  async function save(): Promise<boolean> {
    const { claim, selectedId, isSuspended } = form
    // Stops a second save while one is running, and a save before the data is ready.
    if (form.isSaving || form.phase !== 'ready') return false
    if (!companyKey()) {
      await $dialog.alert('error', '회사 정보 없음', '회사 정보를 찾을 수 없습니다. 다시 로그인해주세요.')
      return false
    }
    // Suspension blocks new claims only; a stored claim can still be changed.
    if (selectedId === null && isSuspended) {
      await refuse('청구 생성 불가', '청구가 중지된 환자입니다.\n재개 후 새로운 청구를 생성할 수 있습니다.')
      return false
    }
    const backwards = backwardsPeriod(withOwnSides(claim))
    if (backwards) {
      await refuse('기간을 확인해주세요', `${backwards}의 종료일이 시작일보다 빠릅니다.`)
      return false
    }
    try {
      const isStored = await editor.store((sent, id, request) => {
        // Separates two kinds of duplicate. If the new claim was started while ids 1 and 2 were
        // listed, a match with id 3 was added since and is merged below, whereas a match with id 2
        // was there from the start and is refused. When a stored claim is edited, a match is
        // refused in both cases.
        const same = findDuplicateClaim(sent, form.history, id)
        if (same && id === null && !initial.knownIds.includes(same.id))
          throw new ClaimExistsError(same.claim, same.id)
        if (same) throw new SameClaim(countLabel(same.claim))
        return id === null ? create(sent) : change(id, sent, request)
      })
      if (!isStored) return false
    } catch (error) {
      // The merge also gets the claim as it was before any input, not just its current state.
      if (error instanceof ClaimExistsError) await mergeIntoExisting(editor, initial.claim, error)
      else if (error instanceof SameClaim) await refuse('이미 같은 청구가 있습니다', error.message)
      else await showFailure(error, '저장 실패', '저장 중 오류가 발생했습니다.')
      return false
    }
    // Other views are told before the message opens, so they don't wait for the user to close it.
    notify.saved()
    announce()
    const text = '청구 정보가 성공적으로 저장되었습니다.'
    await $dialog.alert('success', '저장 완료', text)
    return true
  }

  // Returns the unchanged id, so that `editor.store` gets an id from both ways of saving.
  async function change(num: number, claim: OxygenClaimForm, request: EditRequest): Promise<number> {
    await ask('PUT /oxygenClaimData/:num', { num, orderId, ...sentClaim(claim) }, request)
    return num
  }

  async function create(claim: OxygenClaimForm): Promise<number> {
    const sent = { orderId, ...sentClaim(claim) }
    const { data } = await ask('POST /oxygenClaimData', sent, { silent: true })
    const id = data.oxygenDataId
    // Checks again after storing, because another claim may have been stored since the check in
    // `save`. If an earlier one is found, the error leads `save` to merge into it, and the new id
    // is never added to groups.
    const earlier = await deleteIfDuplicate(orderId, id, (others) => findDuplicateClaim(claim, others, null))
    if (earlier) throw new ClaimExistsError(earlier.claim, earlier.id)
    await addToGroups(id, claim)
    return id
  }

  /** Also fills in the devices of the type. A later claim gets no start or count, because they are unknown. */
  function setReceiptType(receiptType: string): void {
    const { claim, order, history, selectedId } = form
    // A new claim in an order with history gets the type and device number but no start or "1차".
    // The first claim, and a stored one being edited, have these filled in where they are empty.
    const isLater = selectedId === null && history.length > 0
    claim.receiptType = receiptType
    for (const side of sidesOf(receiptType)) {
      fillDevice(side)
      if (isLater) continue
      if (!claim[`${side}StartDate`]) setStart(side, dayOf(order?.rental_start))
      claim[`${side}Count`] ||= '1차'
    }
  }

  /** Some companies enter the number as the name of the item. */
  function fillDevice(side: Side): void {
    // Uses the first listed device and keeps a number that is already entered.
    const device = form.devices[side].at(0)
    form.claim[`${side}OxygenNumber`] ||= device?.number || device?.name || ''
  }

  // Sets the end along with the start. Clearing the start leaves the end as it was.
  function setStart(side: Side, day: string): void {
    form.claim[`${side}StartDate`] = day
    if (day) form.claim[`${side}EndDate`] = usageEnd(side, day)
  }

  return form
}
export type ClaimFormState = ReturnType<typeof createClaimForm>

/**
 * The symbol isn't exported, so the form can be reached only through the two functions below.
 */
const key: InjectionKey<ClaimFormState> = Symbol('oxygen claim form')
export const provideClaimForm = (form: ClaimFormState) => provide(key, form)
/**
 * Must be called below a component that called `provideClaimForm`; the `!` merely tells the type
 * checker so.
 */
export const useClaimForm = (): ClaimFormState => inject(key)!
