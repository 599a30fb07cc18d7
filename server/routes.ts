import type { Route } from './engine'
import { sessionRoutes } from './session/routes'

export const routes: Route[] = [...sessionRoutes]
