/*
 * Tells what keeps a draft from being sent as an order of a given kind, and which kind would store
 * its prescription. Both answers are computed from the lines and the customer's fields and change
 * nothing in the draft.
 */
import type { Item } from '@/core/order/line'
import { hasConcentrator } from '@/core/order/oxygen-items'
import { isRental, isSensor, opensDiabetesPanel } from '@/core/order/line-kinds'
import type { RentalType } from '@/core/order/order-record'
import {
  backwardsText,
  endOf,
  endsBeforeStart,
  missingRentalDays,
  oneYearEnd,
  PERIODS,
} from '../shared/periods'
import type { OrderDraft } from './order-draft'

/**
 * Typed as a `Record` so that a new kind does not compile without a label.
 */
export const ORDER_BUTTONS: Record<RentalType, string> = {
  '': '일반 주문',
  o: '산소발생기 주문',
  d: '당뇨소모성재료 주문',
  a: '보장구 주문',
}

export interface Fault {
  text: string
  field: 'rental_start' | 'rental_end' | 'oxygen_end' | 'diabetes_end' | 'prescriptionDate'
  /** The kind of order that it prevents. */
  kind: RentalType
}

/** The first missing or invalid input for an order of this kind. */
export function faultOf(draft: OrderDraft, kind: RentalType): Fault | null {
  const { client_data_obj: client, store_products: lines, diabetesClaimInfo: info } = draft
  const fault = (field: Fault['field'], text: string): Fault => ({ field, text, kind })
  const isRented = lines.some(isRental)
  // Comes before the check for backwards periods, which needs both days. Without a rented line,
  // the proposed rental days do not matter.
  const [missing] = isRented ? missingRentalDays(client) : []
  if (missing) return fault(missing, '대여 상품이 포함되어 있습니다. 대여 시작일과 종료일을 입력해주세요.')
  const periods = { rental: isRented, oxygen: kind === 'o', diabetes: kind === 'd' }
  // Oxygen and diabetes days are checked for their own kind alone, since other kinds send null for
  // them.
  const backwards = PERIODS.find((period) => periods[period] && endsBeforeStart(client, period))
  if (backwards) return fault(`${backwards}_end`, backwardsText(backwards))
  if (kind === 'd' && !info.prescriptionDate && lines.some(({ item }) => opensDiabetesPanel(item)))
    return fault('prescriptionDate', '처방전 발행일을 입력해주세요.')
  return null
}

/** The only kind of order that stores the entered prescription; null if none was entered. */
export function kindOfPrescription(draft: OrderDraft): RentalType | null {
  const { client_data_obj: client, store_products: lines, diabetesClaimInfo: info } = draft
  const has = (test: (item: Item) => boolean) => lines.some(({ item }) => test(item))
  const { prescriptionDate, diseaseCode, doctorLicense, specialistLicense } = info
  // A sensor sets the type automatically.
  const isChosen = info.diabetesType !== '' && !has(isSensor)
  const isDiabetes =
    isChosen || [prescriptionDate, diseaseCode, doctorLicense, specialistLicense].some(Boolean)
  // Comes first, so diabetes wins if both prescriptions were entered.
  if (isDiabetes && has(opensDiabetesPanel)) return 'd'
  // Days as proposed do not count as input. With both starts on 2024-03-15, an end of 2025-03-14
  // is the proposal; 2025-02-28 means that someone entered a period.
  const isProposed = client.oxygen_end === endOf(oneYearEnd, client.oxygen_start)
  const isOxygen = client.oxygen_first_start !== client.oxygen_start || !isProposed
  return isOxygen && hasConcentrator(lines) ? 'o' : null
}
