import type { SheetRow } from '@bridge/imports/sheet'

/** What a worker answers to a file: its rows, null where it does not know this kind, or why it cannot be read. */
export type Reading = { rows: SheetRow[] | null } | { error: string }

/** Large workbooks are read beside the page, which goes on answering. */
export function serveFiles(read: (bytes: Uint8Array) => SheetRow[] | null): void {
  const answer = (reading: Reading) => postMessage(reading)
  addEventListener('message', ({ data: file }: MessageEvent<Blob>) => {
    file.arrayBuffer().then(
      (bytes) => {
        try {
          answer({ rows: read(new Uint8Array(bytes)) })
        } catch (error) {
          answer({ error: (error as Error).message })
        }
      },
      (error: Error) => answer({ error: error.message }),
    )
  })
}
