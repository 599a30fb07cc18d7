import { remarksOf, type Sheet } from '@bridge/imports/read-records'
import type { SheetContent } from '@bridge/imports/sheet'
import { assertReadable, RefusedPayload } from '@/core'
import type { Reading } from './reader'

const LOCKED = '암호가 걸린 파일입니다. 암호를 풀고 저장한 뒤 다시 올려주세요.'
const faultOf = (message: string) =>
  message.includes('password') ? new RefusedPayload(LOCKED) : new Error(message)

async function readIn(worker: Worker, file: Blob): Promise<SheetContent | null> {
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<Reading>) =>
        'content' in data ? resolve(data.content) : reject(faultOf(data.error))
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

/** Remarks for the user on a file that only the server reads. */
export async function remarksOn(file: Blob, sheet: Sheet): Promise<string[]> {
  try {
    return remarksOf(sheet, await readSheet(file))
  } catch (error) {
    console.warn('엑셀 확인 실패:', (error as Error).message)
    return []
  }
}
