import type { Row } from '../engine'
import { collect } from '../orders/collection'
import { cancelOrder, placeOrder, trashOrder } from '../orders/order'
import { scheduleAfterSales } from './after-sales'
import { timeToday, workingTime, type Company } from './company'
import type { Customer } from './clients'
import { dayAfter } from './days'
import { addMemos } from './memos'
import { scheduleOrderDocuments } from './order-documents'
import { addPayments } from './payments'

/** An order without its customer. */
export interface OrderPlan {
  fields: Row
  /** Called on the day of the order, so that the lines match the stock of that day. */
  lines: () => Row[]
  /** Rented goods may be collected later. */
  isRental?: boolean
  /** Screens need this order, so it is never cancelled, deleted or collected. */
  isCertain?: boolean
  /** Called with the stored order, to schedule what follows. */
  then?: (order: Row) => void
}

const requests = [
  '문 앞에 놓아주세요',
  '도착 30분 전에 연락 부탁드립니다',
  '경비실에 맡겨주세요',
  '오후 2시 이후 방문',
  '부재 시 보호자에게 전화',
]
const endings = ['요양병원 입원', '사망', '증상 호전', '시설 입소', '이사', '다른 제품으로 변경']

/** The line of an item as the order form sends it. */
export function lineOf(item: Row, { quantity = 1, rent = false, barcode = item.bcode } = {}): Row {
  const each = (value: string) => Array(quantity).fill(value)
  const first = (list: string) => String(list ?? '').split(',')[0]
  return {
    id: item.num,
    quantity,
    selected_target: rent ? '대여' : '구입',
    buyprice: rent ? null : item.price,
    rentprice: rent ? item.price2 : null,
    price: item.price,
    options: {
      bcode: each(barcode),
      color: each(first(item.color)),
      size: each(first(item.size)),
      note: each(''),
      icode: each(item.icode || null),
    },
  }
}

/** Orders contain the fields of their customer. */
function customerFields({ random, institutions }: Company, { client, need }: Customer): Row {
  return {
    name: client.name,
    name_tag: client.name_tag ?? '',
    number: client.number,
    ...(/^\d/.test(client.number) && { resident: client.number }),
    email: client.phone1.endsWith('7') ? `c${client.phone1.slice(-4)}@example.com` : '',
    phone1: client.phone1,
    phone2: client.phone2,
    addressnum: client.address_num,
    address: client.address,
    addressdetail: client.address_detail,
    guardname: client.guard_name,
    guardtarget: client.guard_target,
    manager: client.manager,
    centername: random.isTrue(need === 'care' ? 0.7 : 0.2) ? random.pick(institutions) : '',
  }
}

/** Weights of `delivery_method`: 1 pickup, 2 parcel, 3 logistics, 4 disinfection company, 5 supplier. */
const methods: Record<Customer['need'], Record<string, number>> = {
  oxygen: { 1: 8, 4: 2 },
  diabetes: { 2: 8, 1: 2 },
  assistive: { 1: 5, 5: 3, 2: 2 },
  care: { 1: 4, 2: 2, 3: 3, 4: 1 },
  sale: { 2: 6, 1: 3, 5: 1 },
}

/** Schedules an order. Its later events are scheduled when it is placed. */
export function scheduleOrder(company: Company, customer: Customer, day: string, plan: OrderPlan): void {
  const { scope, random, timeline } = company
  const moment = day === timeline.today ? timeToday(random, timeline.now) : `${day} ${workingTime(random)}`
  const delivery_method = Number(plan.fields.delivery_method ?? random.weighted(methods[customer.need]))
  // Most orders are delivered at once, some on a later day. Goods picked up at the store count as delivered.
  const wait = random.isTrue(0.2) ? random.between(3, 12) : random.between(0, 2)
  const isFetched = delivery_method === 1 && !wait
  const delivery_date = dayAfter(day, wait)
  const fields = {
    ...customerFields(company, customer),
    orderdate: day,
    delivery_method,
    delivery_date,
    delivery_time: random.between(0, 1),
    delivery_status: isFetched ? 1 : 2,
    payment: random.weighted({ 카드: 45, 현금: 35, 가상계좌: 15, 기타: 5 }),
    delivery_request: random.isTrue(0.25) ? random.pick(requests) : null,
    ...(delivery_method === 3 && {
      logistics_order_number: `L${day.replaceAll('-', '').slice(2)}${random.digits(4)}`,
    }),
    ...plan.fields,
  }
  timeline.schedule(moment, () => {
    const { order } = placeOrder(scope, fields, plan.lines())
    addMemos(company, order)
    plan.then?.(order)
    addPayments(company, order, customer)
    scheduleOrderDocuments(company, order)
    scheduleAfterSales(company, order)
    scheduleDelivery(company, order, { ...plan, wait, isFetched })
  })
}

const cancelReasons = ['고객 변심', '중복 주문', '품절', '보호자 요청']

/** Schedules the delivery. Some orders are cancelled or deleted instead, some rented devices are collected later. */
function scheduleDelivery(
  { scope, random, timeline }: Company,
  { num, orderdate, manager }: Row,
  { wait, isFetched, isRental, isCertain }: OrderPlan & { wait: number; isFetched: boolean },
): void {
  const { records } = scope
  const follow = (days: number, hour: string, work: () => void) =>
    timeline.schedule(`${dayAfter(orderdate, days)} ${hour}`, work)
  const setDelivery = (delivery_status: number) => () =>
    void (records.get('orders', num)!.is_canceled || records.change('orders', num, { delivery_status }))
  const reason = random.pick(cancelReasons)
  const mayEnd = !isRental && !isCertain
  if (mayEnd && random.isTrue(0.03)) {
    follow(1, '09:10:00', () => cancelOrder(scope, num, { reason, manager }))
    return
  }
  if (mayEnd && random.isTrue(0.012)) {
    follow(2, '18:00:00', () => trashOrder(scope, num))
    return
  }
  if (!isFetched) {
    follow(wait, '18:10:00', setDelivery(5))
    follow(wait + random.between(1, 3), '16:00:00', setDelivery(1))
  }
  if (!isRental || isCertain || !random.isTrue(0.2)) return
  const stay = random.between(50, 240)
  const about = { returnReason: random.pick(endings), returnManager: manager }
  follow(stay - 4, '11:00:00', setDelivery(3))
  follow(stay, '15:00:00', () => {
    const lines = records.list('order_lines', { order_id: num, quantity: { from: 1 } })
    if (lines.length) collect(scope, records.get('orders', num)!, lines, about)
  })
}
