import type { Row, Scope } from '../engine'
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
}

/** A time of day in business hours. */
export function workingTime(chance: Chance): string {
  const two = (number: number) => String(number).padStart(2, '0')
  return `${two(chance.between(9, 17))}:${two(chance.between(0, 59))}:${two(chance.between(0, 59))}`
}
