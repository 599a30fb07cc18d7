import { refuse, timeText, type Records, type Row, type Scope } from '../engine'
import { clientOf } from './clients'
import { changeItem } from './stock'

/** `oxy_rental_name` of a unit that is not rented. */
const SHOP = '매장'

/** Finds an oxygen unit by its barcode, which is the `oxy_number` of units, histories and schedules. */
export function unitOf(records: Records, number: unknown): Row | undefined {
  return records.first('oxygen_devices', { oxy_number: String(number ?? '') })
}

export function isRented(unit: Row): boolean {
  return String(unit.oxy_status) === '1' && ![SHOP, '', null].includes(unit.oxy_rental_name ?? null)
}

/** Who pays: 1 the insurer, 2 the customer, 3 and 4 the insurer for basic recipients and for the near poor. */
function billingOf(records: Records, order: Row): string {
  if (order.rental_type !== 'o') return '2'
  const qualification = clientOf(records, order)?.sub_type
  return qualification === '기초' ? '3' : qualification === '차상위' ? '4' : '1'
}

/** Rents a unit to the customer of an order; `null` returns it to the store. */
export function setUnitState(records: Records, number: unknown, order: Row | null): Row | undefined {
  const unit = unitOf(records, number)
  if (!unit) return undefined
  return records.change('oxygen_devices', unit.num, {
    oxy_status: order ? '1' : '0',
    oxy_rental_name: order ? order.name : SHOP,
    oxy_rental_status: order ? billingOf(records, order) : '0',
    oxy_rental_start: order?.rental_start ?? order?.oxygen_start ?? null,
    oxy_rental_end: order?.rental_end ?? order?.oxygen_end ?? null,
    order_id: order?.num ?? null,
    rental_id: order?.rental_id ?? null,
  })
}

/** The order screens parse this sentence: keep the positions of number, renter and period. */
export function rentedSentence({
  oxy_number,
  oxy_rental_name,
  oxy_rental_start,
  oxy_rental_end,
}: Row): string {
  const period = oxy_rental_start ? ` (대여기간: ${oxy_rental_start} ~ ${oxy_rental_end ?? ''})` : ''
  return `산소발생기(${oxy_number})는 이미 ${oxy_rental_name}님이 대여 중입니다.${period}`
}

export type DeviceEvent = '대여' | '회수' | '교체' | '청구' | '점검' | '중지' | '재개' | '해제' | '등록'

export function addHistory(
  { records }: Pick<Scope, 'records'>,
  number: unknown,
  event: DeviceEvent,
  about: { customer?: string; rental?: number | null; notes?: string; day?: string } = {},
): Row {
  return records.add('oxygen_history', {
    oxy_number: String(number),
    rental_id: about.rental ?? null,
    history_type: event,
    category: '',
    customer_name: about.customer ?? '',
    notes: about.notes ?? '',
    created_at: about.day ?? timeText(),
  })
}

/**
 * A concentrator is both a unit with a history and a stock item. Adds the missing records and returns which are new.
 */
export function registerUnit(
  scope: Scope,
  { number, name, kind, ...fields }: { number: string; name: string; kind: '가정용' | '휴대용' } & Row,
): { unit: boolean; item: boolean } {
  const { records } = scope
  const unit = !unitOf(records, number)
  if (unit) {
    records.add('oxygen_devices', {
      oxy_number: number,
      oxy_name: name,
      oxy_rental_type: kind === '휴대용' ? '0' : '1',
      oxy_valid_start_date: timeText().slice(0, 10),
      ...fields,
    })
    addHistory(scope, number, '등록')
  }
  const item = !records.first('stock_items', { bcode: number })
  if (item) {
    const { num } = records.add('stock_items', {
      name0: '호흡(석션용품)',
      name1: '산소발생기',
      name2: kind,
      name3: name,
      bcode: number,
      target: '대여',
      price2: kind === '휴대용' ? 200_000 : 120_000,
    })
    changeItem(scope, num, { quantity: 1 }, { reason: '산소발생기 등록' }, true)
  }
  return { unit, item }
}

/** Deletes both records of a concentrator, unless it is rented. */
export function removeUnit({ records, files }: Scope, number: unknown): void {
  const unit = unitOf(records, number)
  if (!unit) return
  if (isRented(unit)) refuse(409, `${unit.oxy_rental_name}님이 대여 중인 산소발생기는 삭제할 수 없습니다.`)
  records.remove('oxygen_devices', { num: unit.num })
  const item = records.first('stock_items', { bcode: unit.oxy_number })
  if (!item) return
  records.remove('stock_items', { num: item.num })
  files.removeAll('product', item.num)
}
