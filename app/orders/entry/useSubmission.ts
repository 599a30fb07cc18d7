/*
 * Takes a pressed order button through to a stored order and its extras. submitOrder holds the
 * `saving` lock over the whole run: it settles the kind, then processOrder checks the lines,
 * registers the client, stores the order and finally sends memo, pictures and claims. Until the
 * order is stored, a cancel or a fault ends the run. After that, a failed extra only adds to a
 * list that one notice shows, because the order already exists. The callbacks of `form` tell its
 * owner how far the run has come.
 */
import { mdiPackageVariantClosed, mdiStorefrontOutline, mdiTruckOutline } from '@mdi/js'
import { ref, shallowRef, toRaw, watch } from 'vue'
import type { ClientOfOrder } from '@bridge/server'
import {
  $dialog,
  $getErrorMessage,
  $globalState,
  $notify,
  ask,
  HEAD_OFFICE_COMPANY_KEY,
  isCompany,
  isOutcomeUnknown,
  RefusedPayload,
  type HttpError,
} from '@/core'
import { OXYGEN_ELIGIBILITIES } from '@/clients'
import { StillProcessingError, storeNewOrder, type SubmittedOrder } from '../shared/store-new-order'
import { plainPhone, type RentalType } from '@/core/order/order-record'
import { CUSTOMER_TYPES, questionForOne, registerNewClients } from '../shared/register-clients'
import { formatOxygenRentalConflicts } from '../shared/rental-conflicts'
import { showStockWarnings } from '../shared/stock-warnings'
import { confirmDeletedItems } from './deleted-items'
import { toDiabetesClaims, toOrderRecord, type DiabetesResults } from './order-body'
import type { OrderDraft } from './order-draft'
import { faultOf, kindOfPrescription, ORDER_BUTTONS, type Fault } from './order-faults'
import type { ClaimCopy } from './useClaimCopy'

/** Stores the order, then its memo, pictures and claims. */
export function useSubmission(form: {
  draft: OrderDraft
  claims: ClaimCopy
  /**
   * A function, so each order record is built from the results as they are at that moment.
   */
  diabetesResults: () => DiabetesResults
  commentAdd: () => void
  offerNameTagSplit: () => Promise<unknown>
  /** Stores the draft, in case the program ends before the response. */
  keep: () => Promise<void>
  /** The order itself is stored. */
  onOrdered: () => void
  /** Its memo and pictures are stored. */
  onStored: () => void
  /** The user has closed the success message. */
  onSaved: () => void
}) {
  const { draft, claims } = form
  const client = draft.client_data_obj
  /** Kind of the order that is being saved, or null. */
  const saving = ref<RentalType | null>(null)

  /** Does nothing while another order is being saved. */
  async function submitOrder(pressed: RentalType = ''): Promise<void> {
    // Compares with null because '' is itself a kind, the general order, and a plain truth test
    // would take it for no save at all.
    if (saving.value !== null) return
    saving.value = pressed
    try {
      const kind = await confirmKind(pressed)
      if (kind === null) return
      // The answer may differ from the pressed button, so the kind is set again before the order
      // is stored.
      saving.value = kind
      // The head office chooses among three ways of delivery for general orders.
      if (kind === '' && isCompany(HEAD_OFFICE_COMPANY_KEY) && !(await chooseDelivery())) return
      await processOrder(kind)
    } catch (error) {
      console.error('주문 제출 실패:', (error as Error).message)
      await refuse('주문 제출 중 오류가 발생했습니다. 다시 시도해주세요.')
    } finally {
      // Also runs after the early returns above, so a cancelled order frees the lock for the next
      // press.
      saving.value = null
    }
  }

  /** Asks which kind is meant if the pressed one would drop the entered prescription. */
  async function confirmKind(pressed: RentalType): Promise<RentalType | null> {
    // Without a prescription, or with one that fits the pressed button, nothing is asked.
    // Otherwise 'ok' switches to the meant kind, 'other' keeps the pressed one, and any other
    // answer gives null, which ends the submission.
    const meant = kindOfPrescription(draft)
    if (!meant || meant === pressed) return pressed
    const [pressedName, meantName] = [ORDER_BUTTONS[pressed], ORDER_BUTTONS[meant]]
    const answer = await $dialog.confirm({
      kind: 'question',
      title: `${meantName}이 아닙니까?`,
      text: `입력한 처방 정보는 ${meantName}에만 저장됩니다.`,
      ok: `${meantName}으로 저장`,
      other: `${pressedName}으로 저장`,
      cancel: '취소',
      width: '520px',
    })
    return answer === 'ok' ? meant : answer === 'other' ? pressed : null
  }

  async function chooseDelivery(): Promise<boolean> {
    const choice = await $dialog.choose({
      title: '주문 유형 선택',
      options: [
        { value: '매장', label: '매장', text: '매장 주문', icon: mdiStorefrontOutline },
        { value: '물류', label: '물류', text: '기관배송', icon: mdiTruckOutline },
        { value: '택배', label: '택배', text: '기관배송', icon: mdiPackageVariantClosed },
      ],
      preset: '매장',
      ok: '주문',
      cancel: '취소',
    })
    // '매장' has no line here, because it leaves deliveryMethod as it was.
    if (choice === '물류') client.deliveryMethod = '물류 (기관배송)'
    if (choice === '택배') client.deliveryMethod = '택배'
    return choice !== null
  }

  const refuse = (text: string) => $dialog.alert('error', '주문 실패', text)

  async function processOrder(kind: RentalType): Promise<void> {
    if (!draft.store_products.length) return refuse('주문할 품목이 없습니다. 품목을 추가해주세요.')
    if (!(await confirmDeletedItems(draft.store_products))) return
    // Includes a memo line that was typed but not added yet.
    form.commentAdd()
    await form.offerNameTagSplit()

    // Registration needs both name and number; otherwise the list is empty and the order goes on.
    // A falsy result ends the submission, while clients that come back in the list are named in
    // the notice after the order is stored.
    const isKnownByNumber = client.name && client.number
    const unregistered = isKnownByNumber
      ? await registerNewClients([newClientOf(kind)], questionForOne, eligibilityOf(kind))
      : []
    if (!unregistered) return

    const stored = await store(kind)
    if (!stored) return
    form.onOrdered()
    const missing = unregistered.map(({ name }) => `신규 고객 등록 (${name})`)
    await storeExtras(stored, kind, missing)
  }

  /** From the consultation; empty if the customer has changed. */
  const eligibilityOf = (kind: RentalType): string =>
    draft.copiedFrom?.name !== client.name
      ? ''
      : kind === 'o' && client.eligibility === '의료급여'
        ? OXYGEN_ELIGIBILITIES.의료급여
        : client.eligibility

  const newClientOf = (kind: RentalType): ClientOfOrder => {
    const { postcode_obj: addresses } = draft
    return {
      name: client.name,
      number: client.number,
      address: addresses.address1,
      address_detail: addresses.detailAddress1,
      address_num: addresses.postcode1,
      address2: addresses.address2,
      address_detail2: addresses.detailAddress2,
      guard_name: client.guardname,
      guard_target: client.guardtarget,
      manager: client.manager,
      phone1: plainPhone(client.phone1),
      phone2: plainPhone(client.phone2),
      customer_type: CUSTOMER_TYPES[kind],
    }
  }

  /**
   * Stores the order. The form stays usable meanwhile, and the user decides whether input typed since is stored, too.
   * Returns null if anything was not stored; the user knows why.
   */
  async function store(kind: RentalType): Promise<SubmittedOrder | null> {
    try {
      // Each round checks, builds and stores the record, then builds it again from the present
      // draft. If a quantity went from 1 to 2 during the request, the two differ, and 'ok' starts
      // another round with its own fault check; equal records end the loop.
      for (;;) {
        const fault = faultOf(draft, kind)
        if (fault) {
          await showFault(fault)
          return null
        }
        const order = toOrderRecord(draft, kind, form.diabetesResults())
        // Hands over a copy of the list, so lines added or deleted during the request do not
        // change it.
        const stored = await storeNewOrder(order, draft.delivery, form.keep, [...draft.store_products])
        if (!stored) return null
        // A memo line typed during the save joins the memo, which storeExtras reads later.
        form.commentAdd()
        const now = toOrderRecord(draft, kind, form.diabetesResults())
        if (JSON.stringify(now) === JSON.stringify(order)) return stored
        const answer = await $dialog.confirm({
          kind: 'question',
          title: '저장하는 동안 내용이 바뀌었습니다',
          text: `주문번호 ${stored.orderId}(으)로 저장되었습니다.\n그 뒤에 입력한 내용도 저장할까요?`,
          ok: '바뀐 내용도 저장',
          cancel: '계속 작성',
        })
        // The order itself is stored at this point; null keeps the run from going on to onOrdered
        // and the extras while the user continues editing.
        if (answer !== 'ok') return null
      }
    } catch (error) {
      await showSaveError(error as HttpError)
      return null
    }
  }

  /** The missing or invalid input, until it is corrected. */
  const fault = shallowRef<Fault | null>(null)
  // Only the field is compared, so the fault clears when faultOf finds nothing or reports a
  // different field. While `fault` is null, the getter gives null and nothing happens.
  watch(
    () => fault.value && faultOf(draft, fault.value.kind)?.field !== fault.value.field,
    (isCorrected) => isCorrected && (fault.value = null),
  )
  async function showFault(found: Fault): Promise<void> {
    await refuse(found.text)
    fault.value = found
  }

  // The order of the checks matters: errors that carry their own message or leave the result open
  // come first, since the general branch tells the user that the order failed. A 409 is left for
  // the end and covers two cases, told apart by whether formatOxygenRentalConflicts returns any
  // HTML.
  async function showSaveError(error: HttpError): Promise<void> {
    const status = error.response?.status
    // The session has ended. The draft is kept for the next login.
    if (status === 401) return
    console.error('주문 저장 실패:', error.message)
    if (error instanceof RefusedPayload) return refuse(error.message)
    const unclear = (text: string) => $dialog.alert('warning', '주문 저장 결과를 확인해주세요', text)
    if (error instanceof StillProcessingError) return unclear(error.message)
    if (isOutcomeUnknown(error)) {
      const text =
        '서버가 저장 결과를 알려주지 않았습니다.\n다시 저장하면 저장되었는지 먼저 확인하므로 두 번 저장되지 않습니다.'
      return unclear(text)
    }
    if (status !== 409) {
      const more = $getErrorMessage(error, '')
      return refuse(`주문 제출 중 오류가 발생했습니다. 다시 시도해주세요.\n${more}`.trim())
    }
    const message = $getErrorMessage(error, '이미 등록된 쇼핑몰 주문번호입니다.')
    const html = formatOxygenRentalConflicts(message)
    if (html) await $dialog.alert('warning', '산소발생기 대여 안내', undefined, { html })
    else await $dialog.alert('warning', '주문번호 중복', message)
  }

  /** Stores memo, pictures and claims. The order stays stored if they fail, and a notice names them. */
  async function storeExtras(
    { orderId, stockWarnings }: SubmittedOrder,
    kind: RentalType,
    missing: unknown[],
  ): Promise<void> {
    // Memo and picture list are taken before the first await, so later changes in the form alter
    // neither what the request sends nor what the notice names.
    const { orderComment: memo } = draft
    const images = [...toRaw(draft.imageFiles)]
    const diabetesClaims =
      kind === 'd' && !draft.isCopyMode ? toDiabetesClaims(draft, form.diabetesResults()) : []
    if (memo || images.length) {
      const isSent = await attempt('메모 등록 실패:', () =>
        ask(
          'POST /comment/:orderId',
          { orderId, manager: $globalState.manager_name, text: memo, files: images },
          { silent: true, shrinkPictures: true },
        ),
      )
      // Memo and pictures share one request, so both are named when it fails: with no memo and two
      // pictures the notice says '이미지 2장'.
      if (isSent) form.onStored()
      else missing.push(...[memo && '메모', images.length && `이미지 ${images.length}장`].filter(Boolean))
    }
    // Needs no attempt() around it, because it catches each claim's error itself and returns the
    // counts.
    const { successCount, failCount } = await claims.createClaimRecordsForCopy(orderId)
    if (failCount) missing.push(`복사한 청구 이력 ${failCount}건`)
    // The first claim that fails ends the loop, and the notice gets one entry for the whole set.
    const areSent = await attempt('당뇨 청구 정보 등록 실패:', async () => {
      for (const claim of diabetesClaims)
        await ask('POST /diabetesClaimData', { ...claim, orderId }, { silent: true })
    })
    if (!areSent) missing.push('당뇨 청구 정보')
    if (missing.length) {
      $notify(
        'warning',
        '주문은 저장되었지만 일부가 저장되지 않았습니다',
        `${missing.join(', ')} (주문번호 ${orderId})`,
      )
    }
    showStockWarnings(stockWarnings)
    const text = successCount
      ? `주문 및 청구 이력 ${successCount}건이 성공적으로 복사되었습니다.`
      : '주문이 성공적으로 제출되었습니다.'
    await $dialog.alert('success', '주문 성공', text)
    form.onSaved()
  }

  // Turns a rejection into false after logging it, so the following extras still get their turn.
  async function attempt(what: string, work: () => Promise<unknown>): Promise<boolean> {
    try {
      await work()
      return true
    } catch (error) {
      console.error(what, (error as Error).message)
      return false
    }
  }

  return { saving, fault, submitOrder }
}
