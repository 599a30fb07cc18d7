import { $apiUrls } from './api-urls'
import { $http } from './http/client'
import { saveFile } from './save-file'

/** A list as the central server makes a workbook of it. */
export interface SheetExportRequest {
  /** The sheet's name. */
  name: string
  headers: string[]
  /** Cells in the order of the headers. */
  rows: unknown[][]
  /** Column widths in characters. */
  widths?: number[]
  /** Rows in red letters, counted from 0 without the header. */
  redRows?: number[]
}

/** Saves a list as a workbook. */
export async function exportSheet(sheet: SheetExportRequest, fileName = `${sheet.name}.xlsx`): Promise<void> {
  const rows = sheet.rows.map((cells) => cells.map((cell) => cell ?? ''))
  const { data } = await $http.post<Blob>(
    `${$apiUrls.corvanta}/downloadCareDashboardExcel`,
    { ...sheet, rows },
    { responseType: 'blob', timeout: 60_000 },
  )
  if (!data?.size) throw new Error('생성된 엑셀 파일이 비어있습니다.')
  await saveFile(fileName, data)
}
