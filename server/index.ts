import { firstRecords, type Amount } from './demo'
import { serve, type RunningServer, type ServeOptions } from './engine'
import { routes } from './routes'
import { userOf } from './session/user'
import { tables } from './tables'

export interface StartOptions extends ServeOptions {
  /** What an empty data folder is filled with; a year of work where nothing is said. */
  records?: Amount
}

/** Starts the stand-in for the firm's central server on the loopback address. */
export function startServer({ records = 'year', ...options }: StartOptions): Promise<RunningServer> {
  return serve({ tables, routes, userOf, firstRecords: (as) => firstRecords(as, records) }, options)
}

export type { RunningServer }
