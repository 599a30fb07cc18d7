import type { ShopKey } from '@bridge'
import { existsSync, readFileSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import type { BrowserContext, Cookie } from 'playwright-core'
import { createSessionStore } from '../common/session'
import { isShopCookie } from './sites'

export const shopSessions = createSessionStore('catalog-pw')

/** The shop's cookies from the last visit, in the format for a new browser context. */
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
 * Stores the shop's cookies together with their account, so that no other account uses them. If that fails, the next
 * visit signs in again.
 */
export async function saveSession(context: BrowserContext, site: ShopKey, loginId?: string) {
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
