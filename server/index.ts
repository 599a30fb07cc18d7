import { drawFile, firstRecords, type Amount } from './demo'
import { serve, type RunningServer, type Scope, type ServeOptions } from './engine'
import { routes } from './routes'
import { userOf } from './session/user'
import { tables } from './tables'

interface StartOptions extends ServeOptions {
  /** Demo records for an empty data folder, by default a year of work. */
  records?: Amount
}

/** Starts the mock for the firm's central server on the loopback address. */
export function startServer({ records = 'year', ...options }: StartOptions): Promise<RunningServer> {
  const first = (as: (company: number) => Scope) => firstRecords(as, records)
  return serve({ tables, routes, userOf, firstRecords: first, draw: drawFile }, options)
}

export type { RunningServer }
