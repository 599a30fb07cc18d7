import type { CatalogCredentials, ShopKey } from '@bridge'
import type { Page } from 'playwright-core'
import { keepSecret } from '../common/redact'
import { actAndSettle, click, fill, open } from './page-steps'
import { CATALOG_SITES, isOnShop, shopPage } from './sites'

/** Null unless the account belongs to this shop and has a name and a password. */
export function usableAccount(
  account: CatalogCredentials | null | undefined,
  site: ShopKey | null,
): CatalogCredentials | null {
  keepSecret(account?.login_pw)
  const isForShop = !account?.site_id || account.site_id === site
  return isForShop && account?.login_id && account.login_pw ? account : null
}

/** Whether the page offers to sign out. */
async function isLoggedInHere(page: Page): Promise<boolean> {
  try {
    const links = page.locator('a[href*="logout"]').or(page.locator('a', { hasText: '로그아웃' }))
    return (await links.count()) > 0
  } catch {
    return false
  }
}

/** Signs in on the shop's own page. Check with `isLoggedInHere` whether the shop accepted the account. */
async function login(page: Page, site: ShopKey, { login_id, login_pw }: CatalogCredentials) {
  const { login, idField, passwordField, loginButton } = CATALOG_SITES[site]
  await open(page, shopPage(site, login, page.url()))
  if (!isOnShop(page.url(), site)) throw new Error('The sign-in page led away from the shop')
  await fill(page, idField, login_id)
  await fill(page, passwordField, login_pw)
  await actAndSettle(page, () => click(page, loginButton))
}

/** Opens a page of the shop with the given account. `signedInAs` is the account of the session, if known. */
export async function openSignedIn(
  page: Page,
  address: string,
  site: ShopKey | null,
  account: CatalogCredentials | null,
  signedInAs?: string,
): Promise<boolean> {
  await open(page, address)
  const loggedIn = await isLoggedInHere(page)
  if (!site || !account || (loggedIn && signedInAs === account.login_id)) return loggedIn
  if (loggedIn) await logout(page, site)
  await login(page, site, account)
  await open(page, address)
  return isLoggedInHere(page)
}

const logout = (page: Page, site: ShopKey) =>
  actAndSettle(page, () => open(page, shopPage(site, CATALOG_SITES[site].logout, page.url())))
