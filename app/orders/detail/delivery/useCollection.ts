/*
 * Keeps the collection state of an order for the page and decides what saving a changed delivery
 * status really does. The handler given to onSaving compares the chosen status with the stored
 * one, then refuses, collects, cancels, revokes or lets the save go on. It returns false to stop
 * the save, which is also the result after a successful collection or cancellation, and true to
 * let the edits be stored. The buttons reach the same inner functions through the returned state.
 */
import { reactive } from 'vue'
import type { Collection, PartialCollection } from '@bridge/server'
import { $dialog, ask, emitPageEvent, latest, showFailure } from '@/core'
import { tellRunningTransfers } from '@/core/order/running-transfers'
import { cancelCollection, cancelPartialReturn, collectDevices } from '../../collection/collect'
import { isCollected } from '@/core/order/line'
import { fetchStaffNames } from '@/core/order/staff'
import { showStockWarnings } from '../../shared/stock-warnings'
import type { OrderEditor } from '../record/order-editor'
import CancelForm, { type OrderCancellation } from './CancelForm.vue'
import { listUnsettledItems } from './unsettled-items'

/**
 * Texts, because the form holds the status as text. The stored status is converted before it is
 * compared.
 */
const COLLECTED = '4'
const CANCELED = '6'

/**
 * Weak keys let an instance go together with its order editor.
 */
const instances = new WeakMap<OrderEditor, Collected>()
type Collected = ReturnType<typeof createCollection>
/** All regions share one instance per order. */
export function useCollection(order: OrderEditor): Collected {
  // A second instance would register a second saving handler, and the user would be asked
  // everything twice.
  const collection = instances.get(order) ?? createCollection(order)
  instances.set(order, collection)
  return collection
}

/**
 * Collection and cancellation of an order. Saving the delivery status "회수완료" or "취소" collects the devices or cancels the
 * order instead of storing the edits. Saving another status than "취소" revokes a cancellation first.
 */
function createCollection(order: OrderEditor) {
  const state = reactive({
    whole: null as Collection | null,
    partial: [] as PartialCollection[],
    // These wrappers are for actions started by the user on the page. The saving handler below
    // calls the inner functions directly instead.
    collect: () => order.runExclusive(collectRemaining),
    undo: () => order.runExclusive(undo),
    undoPartial: (entry: PartialCollection) => order.runExclusive(() => undoPartial(entry)),
    revokeCancellation: () => order.runExclusive(revokeCancellation),
  })

  const newest = latest()
  async function load(): Promise<void> {
    const question = ask('GET /checkReturnStatus/:orderId', { orderId: order.id }, { silent: true })
    try {
      const { isReturned, returnInfo, partialReturns } = await newest(question)
      state.whole = isReturned ? (returnInfo ?? null) : null
      // Partial returns are kept even when the order as a whole is not returned.
      state.partial = partialReturns ?? []
    } catch (error) {
      // Keeps the last known state and doesn't throw, so a failed lookup can't break refresh or
      // the unawaited first load.
      console.error('회수 정보 조회 실패:', (error as Error).message)
    }
  }
  void load()

  async function refresh(): Promise<void> {
    await Promise.all([order.load(), load()])
    order.notify.orderUpdated()
    emitPageEvent('refresh-oxygen-patients', {})
  }

  /** Refreshes after a failure, too: without a response the devices may still have been collected. */
  async function collect() {
    // Sends the lines as last loaded from the server, not the edited ones in the form.
    await collectDevices(order.id, order.storedLines)
    await refresh()
  }

  /** A colleague may have collected some or all devices since the page was opened. */
  async function collectRemaining() {
    // Both are needed before deciding: state.whole tells whether anything is left to do, and the
    // reloaded lines show what a colleague has collected already.
    await Promise.all([order.load(), load()])
    if (!state.whole) return collect()
    await $dialog.alert('info', '회수된 주문서', '다른 사용자가 이미 회수등록한 주문서입니다.')
  }

  async function undo() {
    if (await cancelCollection(order.id)) await refresh()
  }
  async function undoPartial(entry: PartialCollection) {
    if (await cancelPartialReturn(entry)) await refresh()
  }

  // The server may send a number, so 4 becomes "4". A missing status becomes an empty text, which
  // equals neither constant.
  const stored = () => String(order.stored.delivery_status ?? '')
  const resetStatus = () => (order.fields.delivery_status = stored())

  /** Collecting and cancelling don't store other edits, so the user has to agree. */
  async function confirmUnsavedEdits(): Promise<boolean> {
    const chosen = order.fields.delivery_status
    // The status has to go back first. Otherwise the choice itself would count as an unsaved edit
    // and the question would come up each time. If the user turns back, the choice is restored; if
    // not, the form keeps the stored status until the action reloads the order.
    resetStatus()
    if (!order.isChanged) return true
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '저장하지 않은 수정 내용이 있습니다',
      text: '먼저 수정한 내용을 저장한 뒤 배송상태를 바꾸세요. 지금 계속하면 수정 내용은 화면에 남고 저장되지는 않습니다.',
      ok: '계속',
      cancel: '돌아가기',
      focus: 'cancel',
    })
    if (answer !== 'ok') order.fields.delivery_status = chosen
    return answer === 'ok'
  }

  /** Restoring the quantity of a collected line would put the device in two places. */
  const undoesCollection = () =>
    (stored() === COLLECTED && order.fields.delivery_status !== COLLECTED && state.whole !== null) ||
    order.lines.some((line) => line.num !== null && returnedLines().has(line.num) && !isCollected(line))
  const returnedLines = () => new Set(order.storedLines.filter(isCollected).map(({ num }) => num))

  order.onSaving(async (shown) => {
    // Read before confirmUnsavedEdits resets the field.
    const chosen = order.fields.delivery_status
    // A colleague may have collected it since the page was opened.
    if (stored() === COLLECTED && !state.whole) await load()
    if (undoesCollection()) {
      const text = '회수를 되돌리려면 배송상태나 수량을 바꾸지 말고 배송정보의 [회수취소] 버튼을 사용하세요.'
      await $dialog.alert('warning', '회수된 주문서', text)
      return false
    }
    // Checked after the guard above and against the stored status, so an order that is already
    // collected is not collected again by an ordinary save.
    if (chosen === COLLECTED && stored() !== COLLECTED) {
      if (!(await confirmUnsavedEdits())) return false
      await collect()
      return false
    }
    if (chosen === CANCELED && stored() !== CANCELED && !order.stored.is_canceled) {
      if (!(await confirmUnsavedEdits())) return false
      // Others are notified just when the cancellation went through, but the order is reloaded in
      // either case, which also brings in what a colleague may have changed.
      if (await cancelOrder()) order.notify.orderUpdated()
      await order.load()
      return false
    }
    // Leaving "취소" needs the revocation to succeed before the edits are stored. If it is declined
    // or fails, the form returns to "취소" and nothing is saved.
    if (order.stored.is_canceled && stored() === CANCELED && chosen !== CANCELED) {
      if (await sendRevocation(true)) return true
      resetStatus()
      return false
    }
    // shown is the order as the page had it before this save. An order that isn't cancelled is
    // saved at once, and so is one whose cancellation the user could already see. A cancellation
    // that is news to the user needs a confirmation.
    return !order.stored.is_canceled || Boolean(shown.is_canceled) || confirmSavingCanceled()
  })

  async function confirmSavingCanceled(): Promise<boolean> {
    const { cancel_manager: manager, cancel_reason: reason } = order.stored
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '다른 사용자가 주문서를 취소했습니다',
      text: `${[manager, reason].filter(Boolean).join(' · ')}\n취소된 주문서에 수정한 내용을 저장할까요?`.trim(),
      ok: '저장',
      cancel: '돌아가기',
      focus: 'cancel',
    })
    return answer === 'ok'
  }

  async function revokeCancellation() {
    if (!(await sendRevocation(false))) return
    await $dialog.alert('success', '취소가 철회되었습니다')
    await order.load()
  }

  async function cancelOrder(): Promise<boolean> {
    // Handed to the form, which calls it on submit. After a failure it reports the error and
    // returns false, so the cancellation doesn't count as registered.
    async function store(cancellation: OrderCancellation): Promise<boolean> {
      try {
        await ask('POST /cancelOrder', { orderId: order.id, ...cancellation, restoreStock: true })
        return true
      } catch (error) {
        await showFailure(error, '주문서 취소 실패', '주문서 취소 중 오류가 발생했습니다.')
        return false
      }
    }
    const cancellation = await $dialog.form<OrderCancellation>(
      CancelForm,
      { staff: await fetchStaffNames() },
      { title: '주문서 취소', ok: '취소 등록', cancel: '돌아가기', danger: true, focus: 'first', store },
    )
    if (!cancellation) return false
    // The bank transfers for a rental continue after a cancellation.
    if (order.flags.hasRentalProduct || order.flags.hasOxygenGenerator) void tellRunningTransfers([order.id])
    // Read after the cancellation is stored. Nothing found gives a success alert, anything else a
    // warning with one line for each item.
    const stays = await listUnsettledItems(order)
    const text = ['취소 사유는 배송정보에서 확인할 수 있습니다.', ...stays].join('\n')
    await $dialog.alert(stays.length ? 'warning' : 'success', '주문서가 취소되었습니다', text)
    return true
  }

  async function sendRevocation(thenSave: boolean): Promise<boolean> {
    // The text depends on what follows: from the save handler the chosen status gets stored, from
    // the button the server's earlier status comes back.
    const then = thenSave ? '고른 배송상태로 저장합니다.' : '배송상태를 취소 전으로 되돌립니다.'
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '주문서 취소를 철회할까요?',
      text: `취소 때 되돌린 재고를 다시 출고하고, ${then}`,
      ok: '철회',
      cancel: '취소',
    })
    if (answer !== 'ok') return false
    try {
      const { data } = await ask('POST /revokeCancelOrder', { orderId: order.id })
      // Revoking takes the restored stock out again, which can lead to warnings about it.
      showStockWarnings(data?.stockWarnings)
    } catch (error) {
      await showFailure(error, '취소 철회 실패', '주문서 취소 철회 중 오류가 발생했습니다.')
      return false
    }
    order.notify.orderUpdated()
    return true
  }

  return state
}
