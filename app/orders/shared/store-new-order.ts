import type { OrderListRow, OrderRecord, StockWarning, StoredOrder } from '@bridge/server'
import {
  $dialog,
  $format,
  ask,
  emitPageEvent,
  escapeHtml,
  isOutcomeUnknown,
  saveCompared,
  timeOfServer,
  type HttpError,
} from '@/core'
import { serverNow } from '@/core/http/server-clock'
import { latestExecution, REQUEST_LIFETIME_MS } from '@/core/http/write'
import { linesText } from '@/core/order/compare-lines'
import { textOf } from '@/core/order/order-record'
import type { OrderLine } from '@/core/order/line'
import { mergeSent } from './merge-sent'
import { dayOf } from './periods'
import { updateSetItems } from './set-items'

/**
 * Progress of storing a new order, kept with its draft. After a lost response, the order is searched for on the server
 * before anything is sent. So it is stored once, with the latest input.
 */
export interface OrderSubmission {
  /** Sent with the order. A server that stores it can identify the order. */
  key: string
  /** Number of the stored order. */
  orderId: number | null
  /** The last request, unless it was refused. It may not have arrived. */
  sent: OrderRecord | null
  /** Earlier requests, one of which may have arrived instead. */
  earlier: OrderRecord[]
  sentAt: number
  /** The connection broke immediately. If the server doesn't have the order now, it won't get it later. */
  isCutShort: boolean
}

export const newSubmission = (): OrderSubmission => ({
  key: newKey(),
  orderId: null,
  sent: null,
  earlier: [],
  sentAt: 0,
  isCutShort: false,
})

/** Keys sort by time. */
const newKey = () => [Date.now(), ...crypto.getRandomValues(new Uint32Array(3))].join('-')

export interface SubmittedOrder {
  orderId: number
  stockWarnings?: StockWarning[] | null
}

const silent = { silent: true }
const isSameJson = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/**
 * Stores the order with the latest input. Returns null if the user cancels. `keep` saves the draft before the order is
 * sent, because the program may end before the response. `lines`: those of the draft, in the order of `order.products`.
 */
export async function storeNewOrder(
  order: OrderRecord,
  submission: OrderSubmission,
  keep: () => Promise<void>,
  lines: readonly OrderLine[],
): Promise<SubmittedOrder | null> {
  if (submission.sent && !submission.orderId) {
    const found = await findSubmitted(submission)
    if (found === null) return null
    if (found) submission.orderId = found
  }
  if (submission.orderId) {
    const place = await locateOrder(submission.orderId)
    if (place === 'stored') return updateOrder(order, submission)
    const answer = await askAboutMissing(submission.orderId, order.name, place)
    if (answer === null) return null
    if (answer === 'restore') {
      await ask('PUT /orderRestore/:id', { id: submission.orderId }, silent)
      emitPageEvent('refresh-order-trash')
      return updateOrder(order, submission)
    }
    Object.assign(submission, newSubmission())
  }

  // Only now: an order that is already stored has the earlier numbers.
  await updateSetItems(lines)
  order.products.forEach((sent, at) => {
    if (sent.set_item_id) sent.set_item_id = lines[at].item.set?.item
  })
  recordAttempt(order, submission)
  Object.assign(submission, { sentAt: serverNow(), isCutShort: false })
  await keep()
  const startedAt = Date.now()
  try {
    const request = { ...order, order_key: submission.key }
    const { existing, ...reply } = await ask('POST /order', request, silent)
    submission.orderId = reply.orderId
    knownOrders.add(reply.orderId)
    if (!existing) {
      submission.earlier = []
      return reply
    }
  } catch (error) {
    if (!isOutcomeUnknown(error)) submission.sent = null
    submission.isCutShort = latestExecution(startedAt, error) <= Date.now()
    throw error
  }
  // An earlier request has arrived, perhaps with older input.
  return updateOrder(order, submission)
}

/** Drafts of older versions have no `earlier`. */
const attemptsOf = ({ earlier = [], sent }: OrderSubmission) => [...earlier, ...(sent ? [sent] : [])]
const recordAttempt = (sent: OrderRecord, submission: OrderSubmission) =>
  Object.assign(submission, { earlier: attemptsOf(submission), sent })

/** Updates the stored order with input typed since. Colleagues may have changed the order, too. */
async function updateOrder(order: OrderRecord, submission: OrderSubmission): Promise<SubmittedOrder | null> {
  const id = submission.orderId!
  const compare = async () => {
    const now = await ask('GET /orderDetail/:id', { id }, silent)
    const isStored = (sent: OrderRecord) =>
      linesText(now.products) === linesText(sent.products) && hasSameFields(sent, now.order)
    const tries = attemptsOf(submission)
    const base = tries.findLast(isStored) ?? tries[0] ?? order
    return { ...mergeSent(base, order, now), isTyped: !isSameJson(order, base) }
  }
  const reply = await saveCompared(compare, async ({ merged, isTyped }, request) => {
    if (!isTyped) return {}
    recordAttempt(order, submission)
    return ask('PUT /order/:id', { id, ...merged }, request)
  })
  if (!reply) return null
  Object.assign(submission, { sent: order, earlier: [] })
  return { ...reply, orderId: id }
}

type Place = 'stored' | 'canceled' | 'trash' | 'nowhere'
async function locateOrder(id: number): Promise<Place> {
  try {
    const { order } = await ask('GET /orderDetail/:id', { id }, silent)
    return order.is_canceled ? 'canceled' : 'stored'
  } catch (error) {
    if ((error as HttpError).response?.status !== 404) throw error
    const { data } = await ask('GET /orderTrash', {}, silent)
    return data.some(({ num }) => Number(num) === id) ? 'trash' : 'nowhere'
  }
}

const MISSING = {
  canceled: ['다른 사용자가 주문서를 취소했습니다', '새 주문서로 저장할까요?'],
  trash: ['다른 사용자가 주문서를 삭제했습니다', '휴지통에서 복원하고 지금 내용으로 저장할까요?'],
  nowhere: [
    '주문서를 찾을 수 없습니다',
    '휴지통에도 없습니다. 다른 주문서에 병합되었을 수 있으니 주문 목록을 먼저 확인해주세요.\n새 주문서로 저장할까요?',
  ],
}
async function askAboutMissing(id: number, name: string, place: Exclude<Place, 'stored'>) {
  const [title, text] = MISSING[place]
  const isInTrash = place === 'trash'
  const answer = await $dialog.confirm({
    kind: 'warning',
    title,
    text: `주문번호 ${id} · ${name}\n${text}`,
    ok: isInTrash ? '복원하고 저장' : '새 주문서로 저장',
    ...(isInTrash && { other: '새 주문서로 저장' }),
    cancel: '취소',
    focus: 'cancel',
  })
  return answer === null ? null : isInTrash && answer === 'ok' ? 'restore' : 'new'
}

/** Orders that are already assigned to a draft, so none of them is the one with the lost response. */
const knownOrders = new Set<number>()
export const noteKnownOrder = (num: number) => void knownOrders.add(num)

/** Finds the order with the lost response. Returns its number, 0 if it hasn't arrived, or null if the user cancels. */
async function findSubmitted(submission: OrderSubmission): Promise<number | null> {
  const orders = await searchOrders(submission.sent!)
  const own = orders.find((row) => row.order_key === submission.key)
  if (own) return own.num
  const isKeyed = await storesKeys(orders)

  const found = isKeyed ? [] : await findSimilar(submission, orders)
  const certain = found.find(({ isCertain }) => isCertain)
  if (certain) return certain.num
  for (const one of [...found, ...(await findDeleted(submission))]) {
    const num = await confirmSameOrder(one)
    if (num !== 0) return num
  }
  if (isKeyed || submission.isCutShort || serverNow() - submission.sentAt > REQUEST_LIFETIME_MS) return 0
  throw new StillProcessingError()
}

/** Orders of this customer. Colleagues may have corrected the date, name or number. */
async function searchOrders({ name, number, phone1, orderdate }: OrderRecord): Promise<OrderListRow[]> {
  const day = textOf(orderdate).replaceAll('-', '')
  const searches = [
    ...(day ? [{ search: name.trim(), sdate: day, edate: day }] : []),
    ...[name.trim(), number, phone1].filter(Boolean).map((search) => ({ search })),
  ]
  const replies = await Promise.all(
    searches.map((query) => ask('GET /orders', { ...query, page: 1, contentsSize: 100 }, silent)),
  )
  return [...new Map(replies.flatMap(({ orders }) => orders).map((row) => [row.num, row])).values()]
}

/** Orders deleted after this one was sent. The trash contains neither their keys nor their creation times. */
async function findDeleted({ sent, sentAt }: OrderSubmission): Promise<SimilarOrder[]> {
  const { data } = await ask('GET /orderTrash', {}, silent)
  return data
    .filter(
      (row) =>
        !REQUESTS.includes(row.order_type) &&
        !knownOrders.has(row.num) &&
        textOf(row.order_name) === sent!.name.trim() &&
        timeOfServer(row.deleted_at) > sentAt - CLOCK_SKEW_MS,
    )
    .map(({ num, order_name: name, deleted_at, product_names }) => ({
      num,
      about: `${name} · ${textOf(deleted_at).slice(0, 16)} 삭제`,
      lines: [product_names],
      isCertain: false,
    }))
}

/** The server may still store the order, so a retry could store it twice. */
export class StillProcessingError extends Error {
  constructor() {
    super('앞서 보낸 주문을 서버가 아직 처리하고 있을 수 있습니다. 1~2분 뒤에 다시 제출해주세요.')
  }
}

/** Whether this server stores the keys of orders. Then every row has an `order_key`, even if it is empty. */
async function storesKeys(rows: OrderListRow[]): Promise<boolean> {
  const { orders } = rows.length
    ? { orders: rows }
    : await ask('GET /orders', { page: 1, contentsSize: 1 }, silent)
  return orders.some((row) => 'order_key' in row)
}

interface SimilarOrder {
  num: number
  /** Customer and time. */
  about: string
  lines: string[]
  isCertain: boolean
}

const CLOCK_SKEW_MS = 120_000
const MAX_CANDIDATES = 20
/** Order types of returns and repairs, which the trash also contains. */
const REQUESTS = ['반품', 'A/S']

/**
 * Orders that may be the one that was sent, newest first. A new order with the same content and author certainly is. A
 * colleague who corrects an order becomes its author. An equal order with another author is that colleague's own.
 */
async function findSimilar({ sent, sentAt }: OrderSubmission, rows: OrderListRow[]): Promise<SimilarOrder[]> {
  const isSameCustomer = (row: OrderListRow) =>
    textOf(row.order_name ?? row.name) === sent!.name.trim() ||
    (['number', 'phone1'] as const).some(
      (name) => fieldText(sent![name]) && fieldText(row[name]) === fieldText(sent![name]),
    )
  const likely = rows
    .filter((row) => !knownOrders.has(row.num) && isSameCustomer(row))
    .sort((one, other) => other.num - one.num)
    .slice(0, MAX_CANDIDATES)
  const contents = Object.keys(sent!).filter((name) => name !== 'member_id')
  const found: SimilarOrder[] = []
  let hasSimilar = false
  for (const { num } of likely) {
    const { order, products } = await ask('GET /orderDetail/:id', { id: num }, silent)
    const late = timeOfServer(textOf(order.created_at)) - sentAt
    const isNew = late > -CLOCK_SKEW_MS && late < REQUEST_LIFETIME_MS + CLOCK_SKEW_MS
    const hasLines = linesText(products) === linesText(sent!.products)
    const isEqual = hasLines && hasSameFields(sent!, order, contents)
    const isOwn = hasSameFields(sent!, order, ['member_id'])
    const isSimilar = hasLines && isOwn && hasSameFields(sent!, order, ['name', 'number', 'rental_type'])
    const time = textOf(order.created_at).slice(0, 16) || $format.dateString(order.orderdate)
    const one = {
      num,
      about: `${order.name} · ${time}`,
      lines: products.map(({ name3, name2, name, quantity }) => `${name3 || name2 || name} ${quantity}개`),
      isCertain: isNew && isEqual && isOwn,
    }
    if (one.isCertain) return [one]
    if ((isNew && !isEqual) || (isSimilar && !hasSimilar)) found.push(one)
    hasSimilar ||= isSimilar
  }
  return found
}

/**
 * Responses can have dates with a time, other line breaks, numbers as texts, and null for an empty value. A 0 is not empty: it would
 * make two different orders equal.
 */
function fieldText(value: unknown): string {
  const text = textOf(value).replace(/\s+/g, ' ')
  return /^\d{4}-\d\d-\d\d/.test(text) ? dayOf(text) : text
}

/** Whether the stored order has the sent values in these fields, by default in all that it contains. */
const hasSameFields = (sent: OrderRecord, order: StoredOrder, names = Object.keys(sent)): boolean =>
  names
    .filter((name) => name !== 'products' && name !== 'diabetesClaimInfo' && name in order)
    .every((name) => fieldText(sent[name as never]) === fieldText(order[name as never]))

async function confirmSameOrder({ num, about, lines }: SimilarOrder): Promise<number | null> {
  const answer = await $dialog.confirm({
    kind: 'question',
    title: '이 주문서가 방금 보낸 것입니까?',
    html:
      '<p>앞서 응답을 받지 못한 주문과 비슷한 주문서가 있습니다.</p>' +
      `<p><b>주문번호 ${num}</b> · ${escapeHtml(about)}</p>` +
      `<ul>${lines.map((line) => `<li>${escapeHtml(line)}</li>`).join('')}</ul>`,
    ok: '네, 이 주문서입니다',
    other: '아니요, 새로 저장',
    cancel: '취소',
    width: '480px',
  })
  return answer === 'ok' ? num : answer === 'other' ? 0 : null
}
