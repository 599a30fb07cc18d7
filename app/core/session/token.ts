export const storedToken = (): string | null => localStorage.getItem('token') || null

/** When the token ends, in milliseconds; null when it does not say so. */
export function tokenExpiry(token: string): number | null {
  try {
    const payload = token.split('.')[1].replaceAll('-', '+').replaceAll('_', '/')
    const { exp } = JSON.parse(atob(payload))
    return typeof exp === 'number' ? exp * 1000 : null
  } catch {
    return null
  }
}

/** A token that does not tell its end counts as valid: the server's refusal then ends the session. */
export function isTokenValid(token: string | null = storedToken(), now = Date.now()): boolean {
  if (!token) return false
  const expiry = tokenExpiry(token)
  return expiry === null || expiry > now
}
