import type { ShopKey } from '@bridge'
import { settings } from '../../settings'
import { shopHosts } from '../automation-settings'

interface CatalogSite {
  login: string
  logout: string
  idField: string
  passwordField: string
  loginButton: string
}

/** How to sign in at each supplier shop. The host names are in the settings. */
export const CATALOG_SITES: Record<ShopKey, CatalogSite> = {
  haimedi: {
    login: '/member/login',
    logout: '/member/logout.php',
    idField: '#loginId',
    passwordField: '#loginPwd',
    loginButton: 'button.btn_member_login',
  },
  eroum: {
    login: '/bbs/login.php',
    logout: '/bbs/logout.php',
    idField: '#user-id',
    passwordField: '#user-pass',
    loginButton: 'input.btn_submit_01',
  },
  kaha: {
    login: '/member/login.php',
    logout: '/member/logout.php',
    idField: '#loginId',
    passwordField: '#loginPwd',
    loginButton: 'button.skinbtn.point2.l-login',
  },
  medall: {
    login: '/member/login.php',
    logout: '/member/logout.php',
    idField: '#loginId',
    passwordField: '#loginPwd',
    loginButton: 'button[type="submit"]',
  },
}

const parse = (address: string) => (URL.canParse(address) ? new URL(address) : null)

/** A setting contains a host name, or a whole origin if the shop doesn't use https on the standard port. */
const origins = (hosts: string[]): URL[] =>
  hosts.map((host) => parse(host.includes('://') ? host : `https://${host}`)).filter((url) => url !== null)

const isUnder = (host: string, own: string) => host === own || host.endsWith(`.${own}`)

/** Whether a URL is on the shop's host or a subdomain. */
export function isOnShop(address: string, site: ShopKey): boolean {
  const url = parse(address)
  if (!url || !/^https?:$/.test(url.protocol)) return false
  return origins(settings().shops[site]).some((own) => isUnder(url.hostname, own.hostname))
}

/** Whether a cookie's domain is the shop's host, a parent domain or a subdomain. */
export function isShopCookie(domain: string, site: ShopKey): boolean {
  const host = domain.replace(/^\./, '')
  return origins(settings().shops[site]).some(
    (own) => isUnder(host, own.hostname) || isUnder(own.hostname, host),
  )
}

export const detectSite = (address: string): ShopKey | null =>
  (Object.keys(CATALOG_SITES) as ShopKey[]).find((site) => isOnShop(address, site)) ?? null

/** URL of a page of the shop. Uses the host of `near` if it is one of the shop's, to stay in the same session. */
export function shopPage(site: ShopKey, path: string, near = ''): string {
  const own = origins(shopHosts(site))
  const host = parse(near)?.hostname
  return new URL(path, own.find((url) => url.hostname === host) ?? own[0]).href
}
