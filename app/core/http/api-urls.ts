/*
 * Derives the base URLs from the page settings and decides which addresses belong to the server.
 * The getters and `isServerAddress` go through `getEnvironmentConfig`, so a changed setting counts
 * from the next access.
 */
import { isDesktop, pageSettings } from '../environment'

/** Base URLs without a trailing slash. */
interface ApiUrlTable {
  corvanta: string
  tevo: string
  s3Bucket: string
  getCompany: string
}
type EnvironmentConfig = ApiUrlTable & { baseURL: string }

export function getEnvironmentConfig(): EnvironmentConfig {
  const { serverOrigin, brandSite = '', imageStorage = '' } = pageSettings()
  // An empty `serverOrigin` also falls back to the page's own origin.
  const baseURL = serverOrigin || location.origin
  const corvanta = `${baseURL}/api`
  return { baseURL, corvanta, tevo: brandSite, s3Bucket: imageStorage, getCompany: corvanta }
}

export function getKakaoRedirectUri(): string {
  return isDesktop() ? `${getEnvironmentConfig().corvanta}/kakaoMobileCallback` : `${location.origin}/login`
}

/** Computed on each access, because the settings may arrive after the import. */
export const $apiUrls: Readonly<ApiUrlTable> = {
  get corvanta() {
    return getEnvironmentConfig().corvanta
  },
  get tevo() {
    return getEnvironmentConfig().tevo
  },
  get s3Bucket() {
    return getEnvironmentConfig().s3Bucket
  },
  get getCompany() {
    return getEnvironmentConfig().getCompany
  },
}

/** The session's token is sent to these URLs only. */
export function isServerAddress(url: string): boolean {
  let address: URL, server: URL
  try {
    // Relative URLs are resolved against the page; one that cannot be parsed counts as foreign.
    address = new URL(url, location.href)
    server = new URL($apiUrls.corvanta, location.href)
  } catch {
    return false
  }
  // The slash is compared too: "/api/login" belongs to "/api", "/apix" does not.
  const path = server.pathname.replace(/\/$/, '')
  return (
    address.origin === server.origin && (address.pathname === path || address.pathname.startsWith(`${path}/`))
  )
}
