/*
 * Opens the care card, the order or the rental of a person picked from the customers or the ended
 * rentals. Both paths first ask for the document and then, where an order is needed, for one of
 * the person's orders. Running units and ended orders are brought into the same OrderChoice shape,
 * so one dialog serves both. Screens that can change a rental get a callback that reloads the
 * rental lists.
 */
import { mdiClipboardAccountOutline, mdiFileDocumentOutline, mdiRestore } from '@mdi/js'
import { $dialog, birthDateFromResidentNumber, openScreen } from '@/core'
import { groupBy } from '@/core/group-by'
import type { CareUnit } from '../screens'
import { distinct } from '../texts'
import type { EndedOrder, TerminatedPerson } from './terminated'
import type { CareBoard } from './useCareBoard'
import type { Customer } from './units'

/** Actions of the cards "고객명단" (customers) and "해지자" (ended rentals). */

const CARE = { value: 'care', label: '관리카드', text: '환자관리카드', icon: mdiClipboardAccountOutline }
const ORDER = { value: 'order', label: '주문서', text: '주문서 수정', icon: mdiFileDocumentOutline }
const RENTAL = { value: 'rental', label: '회수등록', text: '대여 회수', icon: mdiRestore }

/**
 * `options` must not be empty, as the first one is preselected.
 */
export function chooseDocument(name: string, options: (typeof CARE)[]): Promise<string | null> {
  const text = `${name}님의 문서를 선택해주세요.`
  return $dialog.choose({ title: '문서 선택', text, options, preset: options[0].value, ok: '선택' })
}

export const openOrder = (board: CareBoard, orderId: number | string) =>
  openScreen('order-detail', { orderId, onOrderUpdated: () => void board.reloadRentals() })

/** A collection there moves the patient to another list. */
const openRental = (board: CareBoard, orderId: number) =>
  openScreen('rental-detail', {
    orderId,
    onOrderUpdated: board.reloadRentals,
    onRentalStatusUpdated: board.reloadRentals,
  })

const showMissingOrder = (...who: string[]) =>
  $dialog.alert('warning', '주문서 없음', `연결된 주문서를 찾을 수 없습니다. (${who.join(' / ')})`)

/**
 * The helper's dots become dashes, the form in which the care card is given the date.
 */
const birthDate = (number: string) => birthDateFromResidentNumber(number).replaceAll('.', '-')

/**
 * One order as offered in the dialog; the texts are for display, and `orderId` is the result.
 */
interface OrderChoice {
  orderId: number
  rentalType: string
  oxyName: string
  oxyNumber: string
  days: string
}
/** Asks which of several orders to open. Null if the user cancels. */
async function pickOrder(name: string, orders: readonly OrderChoice[]): Promise<number | null> {
  // A single order is opened without asking. The list must not be empty, because the dialog
  // preselects the first option.
  if (orders.length === 1) return orders[0].orderId
  const options = orders.map(({ orderId, rentalType, oxyName, oxyNumber, days }) => ({
    value: String(orderId),
    label: `${rentalType || '-'} · ${oxyName || '-'}`,
    text: `${oxyNumber || '-'}\n${days}`,
    icon: mdiFileDocumentOutline,
  }))
  const text = `${name}님의 주문서가 ${orders.length}건 있습니다. 열 주문서를 선택해주세요.`
  const chosen = await $dialog.choose({
    title: '주문서 선택',
    text,
    options,
    preset: options[0].value,
    ok: '선택',
  })
  // The dialog works with string values, so the id is turned back into a number. Null is kept
  // apart, since Number(null) would give 0.
  return chosen === null ? null : Number(chosen)
}

/**
 * Sums up the units of one order. A home unit H-1 and a portable M-1 give "동시접수" and "H-1, M-1";
 * two home units stay "가정용".
 */
function runningOrder(orderId: number, units: readonly CareUnit[]): OrderChoice {
  // The first unit's days stand for the whole order, so `units` needs at least one entry.
  const [{ startDate, endDate }] = units
  const kinds = distinct(units.map(({ type }) => (type === 'portable' ? '휴대용' : '가정용')))
  return {
    orderId,
    rentalType: kinds.length > 1 ? '동시접수' : kinds[0],
    oxyName: distinct(units.map(({ productName }) => productName)).join(', '),
    oxyNumber: distinct(units.map(({ number }) => number)).join(', '),
    days: `대여 ${startDate || '-'} ~ ${endDate || '-'}`,
  }
}

export async function openCustomer(board: CareBoard, customer: Customer): Promise<void> {
  const { name, units, oxyNumber } = customer
  const choice = await chooseDocument(name, [CARE, ORDER, RENTAL])
  if (!choice) return
  if (choice === 'care') {
    const patient = {
      patientName: name,
      birthDate: birthDate(customer.residentNumber),
      phone: customer.phone,
    }
    return void (await openScreen('care-card', { patient, units }))
  }
  // Units without an order id are dropped here, as there is nothing to open for them. If no unit
  // has one, the warning below appears.
  const orders = [...groupBy(units, ({ orderId }) => orderId)].flatMap(([orderId, own]) =>
    orderId ? runningOrder(orderId, own) : [],
  )
  if (!orders.length) return showMissingOrder(name || '알수없음', oxyNumber || '-')
  const orderId = await pickOrder(name, orders)
  if (orderId) await (choice === 'order' ? openOrder : openRental)(board, orderId)
}

const endedOrder = ({ regDate, expDate, ...order }: EndedOrder): OrderChoice => ({
  ...order,
  days: `주문 ${regDate || '-'} · 회수 ${expDate || '-'}`,
})

export async function openTerminated(board: CareBoard, person: TerminatedPerson): Promise<void> {
  const choice = await chooseDocument(person.name, [CARE, { ...ORDER, text: '대여 주문서' }])
  // The order is asked for even when the care card was chosen, because that screen is opened by
  // order id here. Cancelling either dialog ends the function.
  const orderId = choice && (await pickOrder(person.name, person.orders.map(endedOrder)))
  if (!orderId) return
  // An ended order opens in the rental screen, unlike the same choice for a current customer.
  if (choice === 'order') return void (await openRental(board, orderId))
  await openScreen('care-card', {
    patient: { patientName: person.name, birthDate: birthDate(person.ssn), phone: person.rawPhone },
    orderId,
  })
}
