import { isSwitchedOn } from '../switches'
import { createLogger } from './flow-log'

const log = createLogger('공단')

/** Logs a duration if `NHIS_PW_TIMING` is on. */
export function logDuration(what: string, since?: number) {
  if (!isSwitchedOn('NHIS_PW_TIMING')) return
  const took = since === undefined ? null : Math.round(performance.now() - since)
  const shown = took === null ? '' : took < 1000 ? ` ${took}ms` : ` ${(took / 1000).toFixed(1)}초`
  log('info', what + shown)
}
