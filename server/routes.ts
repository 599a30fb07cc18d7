/*
 * Joins the route lists of the server's areas into the single array `routes`. Paths, handlers and
 * access rules are declared in the area modules, and nothing is changed here, so a new module
 * takes part only after its list is imported and spread below.
 */
import type { Route } from './engine'
import { announcementRoutes } from './announcements/routes'
import { claimRoutes } from './claims/routes'
import { clientRoutes } from './clients/routes'
import { companyRoutes } from './companies/routes'
import { deviceGroupRoutes } from './devices/routes'
import { hostRoutes } from './host/routes'
import { institutionRoutes } from './institutions/routes'
import { intakeRoutes } from './intake/routes'
import { migrationRoutes } from './migration/routes'
import { noticeRoutes } from './notices/routes'
import { orderRoutes } from './orders/routes'
import { paymentRoutes } from './payments/routes'
import { eDocumentRoutes } from './relays/e-documents'
import { journalRoutes } from './relays/journal'
import { messageRoutes } from './relays/messages'
import { pageRoutes } from './relays/pages'
import { sessionRoutes } from './session/routes'
import { siteRoutes } from './sites/routes'
import { staffRoutes } from './staff/routes'
import { stockRoutes } from './stock/routes'

/**
 * The lists keep their order, both among each other and inside. Office routes arrive within
 * `messageRoutes` and account recovery within `sessionRoutes`, so neither is listed again.
 */
export const routes: Route[] = [
  ...sessionRoutes,
  ...companyRoutes,
  ...staffRoutes,
  ...announcementRoutes,
  ...clientRoutes,
  ...institutionRoutes,
  ...intakeRoutes,
  ...noticeRoutes,
  ...orderRoutes,
  ...stockRoutes,
  ...deviceGroupRoutes,
  ...claimRoutes,
  ...paymentRoutes,
  ...eDocumentRoutes,
  ...messageRoutes,
  ...journalRoutes,
  ...pageRoutes,
  ...migrationRoutes,
  ...hostRoutes,
  ...siteRoutes,
]
