import { mdiPackageVariantClosed, mdiStorefrontOutline, mdiTruckOutline } from '@mdi/js'
import { ref, toRaw } from 'vue'
import type { DiabetesClaimRecord, NewRecipient, StockWarning } from '@bridge/server'
import {
  $dialog,
  $getErrorMessage,
  $globalState,
  $notify,
  ask,
  isCompany,
  mayBeCarriedOut,
  type HttpError,
} from '@/core'
import { isRental } from '../shared/line-kinds'
import type { RentalType } from '../shared/order-record'
import { CUSTOMER_TYPES, registerNewRecipients } from '../shared/recipient-check'
import { formatOxygenRentalConflicts } from '../shared/rental-conflicts'
import { showStockWarnings } from '../shared/stock-warnings'
import { findStoredOrder, noteStoredOrder } from '../shared/stored-order'
import { toDiabetesClaim, toOrderRecord, type DiabetesResults, type OrderBody } from './order-body'
import type { OrderDraft } from './order-draft'
import type { ClaimCopy } from './useClaimCopy'

/** The operator's own company delivers general orders in three ways. */
const HEAD_OFFICE_COMPANY_KEY = 32
const OK = { button: '확인' }

/** Saves the order with what belongs to it. `onSaved` is called when the user has read that it is done. */
export function useSubmission(form: {
  draft: OrderDraft
  claims: ClaimCopy
  diabetesResults: () => DiabetesResults
  commentAdd: () => void
  /** Keeps the form in case that the program ends before there is an answer. */
  keep: () => Promise<void>
  /** The order itself is stored; what follows cannot undo it. */
  onOrdered: () => void
  onStored: () => void
  onSaved: () => void
}) {
  const { draft, claims } = form
  const client = draft.client_data_obj
  /** The kind that is being saved; null while nothing is. */
  const saving = ref<RentalType | null>(null)

  /** One order at a time: another press is refused until this one has ended. */
  async function submitOrder(kind: RentalType = ''): Promise<void> {
    if (saving.value !== null) return
    saving.value = kind
    try {
      if (kind === '' && isCompany(HEAD_OFFICE_COMPANY_KEY) && !(await chooseDelivery())) return
      await processOrder(kind)
    } finally {
      saving.value = null
    }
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
    if (choice === '물류') client.deliveryMethod = '물류 (기관배송)'
    if (choice === '택배') client.deliveryMethod = '택배'
    return choice !== null
  }

  const refuse = (text: string) => $dialog.alert('error', '주문 실패', text, OK)

  async function processOrder(kind: RentalType): Promise<void> {
    if (!draft.store_products.length) return refuse('주문할 품목이 없습니다. 품목을 추가해주세요.')
    // A memo line that was typed and not entered yet belongs to the order, too.
    form.commentAdd()

    const isKnownByNumber = client.name && client.number
    const unregistered = isKnownByNumber ? await registerNewRecipients([recipientOf(kind)]) : []
    if (!unregistered) return

    const rents = draft.store_products.some(isRental)
    if (rents && !(client.rental_start && client.rental_end)) {
      return refuse('대여 상품이 포함되어 있습니다. 대여 시작일과 종료일을 입력해주세요.')
    }

    // The form stays usable while the order is on its way; what belongs to it is what it held now.
    const order = toOrderRecord(draft, kind, form.diabetesResults())
    const extras = {
      images: [...toRaw(draft.imageFiles)],
      claims: [...claims.selectedClaims.value],
      diabetesClaim: kind === 'd' && !draft.isCopyMode ? toDiabetesClaim(draft) : null,
    }
    const stored = await store(order)
    if (!stored) return
    const missing = unregistered.map(({ name }) => `신규 고객 등록 (${name})`)
    await storeExtras(stored, order, extras, missing)
  }

  const recipientOf = (kind: RentalType): NewRecipient => {
    const { postcode_obj: addresses } = draft
    return {
      name: client.name,
      number: client.number,
      address: addresses.address1,
      address_detail: addresses.detailAddress1,
      address2: addresses.address2,
      address_detail2: addresses.detailAddress2,
      guard_name: client.guardname,
      guard_target: client.guardtarget,
      manager: client.manager,
      phone1: client.phone1.replaceAll('-', ''),
      phone2: client.phone2.replaceAll('-', ''),
      customer_type: CUSTOMER_TYPES[kind],
    }
  }

  interface Stored {
    orderId: number
    stockWarnings?: StockWarning[] | null
  }

  /** Posts the order; null when it is not stored, and the user knows why. */
  async function store(order: OrderBody): Promise<Stored | null> {
    try {
      const earlier = await settleUnanswered()
      const stored = earlier === 'none' ? await send(order) : earlier
      if (stored) form.onOrdered()
      return stored
    } catch (error) {
      await tellFailure(error as HttpError)
      return null
    }
  }

  async function send(order: OrderBody): Promise<Stored> {
    draft.unanswered = order
    await form.keep()
    try {
      const stored = await ask('POST /order', order)
      noteStoredOrder(stored.orderId)
      return stored
    } catch (error) {
      if (!mayBeCarriedOut(error)) draft.unanswered = null
      throw error
    }
  }

  /**
   * The last try ended without an answer. Before the order is sent again, the server is asked whether it has arrived.
   * "none": it has not, or the user wants a second one.
   */
  async function settleUnanswered(): Promise<Stored | null | 'none'> {
    if (!draft.unanswered) return 'none'
    const orderId = await findStoredOrder(draft.unanswered)
    if (orderId === null) {
      draft.unanswered = null
      return 'none'
    }
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '이미 저장된 주문서입니다',
      text: `앞서 응답을 받지 못한 주문이 주문번호 ${orderId}(으)로 저장되어 있습니다.\n한 건 더 저장하시겠습니까?`,
      ok: '저장된 주문서로 마치기',
      other: '한 건 더 저장',
      cancel: '취소',
      width: '480px',
    })
    if (!answer) return null
    draft.unanswered = null
    noteStoredOrder(orderId)
    return answer === 'ok' ? { orderId } : 'none'
  }

  async function tellFailure(error: HttpError): Promise<void> {
    const status = error.response?.status
    // The session has ended; the form is set aside and waits for the next login.
    if (status === 401) return
    console.error('주문 저장 실패:', error.message)
    if (status !== 409) return refuse('주문 제출 중 오류가 발생했습니다. 다시 시도해주세요.')
    const message = $getErrorMessage(error, '이미 등록된 쇼핑몰 주문번호입니다.')
    const html = formatOxygenRentalConflicts(message)
    if (html) await $dialog.alert('warning', '산소발생기 대여 안내', undefined, { html, ...OK })
    else await $dialog.alert('warning', '주문번호 중복', message, OK)
  }

  /** Memo, pictures and claims follow the order; whatever fails is named, and the order stands. */
  async function storeExtras(
    { orderId, stockWarnings }: Stored,
    order: OrderBody,
    extras: {
      images: File[]
      claims: OrderDraft['claimHistoryForCopy']
      diabetesClaim: DiabetesClaimRecord | null
    },
    missing: unknown[],
  ): Promise<void> {
    const { images, diabetesClaim } = extras
    if (order.comment || images.length) {
      const isSent = await attempt('메모 등록 실패:', () =>
        ask(
          'POST /comment/:orderId',
          { orderId, manager: $globalState.manager_name, text: order.comment, files: images },
          { silent: true },
        ),
      )
      if (isSent) form.onStored()
      else
        missing.push(
          ...[order.comment && '메모', images.length && `이미지 ${images.length}장`].filter(Boolean),
        )
    }
    const { successCount, failCount } = await claims.createClaimRecordsForCopy(orderId, extras.claims)
    if (failCount) missing.push(`복사한 청구 이력 ${failCount}건`)
    if (diabetesClaim) {
      const isSent = await attempt('당뇨 청구 정보 등록 실패:', () =>
        ask('POST /diabetesClaimData', { ...diabetesClaim, orderId }, { silent: true }),
      )
      if (!isSent) missing.push('당뇨 청구 정보')
    }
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
    await $dialog.alert('success', '주문 성공', text, OK)
    form.onSaved()
  }

  async function attempt(what: string, work: () => Promise<unknown>): Promise<boolean> {
    try {
      await work()
      return true
    } catch (error) {
      console.error(what, (error as Error).message)
      return false
    }
  }

  return { saving, submitOrder }
}
export type Submission = ReturnType<typeof useSubmission>
