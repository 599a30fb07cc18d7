import type { SheetRow } from '@bridge/imports/sheet'
import { assertReadable, RefusedPayload } from '@/core'
import type { Reading } from './reader'

const LOCKED = '암호가 걸린 파일입니다. 암호를 풀고 저장한 뒤 다시 올려주세요.'
const faultOf = (message: string) =>
  message.includes('password') ? new RefusedPayload(LOCKED) : new Error(message)

async function readIn(worker: Worker, file: Blob): Promise<SheetRow[] | null> {
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<Reading>) =>
        'rows' in data ? resolve(data.rows) : reject(faultOf(data.error))
      worker.onerror = ({ message }) => reject(new Error(message || '파일 읽기에 실패했습니다.'))
      worker.postMessage(file)
    })
  } finally {
    worker.terminate()
  }
}

/** The rows of the first sheet of an xlsx, xls or csv file; hidden and empty ones are left out. */
export async function readSheet(file: Blob): Promise<SheetRow[]> {
  await assertReadable(file)
  const quick = new Worker(new URL('./quick-worker.ts', import.meta.url), { type: 'module' })
  const rows = await readIn(quick, file)
  if (rows) return rows
  // The library for every kind of workbook is large, and seldom needed.
  const library = new Worker(new URL('./library-worker.ts', import.meta.url), { type: 'module' })
  return (await readIn(library, file)) ?? []
}
