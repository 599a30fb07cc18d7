import { quickRows, readRows, type SheetRow } from '@bridge/imports/sheet'

/** Large workbooks are read beside the page, which goes on answering. */
export type Reading = { rows: SheetRow[] } | { error: string }

addEventListener('message', ({ data: file }: MessageEvent<Blob>) => {
  const answer = (reading: Reading) => postMessage(reading)
  read(file).then(
    (rows) => answer({ rows }),
    (error: Error) => answer({ error: error.message }),
  )
})

async function read(file: Blob): Promise<SheetRow[]> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  return quickRows(bytes) ?? readRows(await import('@e965/xlsx'), bytes)
}
