import type { ShopKey } from '@bridge'
import { existsSync, readFileSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import type { BrowserContext, Cookie } from 'playwright-core'
import { createSessionStore } from '../common/session'
import { isShopCookie } from './sites'

export const shopSessions = createSessionStore('catalog-pw')

/** The shop's cookies after the last visit, in the form from which a browser can start. */
export function storedState(site: ShopKey): { cookies: Cookie[]; origins: [] } | undefined {
  const file = shopSessions.statePathFor(site)
  try {
    const cookies = existsSync(file) && JSON.parse(readFileSync(file, 'utf8')).cookies
    return Array.isArray(cookies) ? { cookies, origins: [] } : undefined
  } catch {
    return undefined
  }
}

/**
 * Keeps the shop's own cookies, and whose they are: both files change together, so that a session is never taken for
 * another account's. A failure only means that the next visit signs in anew.
 */
export async function keepSession(context: BrowserContext, site: ShopKey, loginId?: string) {
  try {
    const cookies = (await context.cookies()).filter(({ domain }) => isShopCookie(domain, site))
    await mkdir(shopSessions.sessionDir(), { recursive: true, mode: 0o700 })
    await writeFile(shopSessions.statePathFor(site), JSON.stringify({ cookies, origins: [] }), {
      mode: 0o600,
    })
    if (loginId) shopSessions.writeStoredLoginId(site, loginId)
  } catch {
    // The window may be closed already.
  }
}
