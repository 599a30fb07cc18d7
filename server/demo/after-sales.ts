/*
 * Plays out what follows a sale in the demo data: goods that come back, devices that need repair,
 * and notes between colleagues. Each event goes through `ask`, which runs the route that a screen
 * would call, and the id it produces is then looked up in the records. Chance decides at once
 * which orders are affected, but returns and repairs wait in the timeline and check the order
 * again when their day comes.
 */
import type { Row } from '../engine'
import { orderKind } from '../effects'
import { ask, workingTime, type Company } from './company'
import { dayAfter } from './days'

/** `returnType`: 0 wrong item, 1 damaged in transit, 3 defective, 4 no longer wanted. */
const returnReasons: [type: number, note: string][] = [
  [0, '주문한 색상과 다른 색상이 배송됨'],
  [1, '배송 중 포장과 모서리 파손'],
  [3, '버튼이 눌리지 않음'],
  [4, '사이즈가 맞지 않음'],
  [4, '중복 구매로 사용 전 반품'],
]
const faults = [
  '바퀴에서 소음이 나고 한쪽으로 쏠림',
  '전원이 켜지지 않음',
  '브레이크가 헐거움',
  '리모컨 작동 불량',
  '공기가 새어 매트리스가 꺼짐',
]
const notes = [
  ['방문 일정 확인', '보호자와 통화가 안 됩니다. 방문 전에 다시 한번 연락 부탁드립니다.'],
  ['처방전 재확인 필요', '처방전 발행일과 구입일이 맞는지 확인해 주세요.'],
  ['재고 확인', '같은 색상 재고가 없어 다른 색으로 안내드렸습니다. 승인 부탁드립니다.'],
  ['수납 확인 요청', '입금자명이 다릅니다. 고객 보호자 이름인지 확인해 주세요.'],
]

/** Order lines from the own stock. Goods from a supplier's shop are returned to the shop. */
export const ownLines = ({ scope }: Company, { num }: Row): Row[] =>
  scope.records
    .list('order_lines', { order_id: num, quantity: { from: 1 } })
    .filter(({ b_product_id }) => b_product_id)

/**
 * An empty `name` falls back to `name1`, and an empty `name2` to `name3`, because `||` also skips
 * empty strings.
 */
const namesOf = ({ code, name, name1, name2, name3, name4 }: Row) => ({
  code,
  name: name || name1,
  name1,
  name2: name2 || name3,
  name3,
  name4,
})

/**
 * The quantity is negated, so a line of 2 pieces comes back as -2. A reason is drawn at random
 * only if the caller passes none.
 */
export function requestReturn(
  company: Company,
  order: Row,
  lines: Row[],
  reason = company.random.pick(returnReasons),
) {
  const { name, number, phone1, address, addressnum, addressdetail, manager, orderdate, delivery_method } =
    order
  const [returnType, returnRequestNote] = reason
  ask(company, 'POST /registerReturnOrders', {
    originalOrderId: order.num,
    returnStatus: 0,
    returnType,
    returnRequestNote,
    order_info: {
      orderdate,
      name,
      number,
      phone1,
      addressnum,
      address,
      addressdetail,
      manager,
      delivery_method,
      status: 1,
    },
    return_products: lines.map((line) => ({
      id: line.b_product_id,
      ...namesOf(line),
      quantity: -line.quantity,
      piece_quantity: 0,
      buyprice: line.buyprice ?? 0,
      rentprice: line.rentprice ?? 0,
      options: line.options,
      selected_target: line.selected_target,
    })),
  })
}

export function requestRepair(
  company: Company,
  order: Row,
  line: Row,
  note = company.random.pick(faults),
): void {
  // Lines without a `bcode` in their options send an empty string; of several, the first is used.
  const bcode = line.options?.bcode?.[0] ?? ''
  ask(company, 'POST /registerAsOrders', {
    orderId: order.num,
    asRequestNote: note,
    products: [
      {
        id: line.b_product_id,
        ...namesOf(line),
        bcode,
        quantity: 1,
        as_reason: note,
        buyprice: line.buyprice ?? 0,
        rentprice: line.rentprice ?? 0,
        options: { bcode },
        selected_target: line.selected_target,
      },
    ],
  })
}

/** Schedules returns, repairs and notes between colleagues, each with its later steps. */
export function scheduleAfterSales(company: Company, order: Row): void {
  const { scope, random, timeline } = company
  const { records } = scope
  // Reads the order anew, since it may have been deleted, cancelled or returned between scheduling
  // and the day of the step.
  const isOpen = () => {
    const { deleted_at, is_canceled, return_date } = records.get('orders', order.num)!
    return !deleted_at && !is_canceled && !return_date
  }
  const at = (days: number) => `${dayAfter(order.orderdate, days)} ${workingTime(random)}`

  if (orderKind(order) === 'normal' && random.isTrue(0.07)) {
    const start = random.between(3, 12)
    timeline.schedule(at(start), () => {
      const lines = ownLines(company, order)
      if (!isOpen() || !lines.length) return
      requestReturn(company, order, lines.slice(0, 1))
      const { return_id: returnOrderId } = records.first('sale_returns', { original_order_id: order.num })!
      // The steps are scheduled from in here because the id exists only after the request. With a
      // start on day 5 they follow on days 7, 9, 11 and 13.
      for (const returnStatus of [1, 2, 3, 4]) {
        const step = () => ask(company, 'POST /changeReturnOrderStatus', { returnOrderId, returnStatus })
        timeline.schedule(at(start + returnStatus * 2), step)
      }
    })
  }

  // `device` is the first own line with a price of 200,000 or more, and undefined if the order has
  // none.
  const [device] = ownLines(company, order).filter(({ price }) => price >= 200_000)
  if (device && random.isTrue(0.16)) {
    const start = random.between(20, 200)
    timeline.schedule(at(start), () => {
      if (!isOpen()) return
      requestRepair(company, order, device)
      const { as_id: asOrderId } = records.first('after_service_orders', { order_id: order.num })!
      // Three days lie between the steps: a repair requested on day 20 moves on days 23, 26, 29
      // and 32.
      for (const asStatus of [1, 2, 3, 4]) {
        timeline.schedule(at(start + asStatus * 3), () =>
          ask(company, 'PUT /updateAsStatus', { asOrderId, asStatus }),
        )
      }
    })
  }

  // Unlike the others, the note is sent right away, so it needs a memo that already exists; only
  // its reading is scheduled.
  const memo = records.first('order_memos', { order_id: order.num })
  if (memo && random.isTrue(0.12)) {
    const [title, content] = random.pick(notes)
    const manager = random.pick(company.staff)
    ask(company, 'POST /createFeedback', { orderId: order.num, commentId: memo.num, manager, title, content })
    const { id } = records.first('order_feedbacks', { comment_id: memo.num })!
    timeline.schedule(at(random.between(1, 20)), () =>
      ask(company, 'PUT /updateFeedback/:id', { id, readStatus: 1 }),
    )
  }
}
