/*
 * Registers returns and repairs for the stored order, moves them from step to step and cancels
 * them. A registration runs inside its form's `store` callback, which first asks the server
 * whether the chosen items are already registered; the success message and the closing of the
 * modal follow only when the form has given a result. Changing a step and cancelling work on
 * `order.opened` instead and do nothing for a plain order. A step change reads the order again
 * before the choice and compares with the server once more before storing.
 */
import {
  $dialog,
  ask,
  escapeHtml,
  failureReason,
  isOutcomeUnknown,
  isReported,
  saveCompared,
  showFailure,
  todayInKorea,
  type EditRequest,
  type HttpError,
} from '@/core'
import type { OrderLine } from '@/core/order/line'
import { numberOf } from '@/core/order/order-record'
import { AS_ORDER_STEPS, RETURN_ORDER_STEPS, stepLabelOf } from '../../shared/request-steps'
import { toSentLines } from '../../shared/sent-lines'
import { listUnsettledItems } from '../delivery/unsettled-items'
import { resolveOrder, type OpenedAs } from '../record/opened-as'
import type { OrderEditor } from '../record/order-editor'
import { sentFields } from '../../shared/order-fields'
import RequestForm, { type RequestChoice } from './RequestForm.vue'
import StepForm from './StepForm.vue'

/**
 * One list per property, so the same index in each list means the same unit: two units give two
 * sizes, two colors, two barcodes and two notes.
 */
const optionsOf = ({ units }: OrderLine) => ({
  size: units.map(({ size }) => size),
  color: units.map(({ color }) => color),
  bcode: units.map(({ barcode }) => barcode),
  note: units.map(({ note }) => note),
})
/**
 * `name` carries the category here, and the item's own name goes into `name2` and `name3`.
 * `storeReturn` spreads this after the sent line, so these keys win over equal ones there.
 */
const namesOf = ({ item }: OrderLine) => ({
  code: item.code,
  name: item.category,
  name1: item.subcategory,
  name2: item.name,
  name3: item.name,
  name4: item.model,
})

/**
 * A plain order counts as step 0, so the comparison in `changeStep` gets a number whichever way
 * the lookup ends.
 */
const stepOf = (opened: OpenedAs): number => {
  if (opened.as === 'order') return 0
  return numberOf(opened.as === 'return' ? opened.request.return_status : opened.request.as_status)
}

/** Messages by HTTP status, for refusals without a reason. */
type Refusals = Record<'title' | 400 | 404 | 409, string>
/**
 * Used for a status without its own text, such as 500, and for an error that has no response.
 */
const UNKNOWN = '알 수 없는 오류가 발생했습니다.'
const RETURN_REFUSALS: Refusals = {
  title: '반품 등록 실패',
  400: '잘못된 요청입니다.',
  404: '원본 주문서를 찾을 수 없습니다.',
  409: '이미 반품 접수된 주문서입니다.',
}
const REPAIR_REFUSALS: Refusals = {
  title: 'A/S 접수 실패',
  400: '잘못된 요청입니다. 입력 정보를 확인해주세요.',
  404: '주문서를 찾을 수 없습니다.',
  409: '이미 AS 접수된 주문서입니다.',
}

/** Creates and changes returns and repairs of the order. */
export function useRequests(order: OrderEditor) {
  const options = { silent: true }

  // Answers true only once the registration request has succeeded. Before a false, the user has
  // already been told why, here or where the error was reported.
  type Store = (choice: RequestChoice) => Promise<boolean>
  // Offers the lines as stored, without unsaved edits. A return leaves out lines with a quantity
  // of 0 or less, so a line of -1 can't be returned again; a repair offers them all.
  const openForm = (kind: 'return' | 'repair', title: string, ok: string, store: Store) =>
    $dialog.form<RequestChoice>(
      RequestForm,
      { kind, lines: order.storedLines.filter(({ quantity }) => kind === 'repair' || quantity > 0) },
      { title, ok, cancel: '취소', width: '860px', focus: 'first', store },
    )

  // The answer is false in every case, so that a `store` callback can return it directly and end
  // without registering.
  async function reportExisting(what: string, products: readonly string[] = []): Promise<false> {
    // The names are put into markup to get one per line, so each must be escaped first.
    await $dialog.alert('warning', '이미 접수된 품목 존재', undefined, {
      html: `다음 품목은 이미 ${what} 접수되었습니다:<br>${products.map(escapeHtml).join('<br>')}`,
    })
    return false
  }

  // An error that was already reported is not told twice. When the outcome is unknown the request
  // may have been carried out, so none of the refusal texts is used.
  async function reportFailure(error: unknown, { title, ...texts }: Refusals): Promise<void> {
    if (isReported(error)) return
    if (isOutcomeUnknown(error)) return showFailure(error, title, UNKNOWN)
    // The cast only satisfies the type: any other status finds no entry and falls back to
    // `UNKNOWN`.
    const text = texts[(error as HttpError).response?.status as 400] ?? UNKNOWN
    // The 404 text is shown as it stands; the others only fill in where the error gives no reason
    // of its own.
    await $dialog.alert('error', title, text === texts[404] ? text : failureReason(error, text))
  }

  async function storeReturn(choice: RequestChoice): Promise<boolean> {
    // Matched to `choice.lines` by index below, so both must keep the same order and length.
    const sent = toSentLines(choice.lines, 'stored')
    const products = choice.lines.map(({ item }) => ({ code: item.code, b_product_id: item.num }))
    try {
      const found = await ask('POST /checkReturnStatus', { order_id: order.id, products }, options)
      if (found.hasExistingReturn) return reportExisting('반품', found.existingProducts ?? [])
      // Quantities are sent as negatives: 3 becomes -3, and a quantity of 0 becomes -1. The note
      // is cut to 500 characters, and the return starts at step 0.
      await ask(
        'POST /registerReturnOrders',
        {
          original_order_id: order.id,
          return_date: todayInKorea(),
          return_status: 0,
          return_type: numberOf(choice.type),
          return_request_note: choice.note.slice(0, 500),
          order_info: {
            ...sentFields(order.fields, order.fields),
            name: order.fields.name,
            orderdate: order.fields.orderdate,
            status: 1,
          },
          return_products: choice.lines.map((line, at) => ({
            ...sent[at],
            ...namesOf(line),
            id: line.item.num,
            quantity: -Math.abs(line.quantity || 1),
            options: optionsOf(line),
            location: line.item.location,
            stock_quantity: line.item.stock,
          })),
        },
        options,
      )
      return true
    } catch (error) {
      await reportFailure(error, RETURN_REFUSALS)
      return false
    }
  }

  async function requestReturn() {
    if (!(await openForm('return', '반품 주문', '반품주문', storeReturn))) return
    await $dialog.alert('success', '반품 등록 성공', '반품 처리가 완료되었습니다.')
    order.notify.closeReturnModal()
  }

  async function storeRepair(choice: RequestChoice): Promise<boolean> {
    // Each line is sent as one piece, described by its first unit: a line of 3 goes out with
    // quantity 1 and the first barcode. Without units those values are empty strings. The same
    // list serves the check and the registration.
    const products = choice.lines.map((line) => {
      const [unit] = line.units
      const { category, name, code, num } = line.item
      return {
        id: num,
        code,
        bcode: unit?.barcode ?? '',
        name: category,
        name2: name,
        quantity: 1,
        as_reason: choice.note,
        selected_target: line.trade,
        buyprice: line.item.salePrice,
        rentprice: line.item.rentalPrice,
        options: {
          size: unit?.size ?? '',
          color: unit?.color ?? '',
          note: unit?.note ?? '',
          bcode: unit?.barcode ?? '',
        },
      }
    })
    try {
      const found = await ask('POST /checkAsStatus', { order_id: order.id, products }, options)
      if (found.hasExistingAs) return reportExisting('AS', found.existingProducts ?? [])
      const request = {
        order_id: order.id,
        as_start_date: choice.date,
        as_request_note: choice.note,
        products,
      }
      await ask('POST /registerAsOrders', request, options)
      return true
    } catch (error) {
      await reportFailure(error, REPAIR_REFUSALS)
      return false
    }
  }

  async function requestRepair() {
    if (!(await openForm('repair', 'A/S 접수', 'A/S 접수', storeRepair))) return
    await $dialog.alert('success', 'A/S 접수 완료', 'A/S 접수가 완료되었습니다.')
    order.notify.closeAsModal()
  }

  async function changeStep() {
    // A colleague may have changed the status.
    await order.load()
    // Taken after the reload, which may have replaced it; the rest of the function keeps to this
    // one request.
    const { opened } = order
    if (opened.as === 'order') return
    const isReturn = opened.as === 'return'
    // The request's own number, not `order.id`, which is that of the original order.
    const number = isReturn ? opened.request.return_order_id : opened.request.as_order_id
    const current = stepOf(opened)
    const steps = isReturn ? RETURN_ORDER_STEPS : AS_ORDER_STEPS
    const what = isReturn ? '반품' : 'A/S'
    const chosen = await $dialog.form<{ status: number }>(
      StepForm,
      { current, steps },
      { title: `${what} 상태 변경`, ok: '상태 변경', cancel: '취소' },
    )
    if (!chosen) return
    const { status } = chosen
    // Asks the server anew, since the form may have been open for long. With 2 shown and 3 chosen,
    // a stored 2 or 3 is no conflict, but a stored 4 is.
    async function compare() {
      const stored = stepOf((await resolveOrder(number)).opened)
      const [theirs, mine] = [stored, status].map((step) => stepLabelOf(steps, step))
      const isSame = stored === current || stored === status
      return { conflicts: isSame ? [] : [{ label: `${what} 상태`, theirs, mine }] }
    }
    const store = (_: unknown, request: EditRequest) =>
      isReturn
        ? ask('POST /changeReturnOrderStatus', { return_order_id: number, return_status: status }, request)
        : ask('PUT /updateAsStatus', { as_order_id: number, as_status: status }, request)
    try {
      // Only an exact false means that nothing was stored; the reply to a stored step may be
      // undefined. The reload then shows the step that the server has.
      if ((await saveCompared(compare, store)) === false) return void order.load()
    } catch (error) {
      return showFailure(error, '오류', `${what} 상태 변경 중 오류가 발생했습니다.`)
    }
    // Only the last step of a return is checked for open items. By then the step is stored, so the
    // warning replaces the success message and undoes nothing.
    const isSettled = isReturn && status === RETURN_ORDER_STEPS.length - 1
    const stays = isSettled ? await listUnsettledItems(order) : []
    if (stays.length) await $dialog.alert('warning', '반품 상태가 변경되었습니다', stays.join('\n'))
    else await $dialog.alert('success', '성공', `${what} 상태가 변경되었습니다.`)
    order.notify.orderUpdated()
    await order.load()
  }

  async function withdraw() {
    const { opened } = order
    if (opened.as === 'order') return
    const what = opened.as === 'return' ? '반품' : 'A/S'
    // The question spells out both nouns because 반품 takes the particle 을 and A/S takes 를.
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: `${what} 취소 확인`,
      text: `정말로 ${what === '반품' ? '반품을' : 'A/S를'} 취소하시겠습니까?\n취소 후에는 되돌릴 수 없습니다.`,
      ok: '취소하기',
      cancel: '돌아가기',
      danger: true,
    })
    // Any other answer, including a dismissed dialog, leaves the request as it is.
    if (answer !== 'ok') return
    try {
      const { message } =
        opened.as === 'return'
          ? await ask('DELETE /cancelReturnOrder/:returnOrderId', {
              returnOrderId: opened.request.return_order_id,
            })
          : await ask('DELETE /cancelAsOrder/:asOrderId', { asOrderId: opened.request.as_order_id })
      await $dialog.alert('success', `${what} 취소 완료`, message ?? undefined)
    } catch (error) {
      return showFailure(error, '오류', `${what} 취소 중 오류가 발생했습니다.`)
    }
    // If the page stays open because of unsaved edits, it now shows the order itself.
    order.opened = { as: 'order' }
    // `opened` still holds the cancelled request, although `order.opened` has just been replaced,
    // so the matching modal is closed.
    if (opened.as === 'return') order.notify.closeReturnModal()
    else order.notify.closeAsModal()
  }

  return { requestReturn, requestRepair, changeStep, withdraw }
}
