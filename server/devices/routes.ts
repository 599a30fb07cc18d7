/*
 * Joins the five route lists of the device area into one flat list, group after group in this
 * order.
 */
import type { Route } from '../engine'
import { careRoutes } from './care'
import { inspectionRoutes } from './inspections'
import { rentalRoutes } from './rentals'
import { replacementRoutes } from './replacement'
import { unitRoutes } from './units'

export const deviceGroupRoutes: Route[] = [
  ...unitRoutes,
  ...replacementRoutes,
  ...rentalRoutes,
  ...inspectionRoutes,
  ...careRoutes,
]
