/*
 * Finds out whether a concentrator is rented out before it is ordered, and lets the user register
 * its return from the warning. The shared map of units answers the synchronous questions of the
 * list, while checkOxygenRental asks the server each time, because the map can be old. If the user
 * chooses to stop the rental, control passes through registerReturn, the form and stop to
 * showStopped, which reloads the map.
 */
import type { OxygenDevice, OxygenHistoryEntry } from '@bridge/server'
import { shallowRef } from 'vue'
import { $dialog, $toast, ask, escapeHtml, isOut, isRentedOut, showFailure } from '@/core'
import type { ReturnFacts } from '../../shared/return-fields'
import type { Item } from '@/core/order/line'
import { wordsOf } from '@/core/order/line-kinds'
import { fetchStaffNames } from '@/core/order/staff'
import { rentedHtml, unitNumberOf } from './rented-unit'
import ReturnForm from './ReturnForm.vue'
import type { StockRow } from './stock-row'

type Returned = ReturnFacts & { devices: OxygenDevice[] }

const STOP_FAILED = '회수등록 및 대여 중지 처리 중 오류가 발생했습니다.'
const bold = (text: unknown) => `<b>${escapeHtml(text)}</b>`

const fetchUnits = async (search?: string): Promise<OxygenDevice[]> =>
  (await ask('GET /getOxygenList', { search }, { silent: true })).data

async function fetchHistory(oxy_number: string): Promise<OxygenHistoryEntry[]> {
  try {
    const { data } = await ask('GET /getOxygenHistory', { oxy_number }, { silent: true })
    // Repeated entries are merged by num. The Map keeps the position of the first and the content
    // of the last.
    return [...new Map(data.map((entry) => [entry.num, entry])).values()]
  } catch {
    // The history only adds detail to the warning, so a failure here must not suppress the warning
    // itself.
    return []
  }
}

/** Whether the item can be a concentrator. The list of units, which the check reads, says whether it is. */
export const isRespiratoryItem = (item: Item): boolean => /산소\s*발생기|호흡\(석션용품\)/.test(wordsOf(item))

/** A concentrator in stock is one physical unit, so it cannot be ordered while it is rented out. */
export function useRentalCheck() {
  /** The company's units by their number. */
  const oxygenRentalMap = shallowRef(new Map<string, OxygenDevice>())
  // Requested once at setup and awaited only when the return form opens.
  const staff = fetchStaffNames()

  function keepUnits(units: OxygenDevice[]) {
    // Units without a number would all share the empty key, and a row without a number would then
    // match one of them.
    const numbered = units.filter(({ oxy_number }) => String(oxy_number ?? '').trim())
    // The map is replaced, not changed, because a shallowRef reacts only to assignment. Numbers
    // are trimmed here and in checkOxygenRental, so that both compare alike.
    oxygenRentalMap.value = new Map(numbered.map((unit) => [String(unit.oxy_number).trim(), unit]))
  }
  /** After a failure, the list keeps its marks. */
  const loadOxygenRentalMap = () => fetchUnits().then(keepUnits, () => {})

  const isUnit = (row: StockRow) => oxygenRentalMap.value.has(unitNumberOf(row))
  function isOxygenAlreadyRented(row: StockRow): boolean {
    const unit = oxygenRentalMap.value.get(unitNumberOf(row))
    // A number that is not in the map counts as not rented.
    return unit !== undefined && isRentedOut(unit)
  }

  /** Whether the unit can be ordered, according to the server's current data. */
  async function checkOxygenRental(row: StockRow): Promise<boolean> {
    const number = unitNumberOf(row)
    // Without a unit number there is nothing to look up, so the pick may go on.
    if (!number) return true
    let unit: OxygenDevice | undefined
    try {
      unit = (await fetchUnits(number)).find(({ oxy_number }) => String(oxy_number).trim() === number)
    } catch {
      // A failed request does not block the order. The message asks the user to check the unit by
      // hand.
      $toast.warning('대여 여부를 확인하지 못했습니다.', '이미 대여 중인 산소발생기인지 직접 확인해주세요.')
      return true
    }
    if (!unit || !isRentedOut(unit)) return true

    const history = await fetchHistory(unit.oxy_number)
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '이미 대여 중인 산소발생기',
      html: rentedHtml(unit, history),
      ok: '확인',
      cancel: '',
      other: '대여 중지',
      danger: 'other',
      width: history.length ? '600px' : '500px',
    })
    if (answer === 'other') await registerReturn(unit, row)
    // Refused even after a successful return, so the user has to pick the item again.
    return false
  }

  /** Reloads the rented units of one rental, to know what a stop would end. */
  async function rentedDevicesOfRental({ rental_id }: OxygenDevice): Promise<OxygenDevice[]> {
    // Without a rental there are no other units to look for, and the map is not reloaded.
    if (!rental_id) return []
    const units = await fetchUnits()
    keepUnits(units)
    // The ids are compared as text, so a number and the same number as text match.
    return units.filter((unit) => String(unit.rental_id) === String(rental_id) && isOut(unit))
  }

  async function registerReturn(unit: OxygenDevice, row: StockRow) {
    try {
      const rented = await rentedDevicesOfRental(unit)
      // The rental can end while the warning is open. If the fresh list no longer has this unit as
      // rented, there is nothing left to stop. A unit without a rental_id skips this test.
      if (unit.rental_id && !rented.some(({ num }) => num === unit.num)) {
        return void $dialog.alert(
          'info',
          '이미 회수된 산소발생기',
          '목록을 새로 불러왔습니다. 다시 선택해주세요.',
        )
      }
      const isPartial = rented.length > 1
      // With three units rented, returning two is partial, since 2 < 3. Returning all three ends
      // the whole rental, even though the form offered a selection.
      const isPartialReturn = ({ devices }: Returned) => isPartial && devices.length < rented.length
      const name = row.name2 || row.name3 || unit.oxy_name
      const facts = await $dialog.form<Returned>(
        ReturnForm,
        {
          devices: isPartial ? rented : [{ ...unit, oxy_name: name }],
          targetBarcode: unit.oxy_number,
          renterName: unit.oxy_rental_name,
          staff: await staff,
        },
        {
          title: isPartial ? '회수등록 (부분 회수)' : '회수등록',
          ok: '회수등록',
          cancel: '취소',
          width: '680px',
          focus: 'first',
          // A failure is shown here and answered with false in place of the true from stop, so it
          // does not reach the outer catch as well.
          store: (facts) =>
            stop(unit, facts, isPartialReturn(facts)).catch(async (error) => {
              await showFailure(error, '처리 실패', STOP_FAILED)
              return false
            }),
        },
      )
      if (facts) await showStopped(unit, facts.devices, isPartialReturn(facts))
    } catch (error) {
      await showFailure(error, '처리 실패', STOP_FAILED)
    }
  }

  // The devices are split off from the facts, so neither request sends them whole. A partial stop
  // names the units by num; a full stop names the order and the rental.
  async function stop(unit: OxygenDevice, { devices, ...facts }: Returned, isPartial: boolean) {
    const rentalId = unit.rental_id ?? null
    if (isPartial) {
      const oxygenNums = devices.map(({ num }) => Number(num))
      await ask('POST /partialStopRental', { ...facts, rentalId, oxygenNums })
    } else {
      const orderId = unit.order_id ?? null
      await ask('POST /stopRental', { ...facts, orderId, rentalId })
    }
    return true
  }

  async function showStopped(unit: OxygenDevice, devices: OxygenDevice[], isPartial: boolean) {
    const numbers = devices.map(({ oxy_number }) => oxy_number).join(', ')
    const renter = bold(unit.oxy_rental_name)
    const html = isPartial
      ? `${renter}님의 ${bold(numbers)} 산소발생기만 회수 등록되었습니다.`
      : `${renter}님의 대여가 중지되고 회수 등록되었습니다.`
    // Not awaited, so the message appears at once. A failed reload is ignored there and cannot
    // surface as an unhandled rejection.
    void loadOxygenRentalMap()
    await $dialog.alert('success', '회수등록 및 대여 중지 완료', undefined, { html })
  }

  return { isUnit, isOxygenAlreadyRented, loadOxygenRentalMap, checkOxygenRental }
}
