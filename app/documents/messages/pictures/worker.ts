/*
 * Converts pictures in a worker. Each task gets one reply, a blob or an error text, matched by
 * `id` because conversions may finish out of order.
 */
import { convert, type Conversion } from './conversions'

export interface Task {
  id: number
  op: Conversion
  source: Blob | ImageBitmap
}
export type Result = { id: number; blob: Blob } | { id: number; error: string }

addEventListener('message', ({ data: { id, op, source } }: MessageEvent<Task>) => {
  const respond = (result: Result) => postMessage(result)
  convert(op, source).then(
    (blob) => respond({ id, blob }),
    (error: Error) => respond({ id, error: error?.message || String(error) }),
  )
})
