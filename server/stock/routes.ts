/*
 * Joins the route lists of the stock modules into one and adds a route that names the colors table
 * to list instead of a function to run.
 */
import type { Route } from '../engine'
import { categoryRoutes } from './categories'
import { stockFigureRoutes } from './figures'
import { floorPlanRoutes } from './floor-plan'
import { imageSearchRoutes } from './image-search'
import { insurerProductRoutes } from './insurer-products'
import { itemRoutes } from './items'
import { pickerRoutes } from './picker'

export const stockRoutes: Route[] = [
  ...itemRoutes,
  ...pickerRoutes,
  ...stockFigureRoutes,
  ...floorPlanRoutes,
  ...categoryRoutes,
  ...insurerProductRoutes,
  { on: 'POST /ColorTableGet', list: 'colors' },
  ...imageSearchRoutes,
]
