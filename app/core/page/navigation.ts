import type { RouteLocation, Router } from 'vue-router'
import { isDesktop } from '../environment'
import { flushUrl } from '../files/deferred-url'

let router: Router | undefined

/** Called once at start, so that services can navigate. */
export function setRouter(pageRouter: Router): void {
  router = pageRouter
}

export const pageName = ({ name, path }: Pick<RouteLocation, 'name' | 'path'>): string => String(name ?? path)

/** `kept`: the page stays alive while others are shown. */
export function shownPage(): { name: string; kept: boolean } {
  const route = router?.currentRoute.value
  return { name: route ? pageName(route) : '', kept: route?.meta.keepAlive === true }
}

export async function goTo(path: string): Promise<void> {
  await router?.push(path)
}

export function isOnLoginPage(): boolean {
  flushUrl()
  return /^#\/login(?:[/?]|$)/.test(location.hash) || /^\/login\/?$/.test(location.pathname)
}

/** In a browser this reloads the page. */
export function openLoginPage(): void {
  flushUrl()
  if (isDesktop() || location.protocol === 'file:') location.hash = '#/login'
  else location.assign('/login')
}
