import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { userData } from '../../paths'
import { removeFile } from '../../platform/move-file'

/**
 * Stores the browser profile, the cookies and the last account of each site between runs. Only the user can read the
 * files.
 */
export function createSessionStore(
  namespace: string,
  { baseDir = userData }: { baseDir?: string | (() => string) } = {},
) {
  if (!namespace) throw new Error('createSessionStore: namespace 가 필요합니다.')
  const sessionDir = () => join(typeof baseDir === 'function' ? baseDir() : baseDir, namespace)
  const statePathFor = (site: string) => join(sessionDir(), `${site}.json`)
  const profileDirFor = (site?: string) => join(sessionDir(), `${site || 'default'}-profile`)
  const accountPathFor = (site: string) => join(sessionDir(), `${site}.account`)

  function readStoredLoginId(site: string): string {
    const file = accountPathFor(site)
    try {
      return site && existsSync(file) ? readFileSync(file, 'utf8').trim() : ''
    } catch {
      return ''
    }
  }

  function writeStoredLoginId(site: string, id: string) {
    if (!site || !id) return
    try {
      mkdirSync(sessionDir(), { recursive: true, mode: 0o700 })
      writeFileSync(accountPathFor(site), id, { encoding: 'utf8', mode: 0o600 })
    } catch {
      // The next run signs in again.
    }
  }

  /** Deletes everything stored for a site. */
  async function discardSession(site: string) {
    for (const pathFor of [accountPathFor, statePathFor, profileDirFor])
      await removeFile(pathFor(site)).catch(() => {})
  }

  /** Another account starts from a clean profile. `onChanged` closes the window that still uses the old one. */
  async function invalidateSessionIfAccountChanged(
    site: string,
    loginId: string,
    onChanged?: () => unknown,
  ): Promise<{ previousLoginId: string; changed: boolean }> {
    const previousLoginId = readStoredLoginId(site)
    const changed = Boolean(loginId && previousLoginId && previousLoginId !== loginId)
    if (changed) {
      await (async () => onChanged?.())().catch(() => {})
      await discardSession(site)
    }
    return { previousLoginId, changed }
  }

  return {
    sessionDir,
    statePathFor,
    profileDirFor,
    accountPathFor,
    readStoredLoginId,
    writeStoredLoginId,
    discardSession,
    invalidateSessionIfAccountChanged,
  }
}
