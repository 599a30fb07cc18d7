export const storedToken = (): string | null => localStorage.getItem('token') || null

/** Issue and expiry time, in seconds. */
function readToken(token: string): { iat?: unknown; exp?: unknown } {
  try {
    return JSON.parse(atob(token.split('.')[1].replaceAll('-', '+').replaceAll('_', '/'))) ?? {}
  } catch {
    return {}
  }
}

/** In milliseconds; null if the token has no expiry. */
function tokenExpiry(token: string): number | null {
  const { exp } = readToken(token)
  return typeof exp === 'number' ? exp * 1000 : null
}

/** The server's time when it issued the token, in milliseconds. If unknown: now, but at most the expiry. */
export function issueTime(freshToken: string): number {
  const { iat } = readToken(freshToken)
  return typeof iat === 'number' ? iat * 1000 : Math.min(Date.now(), tokenExpiry(freshToken) ?? Infinity)
}

/** A token without an expiry counts as valid until the server refuses it. */
export function isTokenValid(token: string | null = storedToken(), now = Date.now()): boolean {
  if (!token) return false
  const expiry = tokenExpiry(token)
  return expiry === null || expiry > now
}
