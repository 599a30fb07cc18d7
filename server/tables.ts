/*
 * Merges the table definitions of the modules into one map from table name to definition. The
 * modules share one set of names: if two of them define the same table, the later spread replaces
 * the earlier definition without an error. A new module's tables belong in this map too.
 */
import type { Tables } from './engine'
import { announcementTables } from './announcements/routes'
import { claimTables } from './claims/tables'
import { clientTables } from './clients/tables'
import { companyTables } from './companies/tables'
import { deviceTables } from './devices/tables'
import { institutionTables } from './institutions/tables'
import { intakeTables } from './intake/routes'
import { noticeTables } from './notices/routes'
import { orderTables } from './orders/tables'
import { paymentTables } from './payments/tables'
import { relayTables } from './relays/tables'
import { staffTables } from './staff/tables'
import { stockTables } from './stock/tables'

export const tables: Tables = {
  ...companyTables,
  ...staffTables,
  ...announcementTables,
  ...clientTables,
  ...institutionTables,
  ...intakeTables,
  ...noticeTables,
  ...orderTables,
  ...stockTables,
  ...deviceTables,
  ...claimTables,
  ...paymentTables,
  ...relayTables,
}
