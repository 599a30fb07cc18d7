import type { Scope } from '../engine'
import { addFewRecords } from './few-records'
import { addFirms } from './firms'
import { addSharedLists } from './shared-lists'

/** How much a new store begins with: enough to sign in and open every list, a year of work, or a large company. */
export type Amount = 'few' | 'year' | 'large'

/** Fills a new store. Every function adds one kind of records; the order is that in which they build on each other. */
export function firstRecords(as: (company: number) => Scope, _amount: Amount): void {
  addFirms(as)
  addSharedLists(as)
  addFewRecords(as)
}
