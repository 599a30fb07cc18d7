import type { Router } from 'vue-router'
import { isDesktop } from './environment'
import { flushUrl } from './deferred-url'

let router: Router | undefined

/** Named once, at start, so that services can lead the user somewhere. */
export function setRouter(pageRouter: Router): void {
  router = pageRouter
}

/** The page that is shown, and whether it lives on while others are. */
export function shownPage(): { name: string; kept: boolean } {
  const route = router?.currentRoute.value
  return { name: String(route?.name ?? route?.path ?? ''), kept: route?.meta.keepAlive === true }
}

export async function goTo(path: string): Promise<void> {
  await router?.push(path)
}

export function isOnLoginPage(): boolean {
  flushUrl()
  return /^#\/login(?:[/?]|$)/.test(location.hash) || /^\/login\/?$/.test(location.pathname)
}

/** In the desktop program the router takes over; a browser loads the login page anew. */
export function openLoginPage(): void {
  flushUrl()
  if (isDesktop() || location.protocol === 'file:') location.hash = '#/login'
  else location.assign('/login')
}
