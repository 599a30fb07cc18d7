import { inSnakeCase, runAction, type Row, type Scope } from '../engine'
import { routes } from '../routes'
import type { Random } from './random'
import type { Customer } from './clients'
import type { Timeline } from './timeline'

/** A company for which demo records are created. */
export interface Company {
  scope: Scope
  random: Random
  timeline: Timeline
  /** Names of the staff. */
  staff: string[]
  customers: Customer[]
  /** Stock items by model. */
  goods: Map<string, Row>
  /** Partner institutions that send customers. */
  institutions: string[]
  /** Number of tax documents issued so far. */
  issuedDocuments: number
  /** Orders before this day have no attached documents. */
  documentsSince: string
}

/** Minutes since midnight as "HH:mm:ss". */
const timeOf = (minutes: number) =>
  [Math.floor(minutes / 60), minutes % 60, 0].map((part) => String(part).padStart(2, '0')).join(':')

/** A time of day in business hours. */
export const workingTime = (random: Random) => timeOf(random.between(540, 1079))

/** A time of today before now, in business hours if it is past 10:00. */
export function timeToday(random: Random, now: string): string {
  const minutes = Number(now.slice(11, 13)) * 60 + Number(now.slice(14, 16))
  return `${now.slice(0, 10)} ${timeOf(random.between(minutes > 600 ? 540 : 0, minutes))}`
}

const routesByPath = new Map(routes.map((route) => [route.on as string, route]))

/** Runs the request that a screen would send. */
export function ask({ scope }: Company, on: string, sent: Row): Row {
  const route = routesByPath.get(on)!
  const call = { ...scope, sent, input: inSnakeCase(sent), uploads: [], named: 0 }
  route.before?.(call)
  return runAction(route, call) as Row
}
