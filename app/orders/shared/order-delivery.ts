import type { OrderListRow, OrderRecord, StockWarning, StoredLine, StoredOrder } from '@bridge/server'
import { $dialog, $format, ask, escapeHtml, isOutcomeUnknown } from '@/core'
import { numberOf, textOf } from './order-record'
import { dayOf } from './periods'

/**
 * An order on its way to the server, kept with what is being entered. Whatever is lost on the way, it is stored once and
 * as it was typed last: an order without an answer is looked for before anything is sent, and then changed.
 */
export interface Delivery {
  /** The order's own. A server that keeps it knows the order again. */
  key: string
  /** The number under which the order is stored. */
  orderId: number | null
  /** What the server was told last, unless it has refused that; it may not have arrived. */
  sent: OrderRecord | null
  sentAt: number
  /** The connection broke at once: a server that does not have the order now will not get it any more. */
  isCutShort: boolean
}

export const newDelivery = (): Delivery => ({
  key: newKey(),
  orderId: null,
  sent: null,
  sentAt: 0,
  isCutShort: false,
})

/** Later ones sort after earlier ones. */
const newKey = () => [Date.now(), ...crypto.getRandomValues(new Uint32Array(3))].join('-')

export interface Delivered {
  orderId: number
  stockWarnings?: StockWarning[] | null
}

/** A slow server answers after a minute; after this time it has lost the request. */
const PATIENCE_MS = 120_000
const AT_ONCE_MS = 5_000

const alike = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/**
 * Stores the order as it is now. Null when the user has to look first. `keep` is called before anything is sent: the
 * program may end before there is an answer.
 */
export async function deliver(
  order: OrderRecord,
  delivery: Delivery,
  keep: () => Promise<void>,
): Promise<Delivered | null> {
  if (delivery.sent && !delivery.orderId) {
    const found = await recognise(delivery)
    if (found === null) return null
    if (found) delivery.orderId = found
  }
  if (delivery.orderId) return change(order, delivery)

  Object.assign(delivery, { sent: order, sentAt: Date.now(), isCutShort: false })
  await keep()
  try {
    const request = { ...order, order_key: delivery.key }
    const { existing, ...reply } = await ask('POST /order', request, { silent: true, timeout: PATIENCE_MS })
    delivery.orderId = reply.orderId
    stored.add(reply.orderId)
    // An earlier try has arrived meanwhile, perhaps with what was typed then.
    return existing ? await change(order, { ...delivery, sent: null }) : reply
  } catch (error) {
    if (!isOutcomeUnknown(error)) delivery.sent = null
    delivery.isCutShort = Date.now() - delivery.sentAt < AT_ONCE_MS
    throw error
  }
}

async function change(order: OrderRecord, delivery: Delivery): Promise<Delivered> {
  const id = delivery.orderId!
  if (alike(order, delivery.sent)) return { orderId: id }
  delivery.sent = null
  const reply = await ask('PUT /order/:id', { id, ...order }, { silent: true, timeout: PATIENCE_MS })
  delivery.sent = order
  return { ...reply, orderId: id }
}

/** Orders of which this page knows who they are: none of them is the one without an answer. */
const stored = new Set<number>()
export const noteStoredOrder = (num: number) => void stored.add(num)

/** The number of the order that was sent and never answered; 0 when it has not arrived, null when the user has to look. */
async function recognise(delivery: Delivery): Promise<number | null> {
  const sent = delivery.sent!
  const day = textOf(sent.orderdate).replaceAll('-', '')
  const { orders } = await ask(
    'GET /orders',
    {
      search: sent.number || sent.phone1 || sent.name,
      ...(day ? { sdate: day, edate: day } : {}),
      page: 1,
      contentsSize: 100,
    },
    { silent: true },
  )
  const own = orders.find((row) => row.order_key === delivery.key)
  if (own) return own.num
  if (await keepsKeys(orders)) return 0

  const found = await findLike(delivery, orders)
  if (found) return found.isCertain ? found.num : askWhether(found)
  if (delivery.isCutShort || Date.now() - delivery.sentAt > PATIENCE_MS) return 0
  throw new StillUnderWay()
}

/** The server may yet store the order: sent again now, it could be there twice. */
export class StillUnderWay extends Error {
  constructor() {
    super('앞서 보낸 주문을 서버가 아직 처리하고 있을 수 있습니다. 1~2분 뒤에 다시 제출해주세요.')
  }
}

/** Whether this server keeps the key of an order. It stands in every row then, empty in orders without one. */
async function keepsKeys(rows: OrderListRow[]): Promise<boolean> {
  const { orders } = rows.length
    ? { orders: rows }
    : await ask('GET /orders', { page: 1, contentsSize: 1 }, { silent: true })
  return orders.some((row) => 'order_key' in row)
}

interface Likeness {
  num: number
  order: StoredOrder
  products: StoredLine[]
  isCertain: boolean
}

/** Clocks differ. */
const CLOCK_SKEW_MS = 120_000
const MOST_LOOKED_AT = 20

/** The newest order that holds what was sent. It is certainly that one when all that was typed stands in it, and it is new. */
async function findLike({ sent, sentAt }: Delivery, rows: OrderListRow[]): Promise<Likeness | null> {
  const likely = rows
    .filter((row) => !stored.has(row.num) && textOf(row.order_name ?? row.name) === sent!.name.trim())
    .sort((one, other) => other.num - one.num)
    .slice(0, MOST_LOOKED_AT)
  for (const { num } of likely) {
    const { order, products } = await ask('GET /orderDetail/:id', { id: num }, { silent: true })
    if (
      linesOf(products) !== linesOf(sent!.products) ||
      !agrees(sent!, order, ['number', 'rental_type', 'member_id'])
    )
      continue
    const createdAt = Date.parse(`${textOf(order.created_at).replace(' ', 'T')}+09:00`)
    const isCertain = createdAt > sentAt - CLOCK_SKEW_MS && agrees(sent!, order)
    return { num, order, products, isCertain }
  }
  return null
}

/** Days may come back with a time, memos with other line ends, numbers as texts, and nothing in several ways. */
function plain(value: unknown): string {
  const text = textOf(value).replace(/\s+/g, ' ')
  return /^\d{4}-\d\d-\d\d/.test(text) ? dayOf(text) : text
}

/** Whether these fields of the stored order, or all that it has, are as they were sent. */
const agrees = (sent: OrderRecord, order: StoredOrder, names = Object.keys(sent)): boolean =>
  names
    .filter((name) => name !== 'products' && name !== 'diabetesClaimInfo' && name in order)
    .every((name) => plain(sent[name as never]) === plain(order[name as never]))

type Line = Pick<StoredLine, 'quantity'> & Partial<Omit<StoredLine, 'id'>> & { id?: unknown }
/** A sent line names its item in `id`, a stored one elsewhere. */
const linesOf = (lines: Line[]): string =>
  lines
    .map((line) =>
      [
        line.product_set_id || line.catalogNum || line.b_product_id || line.product_id || line.id,
        ...[line.quantity, line.buyprice, line.rentprice].map(numberOf),
        [line.options?.bcode ?? []].flat().filter(Boolean).join(),
      ].join(),
    )
    .sort()
    .join(' ')

async function askWhether({ num, order, products }: Likeness): Promise<number | null> {
  const lines = products.map(
    ({ name3, name2, name, quantity }) => `<li>${escapeHtml(name3 || name2 || name)} ${quantity}개</li>`,
  )
  const time = textOf(order.created_at).slice(0, 16)
  const answer = await $dialog.confirm({
    kind: 'question',
    title: '이 주문서가 방금 보낸 것입니까?',
    html:
      '<p>앞서 응답을 받지 못한 주문과 같은 내용의 주문서가 있습니다.</p>' +
      `<p><b>주문번호 ${num}</b> · ${escapeHtml(order.name)} · ${escapeHtml(time || $format.dateString(order.orderdate))}</p>` +
      `<ul>${lines.join('')}</ul>`,
    ok: '네, 이 주문서입니다',
    other: '아니요, 새로 저장',
    cancel: '취소',
    width: '480px',
  })
  return answer === 'ok' ? num : answer === 'other' ? 0 : null
}
