import { RefusedWorkbook, type SheetContent } from '@bridge/imports/sheet'

/** A worker's result: the first sheet, null for an unknown format, or the error. Classes don't pass between threads. */
export type Reading = { content: SheetContent | null } | { error: string; isRefused: boolean }

/** Large workbooks are read in a worker, so that the page stays responsive. */
export function serveFiles(read: (bytes: Uint8Array) => SheetContent | null): void {
  const answer = (reading: Reading) => postMessage(reading)
  const fail = (error: Error) => answer({ error: error.message, isRefused: error instanceof RefusedWorkbook })
  addEventListener('message', ({ data: file }: MessageEvent<Blob>) => {
    file
      .arrayBuffer()
      .then((bytes) => answer({ content: read(new Uint8Array(bytes)) }))
      .catch(fail)
  })
}
