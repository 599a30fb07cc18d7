import type { Item } from '@/core/order/line'
import { isConcentrator } from '@/core/order/oxygen-items'
import { isRental, isSensor, opensDiabetesPanel } from '@/core/order/line-kinds'
import type { RentalType } from '@/core/order/order-record'
import { endOf, oneYearEnd } from '../shared/periods'
import type { OrderDraft } from './order-draft'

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
  if (lines.some(isRental)) {
    if (!client.rental_start || !client.rental_end) {
      const field = client.rental_start ? 'rental_end' : 'rental_start'
      return fault(field, '대여 상품이 포함되어 있습니다. 대여 시작일과 종료일을 입력해주세요.')
    }
    if (client.rental_end < client.rental_start)
      return fault('rental_end', '대여 종료일이 시작일보다 빠릅니다.')
  }
  const isBackwards = (start: string, end: string) => start !== '' && end !== '' && end < start
  if (kind === 'o' && isBackwards(client.oxygen_start, client.oxygen_end))
    return fault('oxygen_end', '산소치료 처방종료일이 시작일보다 빠릅니다.')
  if (kind === 'd') {
    if (isBackwards(client.diabetes_start, client.diabetes_end))
      return fault('diabetes_end', '당뇨 처방종료일이 시작일보다 빠릅니다.')
    if (!info.prescriptionDate && lines.some(({ item }) => opensDiabetesPanel(item)))
      return fault('prescriptionDate', '처방전 발행일을 입력해주세요.')
  }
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
  if (isDiabetes && has(opensDiabetesPanel)) return 'd'
  const isProposed = client.oxygen_end === endOf(oneYearEnd, client.oxygen_start)
  const isOxygen = client.oxygen_first_start !== client.oxygen_start || !isProposed
  return isOxygen && has(isConcentrator) && lines.some(isRental) ? 'o' : null
}
