export const storedToken = (): string | null => localStorage.getItem('token') || null

/** What the token says about itself: when it was issued and when it ends, in seconds. */
function readToken(token: string): { iat?: unknown; exp?: unknown } {
  try {
    return JSON.parse(atob(token.split('.')[1].replaceAll('-', '+').replaceAll('_', '/'))) ?? {}
  } catch {
    return {}
  }
}

/** When the token ends, in milliseconds; null when it does not say so. */
function tokenExpiry(token: string): number | null {
  const { exp } = readToken(token)
  return typeof exp === 'number' ? exp * 1000 : null
}

/** The server's time when it issued the token, in milliseconds. One without it has at least not ended yet. */
export function issueTime(freshToken: string): number {
  const { iat } = readToken(freshToken)
  return typeof iat === 'number' ? iat * 1000 : Math.min(Date.now(), tokenExpiry(freshToken) ?? Infinity)
}

/** A token that does not tell its end counts as valid: the server's refusal then ends the session. */
export function isTokenValid(token: string | null = storedToken(), now = Date.now()): boolean {
  if (!token) return false
  const expiry = tokenExpiry(token)
  return expiry === null || expiry > now
}
