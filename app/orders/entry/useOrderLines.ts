/*
 * Keeps the order's line list: chosen and scanned products enter it, and totals and flags are
 * computed from it. A new line passes handleProductDetail, which refuses one that does not fit,
 * and then append, which runs the added hooks at once and the changed hooks on the next tick. A
 * scan is looked up on the server first and then branches on the number of matches. The list is
 * the draft's own array, so it must be changed in place.
 */
import type { ScannedItem } from '@bridge/server'
import { computed, nextTick, reactive } from 'vue'
import { $dialog, $toast, ask, todayInKorea } from '@/core'
import {
  isOneDevice,
  isSameItem,
  lineTotal,
  mixesTrades,
  scanPiece,
  tradeFaultOf,
  type OrderLine,
} from '@/core/order/line'
import { hasConcentrator } from '@/core/order/oxygen-items'
import { isRental, opensDiabetesPanel } from '@/core/order/line-kinds'
import { lineOfScan } from '@/core/order/line-sources'
import { endOf, nextMonthSameDay } from '../shared/periods'
import type { OrderDraft } from './order-draft'
import { matchesOf, nameOfMatch } from './scan-matches'
import ScannedProducts from './ScannedProducts.vue'

const bulleted = (matches: ScannedItem[]) => matches.map((match) => `• ${nameOfMatch(match)}`).join('\n')

/** Adds and removes lines, handles scans and computes totals. */
export function useOrderLines(draft: OrderDraft, isSaving = () => false) {
  const lines = draft.store_products
  const addedHooks: ((line: OrderLine) => void)[] = []
  const changedHooks: (() => void)[] = []

  /** Runs for every added line, and receives the reactive line of the list. */
  const onLineAdded = (hook: (line: OrderLine) => void) => void addedHooks.push(hook)
  /** Runs after a line was added or deleted and the screen was updated. */
  const onLinesChanged = (hook: () => void) => void changedHooks.push(hook)
  const emitChange = () => void nextTick(() => changedHooks.forEach((hook) => hook()))

  function append(line: OrderLine): OrderLine {
    lines.push(line)
    // Read back from the list, since `line` itself may be a plain object whose later changes Vue
    // would not track.
    const added = lines[lines.length - 1]
    addedHooks.forEach((hook) => hook(added))
    emitChange()
    return added
  }

  /** Adds a line. If it does not fit the order, shows the reason and returns null. */
  function handleProductDetail(line: OrderLine): OrderLine | null {
    const fault = tradeFaultOf(line)
    if (fault) {
      $toast.warning('거래 유형 불일치', fault)
      return null
    }
    // `||=` fills only empty dates, so a period already entered stays when a further rental line
    // is added.
    if (isRental(line)) {
      const { client_data_obj: client } = draft
      client.rental_start ||= todayInKorea()
      client.rental_end ||= endOf(nextMonthSameDay, todayInKorea())
    }
    if (mixesTrades(line, lines)) {
      void $dialog.alert(
        'warning',
        '거래 유형 혼합 불가',
        '매장 주문에서는 대여와 구입 상품을 함께 주문할 수 없습니다.',
      )
      return null
    }
    return append(line)
  }

  const refuseScan = () =>
    void $toast.error('바코드 스캔 실패', '저장 중이거나 저장된 주문서에는 품목을 추가할 수 없습니다.')

  /** Finds the scanned item and adds it. Several scans may be in progress at once. */
  async function handleScan(code: string): Promise<void> {
    if (isSaving()) return refuseScan()
    try {
      const { data } = await ask('POST /ProductCodeMapping', { bcode: code })
      // Asked again because a save may have begun while the lookup was running.
      if (isSaving()) return refuseScan()
      const matches = matchesOf(data)
      if (!matches.length) $toast.warning('등록되지 않은 바코드입니다', code)
      else if (matches.length === 1) addScan(matches[0], code)
      else if (matches.length === 2) {
        // Two matches are both tried without a question, and the message lists just those that
        // were added; with three or more the user picks.
        const added = addScanned(matches, code)
        const description = `${added.length}개의 제품이 추가되었습니다:\n${bulleted(added)}`
        if (added.length) $toast.success('바코드 스캔 성공', description)
      } else if (matches.length > 2) await chooseScanned(matches, code)
    } catch (error) {
      console.error('바코드 조회 실패:', (error as Error).message)
      $toast.error('바코드 스캔 실패', '바코드 매칭에 실패했습니다.')
    }
  }

  /** Adds the scanned piece to the line of its item, or else as a new line. */
  function addScan(match: ScannedItem, code: string) {
    // The scan takes the trade of the first line; in an empty order that is undefined.
    const scanned = lineOfScan(match, code, lines[0]?.trade)
    // If a line has the same item and trade, a single device is refused and any other piece goes
    // to that line through scanPiece. Without such a line, the scan becomes a new one.
    const same = lines.find((line) => line.trade === scanned.trade && isSameItem(line.item, scanned.item))
    if (same && isOneDevice(scanned)) {
      $toast.info('이미 추가된 산소발생기입니다', code)
    } else if (same ? scanPiece(same, scanned.units[0]) : handleProductDetail(scanned)) {
      $toast.success('바코드 스캔 성공', nameOfMatch(match))
    }
  }

  /** Adds a line for each product, and returns the products that fit the order. */
  const addScanned = (matches: ScannedItem[], code: string) =>
    matches.filter((match) => handleProductDetail(lineOfScan(match, code, lines[0]?.trade)))

  async function chooseScanned(matches: ScannedItem[], code: string) {
    const chosen = await $dialog.form<ScannedItem[]>(
      ScannedProducts,
      { matches },
      { title: '동일한 바코드를 가진 품목 스캔', ok: '선택 품목 추가', cancel: '취소', width: '500px' },
    )
    // No value ends quietly, whereas an empty array, a confirmed dialog with nothing picked, gets
    // a warning.
    if (!chosen) return
    if (!chosen.length) {
      await $dialog.alert('warning', '최소 1개 제품을 선택해주세요.')
      return
    }
    const added = addScanned(chosen, code)
    if (added.length) $toast.success('품목 추가 완료', bulleted(added))
  }

  // Goes from the end so that a removal shifts only lines already tested: with A, B, C, taking out
  // B at 1 moves just C.
  function removeStoreProducts(test: (line: OrderLine) => boolean) {
    for (let index = lines.length - 1; index >= 0; index--) if (test(lines[index])) lines.splice(index, 1)
  }

  function deleteProduct(index: number) {
    lines.splice(index, 1)
    emitChange()
  }

  // Holds the line objects, not their positions, so a tick stays with its line when an earlier one
  // is deleted.
  const ticks = reactive(new Set<OrderLine>())
  const some = (test: (line: OrderLine) => boolean) => computed(() => lines.some(test))
  // Starts at 0, so an empty order totals 0; quantities 2 and 3 give 5.
  const sum = (amount: (line: OrderLine) => number) =>
    computed(() => lines.reduce((total, line) => total + amount(line), 0))

  return {
    onLineAdded,
    onLinesChanged,
    handleProductDetail,
    handleScan,
    removeStoreProducts,
    deleteProduct,
    /** The ticked lines, for the claim calculator. */
    ticks,
    hasRentalProduct: some(isRental),
    hasOxygenGenerator: computed(() => hasConcentrator(lines)),
    hasDiabetesProduct: some(({ item }) => opensDiabetesPanel(item)),
    hasCatalogProduct: some(({ item }) => item.shop !== null),
    isCatalogOrder: some(({ item }) => item.from === 'shop'),
    totalStorePrice: sum(lineTotal),
    totalStoreQuantity: sum(({ quantity }) => quantity),
  }
}
export type OrderLines = ReturnType<typeof useOrderLines>
