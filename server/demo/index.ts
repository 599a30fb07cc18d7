import type { Scope } from '../engine'
import { addFirms } from './firms'

/** What a new store begins with. Each function adds one kind of records, in the order in which they build on each other. */
export function firstRecords(as: (company: number) => Scope): void {
  addFirms(as)
}
