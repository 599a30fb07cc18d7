import { recordsOf, remarksOf, type Sheet } from '@bridge/imports/read-records'
import { RefusedWorkbook, type SheetContent, type SheetRecord } from '@bridge/imports/sheet'
import { assertReadable, RefusedPayload } from '@/core'
import type { Reading } from './reader'

async function readIn(worker: Worker, file: Blob): Promise<SheetContent | null> {
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<Reading>) =>
        'content' in data
          ? resolve(data.content)
          : reject(new (data.isRefused ? RefusedPayload : Error)(data.error))
      worker.onerror = ({ message }) => reject(new Error(message || '파일 읽기에 실패했습니다.'))
      worker.postMessage(file)
    })
  } finally {
    worker.terminate()
  }
}

/** The first sheet of an xlsx, xls or csv file. */
export async function readSheet(file: Blob): Promise<SheetContent> {
  await assertReadable(file)
  const quick = new Worker(new URL('./quick-worker.ts', import.meta.url), { type: 'module' })
  const content = await readIn(quick, file)
  if (content) return content
  // The library for all other formats is large and rarely needed.
  const library = new Worker(new URL('./library-worker.ts', import.meta.url), { type: 'module' })
  return (await readIn(library, file)) ?? { rows: [], hiddenRows: 0, otherSheets: [] }
}

/** The rows of a file and remarks for the user. */
export async function readRows(
  file: Blob,
  sheet: Sheet,
): Promise<{ records: SheetRecord[]; remarks: string[] }> {
  const content = await readSheet(file)
  try {
    return { records: recordsOf(sheet, content.rows).records, remarks: remarksOf(sheet, content) }
  } catch (error) {
    throw error instanceof RefusedWorkbook ? new RefusedPayload(error.message) : error
  }
}

/** Remarks on a file that only the server reads. Throws a `RefusedPayload` for a file that must not be imported. */
export async function remarksOn(file: Blob, sheet: Sheet): Promise<string[]> {
  try {
    return (await readRows(file, sheet)).remarks
  } catch (error) {
    if (error instanceof RefusedPayload) throw error
    console.warn('엑셀 확인 실패:', (error as Error).message)
    return []
  }
}
