/*
 * Opens, registers, deletes and annotates single units, and opens the screen for managing several
 * rentals. The functions take the board and change nothing in the cards themselves: they reload or
 * patch `devices`, and the card lists are computed from its records. A swap or return can affect
 * other records too, which is why `manageRentals` uses `reloadRentals` instead.
 */
import { $dialog, ask, editText, openScreen } from '@/core'
import { confirmAndDelete, showSuccess } from './actions'
import { openOrder } from './people'
import UnitForm from './UnitForm.vue'
import type { Unit } from './units'
import type { CareBoard } from './useCareBoard'

/** Actions of the cards "제품현황" (rented units) and "재고현황" (stock). */

const silent = { silent: true }
const nameOf = ({ productName, barcode }: Unit) => `${productName || '-'} (${barcode || '-'})`

export const openUnit = (board: CareBoard, { device }: Unit) =>
  openScreen('oxygen-history', {
    device,
    onDeviceUpdated: () => board.devices.reload(),
    onOpenOrder: (orderId) => openOrder(board, orderId),
  })

/** Collects or swaps several units at once. */
export const manageRentals = (board: CareBoard) =>
  openScreen('rental-management', { onRefresh: board.reloadRentals })

export async function registerUnit({ devices }: CareBoard): Promise<void> {
  const isStored = await $dialog.form(UnitForm, {}, { title: '산소발생기 등록', ok: '등록' })
  if (!isStored) return
  showSuccess('등록 완료')
  await devices.reload()
}

export async function deleteUnit({ devices }: CareBoard, unit: Unit): Promise<void> {
  await confirmAndDelete({
    title: '제품 삭제',
    text: `${nameOf(unit)}을(를) 삭제하시겠습니까?`,
    list: devices,
    remove: () => ask('DELETE /deleteOxygen', { num: unit.num }, silent),
    failed: '제품 삭제 중 오류가 발생했습니다.',
  })
}

export async function editMemo({ devices }: CareBoard, unit: Unit): Promise<void> {
  const { num } = unit
  const memo = await editText({
    title: '메모 수정',
    text: nameOf(unit),
    type: 'textarea',
    value: unit.memo,
    placeholder: '메모를 입력하세요',
    // The search by barcode can return other units as well, so the row is picked by `num`. A
    // missing unit gives undefined, while an empty memo gives "", which keeps the two cases apart.
    read: async (request) => {
      const { data } = await ask('GET /getOxygenList', { search: unit.barcode }, request)
      const stored = data.find((device) => device.num === num)
      return stored && (stored.oxy_memo ?? '')
    },
    save: (memo, request) => ask('POST /updateOxygenMemo', { num, memo }, request),
    failed: '메모 저장 중 오류가 발생했습니다.',
  })
  // Compared with null because "" is a valid result: it clears the memo and must still reach the
  // list.
  if (memo === null) return
  devices.patch(num, { oxy_memo: memo })
  showSuccess('메모가 저장되었습니다.')
}
