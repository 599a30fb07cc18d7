import { inSnakeCase, runAction, type Row, type Scope } from '../engine'
import { routes } from '../routes'
import type { Chance } from './chance'
import type { Customer } from './clients'
import type { Diary } from './diary'

/** A company whose year is being told. */
export interface Company {
  scope: Scope
  chance: Chance
  diary: Diary
  /** Names of the people who work there. */
  staff: string[]
  customers: Customer[]
  /** The stock items by their model. */
  goods: Map<string, Row>
  /** Partner institutions that send customers. */
  institutions: string[]
  /** How many tax documents it has issued so far. */
  issuedPapers: number
  /** Papers of orders before that day are not in the computer. */
  keepsPapersSince: string
}

/** Minutes since midnight as "HH:mm:ss". */
const timeOf = (minutes: number) =>
  [Math.floor(minutes / 60), minutes % 60, 0].map((part) => String(part).padStart(2, '0')).join(':')

/** A time of day in business hours. */
export const workingTime = (chance: Chance) => timeOf(chance.between(540, 1079))

/** Whoever starts the program before the company opens finds orders of the day all the same. */
export function earlierToday(chance: Chance, now: string): string {
  const minutes = Number(now.slice(11, 13)) * 60 + Number(now.slice(14, 16))
  return `${now.slice(0, 10)} ${timeOf(chance.between(minutes > 600 ? 540 : 0, minutes))}`
}

const routesByPath = new Map(routes.map((route) => [route.on as string, route]))

/** Does what a screen does: asks a path with the fields that the screen would send. */
export function ask({ scope }: Company, on: string, sent: Row): Row {
  const route = routesByPath.get(on)!
  const call = { ...scope, sent, input: inSnakeCase(sent), uploads: [], named: 0 }
  route.before?.(call)
  return runAction(route, call) as Row
}
