import { OPERATOR, type Row, type Scope } from '../engine'
import { addFewRecords, addServices } from './few-records'
import { addFirms, addSharingCompanies, HANBIT, SAEROM } from './firms'
import { addSharedLists } from './shared-lists'
import { addShopLists, addShopLogins } from './shops'
import { drawDocument } from './documents'
import { productImage } from './product-images'
import { addYearOfWork } from './year-of-work'

/** Records of a new data folder: enough to sign in and open every list, a year of work, or a large company. */
export type Amount = 'few' | 'year' | 'large'

/** Fills a new data folder. Keep the order: later functions use the records of earlier ones. */
export function firstRecords(as: (company: number) => Scope, amount: Amount): void {
  addFirms(as)
  addSharedLists(as, amount === 'few' ? 'few' : 'all')
  addServices(as(HANBIT), 'hanbit')
  if (amount === 'few') return addFewRecords(as)
  addShopLists(as(HANBIT))
  addShopLogins(as(HANBIT), 'hanbit')
  const size = amount === 'large' ? { clients: 5000, orders: 20_000 } : { clients: 230, orders: 450 }
  addYearOfWork(as(HANBIT), 1, size)
  addYearOfWork(as(SAEROM), 2, { clients: 30, orders: 55 })
  addServices(as(OPERATOR), 'corvanta')
  addYearOfWork(as(OPERATOR), 3, { clients: 30, orders: 55 })
  addSharingCompanies(as(HANBIT))
}

/** Draws a demo file when it is first opened. */
export const drawFile = (sketch: Row): Uint8Array =>
  sketch.product ? productImage(...sketch.product) : drawDocument(sketch)
