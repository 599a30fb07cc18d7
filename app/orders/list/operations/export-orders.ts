/*
 * Saves the orders of the list's date range as an Excel file. The user picks a kind, save collects
 * the orders and writes the workbook, and the returned count decides between the success message
 * and the notice that there was nothing to save. A shared flag marks the time in which this runs.
 */
import { mdiFileDocumentMultipleOutline } from '@mdi/js'
import { ref } from 'vue'
import { type Choice, $dialog, showFailure, saveWorkbook, todayInKorea, withBusyDialog } from '@/core'
import { chooseEntryType } from '@/core/dialogs/choose-entry'
import type { OrderKind } from '../../shared/order-kind'
import { rangeQuery, readAllOrders } from '../order-requests'
import { kindOfTab } from '../order-tabs'
import type { OrderList } from '../useOrderList'
import { orderSheet } from './order-sheet'

/**
 * Belongs to the module, so every user of it sees the same export.
 */
export const isExcelExporting = ref(false)

type ExportKind = OrderKind | 'all'

const choices: (Choice & { value: ExportKind })[] = [
  { value: 'all', label: '전체', text: '조회 기간의\n모든 주문서', icon: mdiFileDocumentMultipleOutline },
  { value: 'oxygen', label: '산소', text: '산소발생기\n주문서만', icon: 'cylinder' },
  { value: 'diabetes', label: '당뇨', text: '당뇨소모성재료\n주문서만', icon: 'diabetes' },
  { value: 'assistance', label: '보장구', text: '보장구\n주문서만', icon: 'wheelchair' },
]

/** Used in dialogs and in the file name. */
const longLabels: Partial<Record<ExportKind, string>> = { oxygen: '산소발생기' }

/** Saves the orders of the list's range as a workbook. Returns their number. */
async function save(list: OrderList, kind: ExportKind, label: string): Promise<number> {
  isExcelExporting.value = true
  try {
    // "all" is a choice of this dialog and not an order kind, so it is sent as no kind.
    const orderType = kind === 'all' ? undefined : kind
    const orders = await readAllOrders({ ...rangeQuery(list.range), orderType })
    // For example "산소발생기_주문서_20250302"; the sheet gets the same name as the file.
    const name = `${label}_주문서_${todayInKorea().replaceAll('-', '')}`
    // An empty result creates no file, and the caller learns of it through the 0.
    if (orders.length) await saveWorkbook(`${name}.xlsx`, orderSheet(name, orders), { openToAll: true })
    return orders.length
  } finally {
    // Reset after a failure too; otherwise the check in downloadOrdersExcel would block later
    // exports.
    isExcelExporting.value = false
  }
}

export async function downloadOrdersExcel(list: OrderList): Promise<void> {
  if (isExcelExporting.value) return
  // A tab without a kind preselects "all".
  const defaultValue = kindOfTab(list.activeStatus) || 'all'
  const kind = await chooseEntryType({ title: '엑셀 다운로드', options: choices, defaultValue })
  if (!kind) return
  // Oxygen has a longer label here than on its button; the other kinds use the label of their
  // choice.
  const label = longLabels[kind] ?? choices.find(({ value }) => value === kind)!.label
  try {
    const collecting = '현재 조회 기간의 주문서를 모으고 있습니다.'
    const count = await withBusyDialog(`${label} 주문서 수집 중...`, collecting, () =>
      save(list, kind, label),
    )
    if (!count) {
      const reason = '현재 조회 기간에 다운로드할 주문서가 없습니다.'
      return await $dialog.alert('info', '다운로드할 주문서 없음', reason)
    }
    const saved = `${label} 주문서 ${count}건이 저장되었습니다.`
    await $dialog.alert('success', '다운로드 완료', saved, { brief: true })
  } catch (error) {
    await showFailure(error, '다운로드 실패', '엑셀 다운로드 중 오류가 발생했습니다.')
  }
}
