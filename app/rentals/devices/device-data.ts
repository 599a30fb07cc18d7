import type { OxygenDevice } from '@bridge/server'
import { dayOf } from '@/core/text/days'
import { isOut, SHOP, unitKind } from '@/core/device'

/** Editable data of a device. Days are "YYYY-MM-DD", "" for none. */
export interface DeviceFields {
  /** "0" in stock, "1" rented. */
  status: '0' | '1'
  /** "0" portable, "1" at home. */
  kind: '0' | '1'
  oxygenStart: string
  rentalStart: string
  rentalEnd: string
}

/** Labels of the fields, and texts of their codes. */
export const FIELD_TEXTS: Record<keyof DeviceFields, { label: string; values?: Record<string, string> }> = {
  status: { label: '상태', values: { 0: '대여가능', 1: '대여중' } },
  kind: { label: '구분', values: { 0: '휴대용', 1: '가정용' } },
  oxygenStart: { label: '산소치료 시작일' },
  rentalStart: { label: '대여 시작일' },
  rentalEnd: { label: '대여 종료일' },
}

export const deviceFields = (device: OxygenDevice): DeviceFields => ({
  status: isOut(device) ? '1' : '0',
  kind: unitKind(device) === '휴대용' ? '0' : '1',
  oxygenStart: dayOf(device.oxygen_start),
  rentalStart: dayOf(device.oxy_rental_start),
  rentalEnd: dayOf(device.oxy_rental_end),
})

/** The first error, or "". */
export function deviceFault(
  { oxy_number, oxy_name }: OxygenDevice,
  { status, rentalStart, rentalEnd }: DeviceFields,
): string {
  if (!oxy_number || !oxy_name) return '관리번호와 제품명은 필수 입력항목입니다.'
  if (status !== '1') return ''
  if (!rentalStart || !rentalEnd) return '대여중 상태일 경우 대여기간을 입력해주세요.'
  return rentalEnd < rentalStart ? '대여 종료일이 시작일보다 빠릅니다.' : ''
}

/** A collected device loses its renter and period, never its kind. */
export function sentDevice(device: OxygenDevice, fields: DeviceFields) {
  const { num, oxy_number, oxy_name, oxy_rental_name } = device
  const isShop = oxy_rental_name === SHOP
  const isFree = fields.status === '0' || isShop
  return {
    num,
    oxy_number,
    oxy_name,
    oxy_status: fields.status,
    oxy_rental_type: fields.kind,
    oxy_rental_name: isFree && !isShop ? null : (oxy_rental_name ?? ''),
    oxy_valid_start_date: dayOf(device.oxy_valid_start_date) || null,
    oxy_rental_start: isFree ? null : fields.rentalStart,
    oxy_rental_end: isFree ? null : fields.rentalEnd,
  }
}
