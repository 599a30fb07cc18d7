import * as library from '@e965/xlsx'
import { readRows, type SheetRow } from '@bridge/imports/sheet'

/** Large workbooks are read beside the page, which goes on answering. */
export type Reading = { rows: SheetRow[] } | { error: string }

addEventListener('message', ({ data: file }: MessageEvent<Blob>) => {
  const answer = (reading: Reading) => postMessage(reading)
  file
    .arrayBuffer()
    .then((bytes) => answer({ rows: readRows(library, new Uint8Array(bytes)) }))
    .catch((error: Error) => answer({ error: error.message }))
})
