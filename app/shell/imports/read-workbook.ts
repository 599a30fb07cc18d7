import type { Reading } from '@bridge/imports/read-rows'
import type { SheetContent } from '@bridge/imports/read-sheet'
import { assertReadable, RefusedPayload } from '@/core'
import type { Message, Sheets, Task } from './reader'

async function readIn(worker: Worker, task: Task): Promise<object | null> {
  const rows: object[] = []
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<Message>) => {
        if ('rows' in data) rows.push(...data.rows)
        else if ('end' in data) resolve(data.end && { ...data.end, rows })
        else reject(new (data.isRefused ? RefusedPayload : Error)(data.error))
      }
      worker.onerror = ({ message }) => reject(new Error(message || '파일 읽기에 실패했습니다.'))
      worker.postMessage(task)
    })
  } finally {
    worker.terminate()
  }
}

async function readFile(task: Task): Promise<object | null> {
  await assertReadable(task.file)
  const quick = new Worker(new URL('./quick-worker.ts', import.meta.url), { type: 'module' })
  const read = await readIn(quick, task)
  if (read) return read
  // The library for all other formats is large and rarely needed.
  const library = new Worker(new URL('./library-worker.ts', import.meta.url), { type: 'module' })
  return readIn(library, task)
}

/** The plain cells of the first sheet of an xlsx, xls or csv file. */
export const readSheet = (file: Blob) => readFile({ file }) as Promise<SheetContent>

/** The rows of a known kind of workbook. Throws a `RefusedPayload` if its columns can't be told. */
export const readWorkbook = <Name extends keyof Sheets>(file: Blob, sheet: Name) =>
  readFile({ file, sheet }) as Promise<Reading<Sheets[Name]>>
