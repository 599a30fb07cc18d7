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
import { isOxygenGenerator, isRental, opensDiabetesPanel } from '@/core/order/line-kinds'
import { lineOfScan } from '@/core/order/line-sources'
import { endOf, nextMonthSameDay } from '../shared/periods'
import type { OrderDraft } from './order-draft'
import { matchesOf, nameOfMatch } from './scan-matches'
import ScannedProducts from './ScannedProducts.vue'

const bulleted = (matches: ScannedItem[]) => matches.map((match) => `• ${nameOfMatch(match)}`).join('\n')

/** The lines of the order: how they arrive, change and go, and what they add up to. */
export function useOrderLines(draft: OrderDraft) {
  const lines = draft.store_products
  const addedHooks: ((line: OrderLine) => void)[] = []
  const changedHooks: (() => void)[] = []

  /** Runs for every line that is added, whatever it comes from, with the line as it stands in the list. */
  const onLineAdded = (hook: (line: OrderLine) => void) => void addedHooks.push(hook)
  /** Runs after a line was added or deleted, once the screen shows it. */
  const onLinesChanged = (hook: () => void) => void changedHooks.push(hook)
  const emitChange = () => void nextTick(() => changedHooks.forEach((hook) => hook()))

  function append(line: OrderLine): OrderLine {
    lines.push(line)
    const added = lines[lines.length - 1]
    addedHooks.forEach((hook) => hook(added))
    emitChange()
    return added
  }

  /** Adds a line, wherever it comes from; null when it does not fit, and the user has been told why. */
  function handleProductDetail(line: OrderLine): OrderLine | null {
    const fault = tradeFaultOf(line)
    if (fault) {
      $toast.warning('거래 유형 불일치', fault)
      return null
    }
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

  /** Looks a scanned code up. Several scans may be under way; each is filed when its answer comes. */
  async function handleScan(code: string): Promise<void> {
    try {
      const { data } = await ask('POST /ProductCodeMapping', { bcode: code })
      const matches = matchesOf(data)
      if (!matches.length) $toast.warning('등록되지 않은 바코드입니다', code)
      else if (matches.length === 1) addScan(matches[0], code)
      else if (matches.length === 2) {
        const added = addScanned(matches, code)
        const description = `${added.length}개의 제품이 추가되었습니다:\n${bulleted(added)}`
        if (added.length) $toast.success('바코드 스캔 성공', description)
      } else if (matches.length > 2) await chooseScanned(matches, code)
    } catch (error) {
      console.error('바코드 조회 실패:', (error as Error).message)
      $toast.error('바코드 스캔 실패', '바코드 매칭에 실패했습니다.')
    }
  }

  /** The scanned piece joins its line, or becomes one. */
  function addScan(match: ScannedItem, code: string) {
    const scanned = lineOfScan(match, code, lines[0]?.trade)
    const same = lines.find((line) => line.trade === scanned.trade && isSameItem(line.item, scanned.item))
    if (same && isOneDevice(scanned.item)) {
      $toast.info('이미 추가된 산소발생기입니다', code)
    } else if (same ? scanPiece(same, scanned.units[0]) : handleProductDetail(scanned)) {
      $toast.success('바코드 스캔 성공', nameOfMatch(match))
    }
  }

  /** Several products with one barcode: each is a line of its own. Answers those that fit into the order. */
  const addScanned = (matches: ScannedItem[], code: string) =>
    matches.filter((match) => handleProductDetail(lineOfScan(match, code, lines[0]?.trade)))

  async function chooseScanned(matches: ScannedItem[], code: string) {
    const chosen = await $dialog.form<ScannedItem[]>(
      ScannedProducts,
      { matches },
      { title: '동일한 바코드를 가진 품목 스캔', ok: '선택 품목 추가', cancel: '취소', width: '500px' },
    )
    if (!chosen) return
    if (!chosen.length) {
      await $dialog.alert('warning', '최소 1개 제품을 선택해주세요.')
      return
    }
    const added = addScanned(chosen, code)
    if (added.length) $toast.success('품목 추가 완료', bulleted(added))
  }

  /** Takes away every line of which the test is true. */
  function removeStoreProducts(test: (line: OrderLine) => boolean) {
    for (let index = lines.length - 1; index >= 0; index--) if (test(lines[index])) lines.splice(index, 1)
  }

  function deleteProduct(index: number) {
    lines.splice(index, 1)
    emitChange()
  }

  const ticks = reactive(new Set<OrderLine>())
  const some = (test: (line: OrderLine) => boolean) => computed(() => lines.some(test))
  const sum = (amount: (line: OrderLine) => number) =>
    computed(() => lines.reduce((total, line) => total + amount(line), 0))

  return {
    onLineAdded,
    onLinesChanged,
    handleProductDetail,
    handleScan,
    removeStoreProducts,
    deleteProduct,
    /** The ticked lines, which the claim calculator takes. */
    ticks,
    hasRentalProduct: some(isRental),
    hasOxygenGenerator: some(({ item }) => isOxygenGenerator(item)),
    hasDiabetesProduct: some(({ item }) => opensDiabetesPanel(item)),
    hasCatalogProduct: some(({ item }) => item.shop !== null),
    isCatalogOrder: some(({ item }) => item.from === 'shop'),
    totalStorePrice: sum(lineTotal),
    totalStoreQuantity: sum(({ quantity }) => quantity),
  }
}
export type OrderLines = ReturnType<typeof useOrderLines>
