import type { SheetRow } from '@bridge/imports/sheet'
import type { Reading } from './read-worker'

/** The rows of the first sheet of an xlsx, xls or csv file; hidden and empty ones are left out. */
export async function readSheet(file: Blob): Promise<SheetRow[]> {
  const reader = new Worker(new URL('./read-worker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise((resolve, reject) => {
      reader.onmessage = ({ data }: MessageEvent<Reading>) =>
        'rows' in data ? resolve(data.rows) : reject(new Error(data.error))
      reader.onerror = ({ message }) => reject(new Error(message || '파일 읽기에 실패했습니다.'))
      reader.postMessage(file)
    })
  } finally {
    reader.terminate()
  }
}
