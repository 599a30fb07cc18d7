import { serve, type RunningServer, type StartOptions } from './engine'
import { firstRecords } from './demo'
import { routes } from './routes'
import { userOf } from './session/user'
import { tables } from './tables'

/** Starts the stand-in for the firm's central server on the loopback address. */
export function startServer(options: StartOptions): Promise<RunningServer> {
  return serve({ tables, routes, userOf, firstRecords }, options)
}

export type { RunningServer, StartOptions }
