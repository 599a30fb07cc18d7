import { isCanceled, pause } from '@/core'
import { isRefused } from '../run/claim-log'

const DELAYS_MS = [2000, 5000, 10_000, 20_000, 30_000]

/** A run of hours must survive a restart of our server. `faultOf` returns the failed request because of which nothing was sent. */
export async function repeatWhileAway<Result>(
  send: () => Promise<Result>,
  faultOf: (result: Result) => unknown,
): Promise<Result> {
  for (const delay of DELAYS_MS) {
    const result = await send()
    const fault = faultOf(result)
    if (!fault || isRefused(fault) || isCanceled(fault)) return result
    await pause(delay)
  }
  return send()
}
