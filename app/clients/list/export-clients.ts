/*
 * Leads from the choice of columns through loading and building the sheet to the saved file, and
 * reports the result or the failure.
 */
import { $dialog, ask, fileMinute, mayExport, saveWorkbook, showFailure, withBusyDialog } from '@/core'
import { fetchAllClients, SLOW_REQUEST } from '../find-clients'
import { clientSheet } from './client-sheet'
import ExportColumns from './ExportColumns.vue'

/** Saves all clients, regardless of search and filters, as a workbook with the chosen columns. */
export async function exportClients(): Promise<void> {
  if (!mayExport()) return
  const title = '고객 엑셀 다운로드'
  const chosen = await $dialog.form<string[]>(ExportColumns, {}, { title, ok: '다운로드' })
  if (!chosen) return
  try {
    const count = await withBusyDialog('고객 엑셀 생성 중...', '잠시만 기다려주세요.', async () => {
      // Both requests run at the same time. If either fails, no file is written and the error is
      // shown below.
      const [clients, { data }] = await Promise.all([
        fetchAllClients(),
        ask('GET /getClientsPrescriptionInfo/:companykey', {}, SLOW_REQUEST),
      ])
      const sheet = clientSheet(clients, data, chosen)
      // An empty list writes no file; the returned 0 brings up the message after the busy dialog.
      if (clients.length) await saveWorkbook(`고객목록_${fileMinute()}.xlsx`, sheet)
      return sheet.clients
    })
    if (!count) return await $dialog.alert('info', '고객 없음', '다운로드할 고객이 없습니다.')
    const text = `고객 ${count}명의 엑셀 파일이 저장되었습니다.`
    void $dialog.alert('success', '다운로드 완료', text, { brief: true })
  } catch (error) {
    await showFailure(error, '다운로드 실패', '고객 엑셀 다운로드 중 오류가 발생했습니다.')
  }
}
