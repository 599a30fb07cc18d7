import type { Row } from '../engine'
import { orderKind } from '../effects'
import { ask, type Company } from './company'
import { dayAfter } from './diary'

const returnReasons = ['사이즈가 맞지 않음', '색상 불만족', '중복 구매', '사용 전 반품 요청', '포장 파손']
const faults = [
  '바퀴 소음',
  '전원이 켜지지 않음',
  '브레이크 헐거움',
  '리모컨 작동 불량',
  '공기가 새는 것 같음',
]
const notes = [
  ['방문 일정 확인', '보호자와 통화가 안 됩니다. 방문 전에 다시 한번 연락 부탁드립니다.'],
  ['처방전 재확인 필요', '처방전 발행일과 구입일이 맞는지 확인해 주세요.'],
  ['재고 확인', '같은 색상 재고가 없어 다른 색으로 안내드렸습니다. 승인 부탁드립니다.'],
  ['수납 확인 요청', '입금자명이 다릅니다. 고객 보호자 이름인지 확인해 주세요.'],
]

/** Goods that come back, devices that need repair, and remarks between colleagues; each goes its steps in time. */
export function noteAfterSales(company: Company, order: Row): void {
  const { scope, chance, diary } = company
  const { records } = scope
  const isOpen = () => {
    const { deleted_at, is_canceled, return_date } = records.get('orders', order.num)!
    return !deleted_at && !is_canceled && !return_date
  }
  // What a shop delivered goes back to the shop.
  const line = records.list('order_lines', { order_id: order.num }).find(({ b_product_id }) => b_product_id)
  if (!line) return
  const products = [{ id: line.b_product_id, quantity: 1, selected: true }]
  const from = (days: number) => dayAfter(order.orderdate, days)

  if (orderKind(order) === 'normal' && chance.isTrue(0.07)) {
    const start = chance.between(3, 12)
    const fields = { returnType: chance.between(0, 1), returnRequestNote: chance.pick(returnReasons) }
    diary.note(`${from(start)} 10:20:00`, () => {
      if (!isOpen()) return
      ask(company, 'POST /registerReturnOrders', {
        ...fields,
        originalOrderId: order.num,
        returnProducts: products,
      })
      const { return_id: returnOrderId } = records.first('sale_returns', { original_order_id: order.num })!
      for (const returnStatus of [1, 2, 3, 4]) {
        diary.note(`${from(start + returnStatus * 2)} 14:00:00`, () => {
          ask(company, 'POST /changeReturnOrderStatus', { returnOrderId, returnStatus })
        })
      }
    })
  }

  if (line.price >= 200_000 && chance.isTrue(0.16)) {
    const start = chance.between(20, 200)
    const asRequestNote = chance.pick(faults)
    diary.note(`${from(start)} 11:40:00`, () => {
      if (!isOpen()) return
      ask(company, 'POST /registerAsOrders', { orderId: order.num, asRequestNote, products })
      const { as_id: asOrderId } = records.first('after_service_orders', { order_id: order.num })!
      for (const asStatus of [1, 2, 3, 4]) {
        diary.note(`${from(start + asStatus * 3)} 15:10:00`, () => {
          ask(company, 'PUT /updateAsStatus', { asOrderId, asStatus })
        })
      }
    })
  }

  const memo = records.first('order_memos', { order_id: order.num })
  if (memo && chance.isTrue(0.12)) {
    const [title, content] = chance.pick(notes)
    const feedback = {
      orderId: order.num,
      commentId: memo.num,
      manager: chance.pick(company.staff),
      title,
      content,
    }
    ask(company, 'POST /createFeedback', feedback)
    const { id } = records.first('order_feedbacks', { comment_id: memo.num })!
    diary.note(`${from(chance.between(1, 20))} 17:00:00`, () => {
      ask(company, 'PUT /updateFeedback/:id', { id, readStatus: 1 })
    })
  }
}
