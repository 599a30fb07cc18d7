import type { ShopKey } from '@bridge'
import { SHOPS } from '@bridge'
import { settings } from '../settings'

/** The address of an outside site is not set. The message names the missing setting. */
export class MissingAddress extends Error {
  constructor(name: string, setting: string) {
    super(`${name} 주소가 설정되어 있지 않습니다. 설정 파일의 "${setting}" 값을 확인해 주세요.`)
  }
}

function required(address: string, name: string, setting: string) {
  if (!address) throw new MissingAddress(name, setting)
  return address
}

/** Address of a page of the insurer's care portal; `path` begins with a slash. */
export const portalAddress = (path: string) =>
  required(settings().portal, '공단 요양기관 포털', 'portal') + path

/** Address of a page of the insurer's public site. */
export const publicSiteAddress = (path: string) =>
  required(settings().publicSite, '공단 홈페이지', 'publicSite') + path

/** Host names of a supplier shop, the main one first. */
export function shopHosts(shop: ShopKey): string[] {
  const hosts = settings().shops[shop]
  required(hosts[0] ?? '', SHOPS[shop], `shops.${shop}`)
  return hosts
}
