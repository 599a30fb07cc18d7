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

/** How to sign in at each supplier shop; the host names are settings. */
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

/** A host is set as its bare name, or as a whole origin where the shop is not on the secure standard port. */
const origins = (hosts: string[]): URL[] =>
  hosts.map((host) => parse(host.includes('://') ? host : `https://${host}`)).filter((url) => url !== null)

const isUnder = (host: string, own: string) => host === own || host.endsWith(`.${own}`)

/** Whether an address lies on the shop's own host or below it. */
export function isOnShop(address: string, site: ShopKey): boolean {
  const url = parse(address)
  if (!url || !/^https?:$/.test(url.protocol)) return false
  return origins(settings().shops[site]).some((own) => isUnder(url.hostname, own.hostname))
}

/** Whether the shop reads a cookie of this domain, which may be the shop's host, one above it or one below. */
export function isShopCookie(domain: string, site: ShopKey): boolean {
  const host = domain.replace(/^\./, '')
  return origins(settings().shops[site]).some(
    (own) => isUnder(host, own.hostname) || isUnder(own.hostname, host),
  )
}

export const detectSite = (address: string): ShopKey | null =>
  (Object.keys(CATALOG_SITES) as ShopKey[]).find((site) => isOnShop(address, site)) ?? null

/** A page of the shop: on the host of `near` where that is a set one, so that the session of that page holds. */
export function shopPage(site: ShopKey, path: string, near = ''): string {
  const own = origins(shopHosts(site))
  const host = parse(near)?.hostname
  return new URL(path, own.find((url) => url.hostname === host) ?? own[0]).href
}
