/*
 * Joins the route lists of the four payment areas into one array, in the order written here.
 */
import type { Route } from '../engine'
import { automaticTransferRoutes } from './automatic-transfer'
import { bankLogRoutes } from './bank-log'
import { ledgerRoutes } from './ledger'
import { virtualAccountRoutes } from './virtual-accounts'

export const paymentRoutes: Route[] = [
  ...ledgerRoutes,
  ...bankLogRoutes,
  ...automaticTransferRoutes,
  ...virtualAccountRoutes,
]
