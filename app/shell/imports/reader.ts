import { readRows, type Reading } from '@bridge/imports/read-rows'
import { RefusedWorkbook, type SheetContent } from '@bridge/imports/read-sheet'
import * as sheets from '@bridge/imports/columns'

/** The kinds of workbooks. */
export type Sheets = Omit<typeof sheets, 'isByResident'>

export interface Task {
  file: Blob
  /** Reads the columns of this kind; without it, the plain cells. */
  sheet?: keyof Sheets
}

/** A worker's messages: some rows at a time, then the rest. Classes don't pass between threads. */
export type Message =
  | { rows: object[] }
  | { end: Omit<SheetContent | Reading<never>, 'rows'> | null }
  | { error: string; isRefused: boolean }

/** The page receives so many rows without a pause. */
const ROWS_AT_ONCE = 500

/** Large workbooks are read in a worker, so that the page stays responsive. */
export function serveFiles(read: (bytes: Uint8Array) => SheetContent | null): void {
  const answer = (message: Message) => postMessage(message)
  async function work({ file, sheet }: Task) {
    const content = read(new Uint8Array(await file.arrayBuffer()))
    if (!content) return answer({ end: null })
    const { rows, ...end } = sheet ? readRows(sheets[sheet], content) : content
    for (let at = 0; at < rows.length; at += ROWS_AT_ONCE) answer({ rows: rows.slice(at, at + ROWS_AT_ONCE) })
    answer({ end })
  }
  addEventListener('message', ({ data }: MessageEvent<Task>) => {
    work(data).catch((error: Error) =>
      answer({ error: error.message, isRefused: error instanceof RefusedWorkbook }),
    )
  })
}
