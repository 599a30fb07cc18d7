import type { SheetExportRequest } from '@bridge/server'
import { isDemoAccount } from './global-state'
import { ask } from './http/ask'
import { $toast } from './notify'
import { saveFile } from './save-file'

export type { SheetExportRequest }

/**
 * Saves a list as a workbook; answers whether it did. The demonstration login is refused, but for the lists that are
 * `openToAll`.
 */
export async function exportSheet(
  sheet: SheetExportRequest,
  { fileName = `${sheet.name}.xlsx`, openToAll = false } = {},
): Promise<boolean> {
  if (isDemoAccount() && !openToAll) {
    $toast.warning('시연용 계정에서는 내보낼 수 없습니다')
    return false
  }
  const rows = sheet.rows.map((cells) => cells.map((cell) => cell ?? ''))
  const book = await ask('POST /downloadCareDashboardExcel', { ...sheet, rows }, { timeout: 60_000 })
  await saveFile(fileName, book)
  return true
}
