import { timeText, type Records, type Row, type Scope } from '../engine'

/** An oxygen unit is known by its barcode, the `oxy_number` of device, history, schedules and order lines. */
export function unitOf(records: Records, number: unknown): Row | undefined {
  return records.first('oxygen_devices', { oxy_number: String(number ?? '') })
}

export interface Renting {
  order: Row
  rental?: number | null
  /** 1 insured, 2 not insured, 3 basic recipient, 4 near poor. */
  billing?: 1 | 2 | 3 | 4
}

/** Rents a unit out to an order's customer, or (`null`) puts it back into the store. */
export function setUnitState(records: Records, number: unknown, renting: Renting | null): Row | undefined {
  const unit = unitOf(records, number)
  if (!unit) return undefined
  const order = renting?.order
  return records.change('oxygen_devices', unit.num, {
    oxy_status: order ? '1' : '0',
    oxy_rental_name: order ? order.name : '매장',
    oxy_rental_status: order ? String(renting.billing ?? 1) : '0',
    oxy_rental_start: order?.rental_start ?? order?.oxygen_start ?? null,
    oxy_rental_end: order?.rental_end ?? order?.oxygen_end ?? null,
    order_id: order?.num ?? null,
    rental_id: order ? (renting.rental ?? order.rental_id ?? null) : null,
  })
}

export type DeviceEvent = '대여' | '회수' | '교체' | '청구' | '점검' | '중지' | '재개' | '해제' | '등록'

/** Writes an event into a unit's history. */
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
