/*
 * Finds out from the stored data whether a request about an order took effect although its
 * response was lost. Requests that add something have a function that reads the records of the
 * order or the day, compares them with the sent values and returns the keys of the equal ones.
 * Requests that change a state have `isApplied`, which reads that state again and compares it with
 * the intended one. The small readers at the top are shared, so opposite requests such as
 * cancelling and revoking judge by the same field.
 */
import { linesText } from '../../order/compare-lines'
import { sendRequest } from '../send-request'
import { indexKeys, matches, matchesAllFields } from './compare-records'
import type { RetryPolicies } from './retry-policy'

const silent = { silent: true }
const readOrder = (id: number | string) => sendRequest('GET /orderDetail/:id', { id }, silent)
/**
 * `Boolean` turns 0, null and a missing flag into false, so `/revokeCancelOrder` can simply negate
 * the result.
 */
const isCancelled = async (orderId: number) => Boolean((await readOrder(orderId)).order.is_canceled)
const readCollection = (orderId: number) =>
  sendRequest('GET /checkReturnStatus/:orderId', { orderId }, silent)

/** Orders with their payments, memos, returns, repairs and collections. */
export const orderWrites = {
  'POST /orderDetailsBatch': 'read',
  /** Has its own key, see `orders/shared/store-new-order`. */
  'POST /order': 'numbered',
  'PUT /order/:id': {
    // `diabetesClaimInfo` is taken out because `matchesAllFields` fails on any sent field that the
    // order does not contain. `id` and `products` are left out of `fields` too, as the first only
    // addresses the order and the second is compared on its own.
    async isApplied({ id, products, orderdate, diabetesClaimInfo: _, ...fields }) {
      const { order, products: stored } = await readOrder(id)
      // Without `orderdate` the order keeps its date.
      const isAsSent =
        matchesAllFields(fields)(order) && (!orderdate || matchesAllFields({ orderdate })(order))
      // Products count only if they were sent. Both lists go through `linesText`, so they are
      // compared in one common form rather than field by field.
      return isAsSent && (!products || linesText(products) === linesText(stored))
    },
  },
  'PUT /orderRestore/:id': {
    async isApplied({ id }) {
      // An order counts as restored once the trash no longer lists it. `Number(id)` is needed
      // because the strict comparison would never find a numeric `num` with an id given as text.
      const { data } = await sendRequest('GET /orderTrash', {}, silent)
      return !data.some(({ num }) => num === Number(id))
    },
  },
  'POST /separateClaim': {
    async isApplied({ oxygenDataId }) {
      const { data } = await sendRequest('GET /getAllOxygenPatients', {}, silent)
      return data.some(({ num, receipt_type }) => num === oxygenDataId && receipt_type === '가정용')
    },
  },
  'POST /mergeOrders': {
    async isApplied({ sourceOrderIds }) {
      // The merge is stored when none of the source orders can be read any more. One that is still
      // there makes the result false.
      const { data } = await sendRequest('POST /orderDetailsBatch', { orderIds: sourceOrderIds }, silent)
      return !data.length
    },
  },

  'POST /savePaymentHistory': async ({ orderId, memo, paymentStatus, ...payment }) => {
    const { data } = await sendRequest('GET /getPaymentHistory/:orderId', { orderId }, silent)
    // Other pages complete the memo and the status of a payment by virtual account.
    const isCompleted = payment.paymentType === '가상계좌'
    // The rest of the payment is compared in both cases. Memo and status join in only where no
    // other page changes them, or a completed payment would not be recognised.
    const stored = data.filter(matches(isCompleted ? payment : { ...payment, memo, paymentStatus }))
    return stored.map(({ id }) => id)
  },
  'POST /updatePaymentStatus/:id': 'idempotent',
  'POST /updatePaymentMemo/:id': 'idempotent',
  'POST /notification/toggle-auto-send': 'idempotent',

  'POST /comment/:orderId': async ({ orderId, manager, text, files = [] }) => {
    // Memos are equal by manager, text and number of files. The files themselves are not compared,
    // and a memo without a file list counts as having 0.
    const { comment } = await sendRequest('GET /comment/:orderId', { orderId }, silent)
    return comment
      .filter(matches({ manager, text }))
      .filter((memo) => (memo.files?.length ?? 0) === files.length)
      .map(({ num }) => num)
  },
  'POST /comment/:orderId/:num': 'idempotent',
  'POST /createFeedback': async ({ orderId, ...feedback }) => {
    const { data } = await sendRequest('GET /getFeedback/:orderId', { orderId }, silent)
    return data.filter(matches(feedback)).map((reply) => ({ key: reply.id, reply: { data: reply } }))
  },

  'POST /checkReturnStatus': 'read',
  'POST /checkAsStatus': 'read',
  'POST /registerReturnOrders': async ({ original_order_id, return_date, order_info }) => {
    // The search covers just the day of the return and the customer's name; the number of the
    // original order then decides.
    const span = { startDate: return_date, endDate: return_date, returnSearch: order_info.name }
    const { data } = await sendRequest('GET /getReturnOrders', span, silent)
    return data.filter(matches({ original_order_id })).map(({ return_id }) => return_id)
  },
  'POST /changeReturnOrderStatus': 'idempotent',
  'POST /registerAsOrders': async ({ order_id, as_start_date, as_request_note }) => {
    // The request contains no customer name, so the order is read first to get the search term for
    // the list.
    const { order } = await readOrder(order_id)
    const span = { startDate: as_start_date, endDate: as_start_date, asSearch: order.name ?? '' }
    const { data } = await sendRequest('GET /getAsOrders', span, silent)
    return data.filter(matches({ order_id, as_request_note })).map(({ as_id }) => as_id)
  },

  'POST /registerReturn': async ({ orderId, returnDate, returnReason, returnManager }) => {
    const { isReturned, returnInfo, partialReturns } = await readCollection(orderId)
    const isIt = matches({ returnDate, returnReason, returnManager })
    // A whole return has no number here, so it gets the fixed key `all`, beside the numbers of
    // partial returns. Without `returnInfo` the comparison runs against `{}`, where absent fields
    // pass, so `isReturned` alone decides.
    const whole = isReturned && isIt(returnInfo ?? {}) ? ['all'] : []
    return [...whole, ...(partialReturns ?? []).filter(isIt).map(({ num }) => num)]
  },
  'POST /cancelReturnRental': {
    isApplied: async ({ orderId }) => !(await readCollection(orderId)).isReturned,
  },
  'POST /cancelPartialReturn': 'delete',
  'POST /cancelOrder': { isApplied: ({ orderId }) => isCancelled(orderId) },
  'POST /revokeCancelOrder': { isApplied: async ({ orderId }) => !(await isCancelled(orderId)) },
  'POST /thebill/returnTermination': {
    async isApplied({ orderId, memberId }) {
      const { data } = await sendRequest('GET /thebill/returnTermination', { orderId }, silent)
      // A missing `terminated` list counts as empty, so the termination is then taken as not
      // stored.
      return (data.terminated ?? []).some((member) => member.memberId === memberId)
    },
  },

  'POST /claimReject': async ({ orderId, rejectCategory, rejectReason }) => {
    const { data } = await sendRequest('GET /claimReject/:orderId', { orderId }, silent)
    // Rejections are keyed by position among the equal ones: two before give 0 and 1, a third adds
    // 2, and that is the new one.
    return indexKeys(data.filter(matches({ rejectCategory, rejectReason })))
  },
  'POST /updateClaimDisplayStatus': 'idempotent',
} satisfies RetryPolicies
