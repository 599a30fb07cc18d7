import { isDevelopment } from './paths'
import { settings } from './settings'

let standIn: string | null = null

/** The stand-in server has started; it serves until a setting names the real one. */
export function useStandIn(origin: string) {
  standIn = origin
}

/** Origin of the central server, without "/api". */
export function serverOrigin(): string {
  const development = isDevelopment() && process.env.CORVANTA_DEV_API?.replace(/\/api\/?$/, '')
  return development || settings().server || standIn || 'http://127.0.0.1:3000'
}

/** Base of every request to the central server; it ends in "/api". */
export const apiBase = () => serverOrigin() + '/api'
