import type { SheetContent } from '@bridge/imports/sheet'

/** A worker's result: the first sheet, null for an unknown format, or the error. */
export type Reading = { content: SheetContent | null } | { error: string }

/** Large workbooks are read in a worker, so that the page stays responsive. */
export function serveFiles(read: (bytes: Uint8Array) => SheetContent | null): void {
  const answer = (reading: Reading) => postMessage(reading)
  addEventListener('message', ({ data: file }: MessageEvent<Blob>) => {
    file.arrayBuffer().then(
      (bytes) => {
        try {
          answer({ content: read(new Uint8Array(bytes)) })
        } catch (error) {
          answer({ error: (error as Error).message })
        }
      },
      (error: Error) => answer({ error: error.message }),
    )
  })
}
