import type { SheetExportRequest } from '@bridge/server'
import { ask } from './http/ask'
import { saveFile } from './save-file'

export type { SheetExportRequest }

/** Saves a list as a workbook. */
export async function exportSheet(sheet: SheetExportRequest, fileName = `${sheet.name}.xlsx`): Promise<void> {
  const rows = sheet.rows.map((cells) => cells.map((cell) => cell ?? ''))
  const book = await ask('POST /downloadCareDashboardExcel', { ...sheet, rows }, { timeout: 60_000 })
  await saveFile(fileName, book)
}
