import { reactive } from 'vue'
import { $globalState, clearGlobalState, fillGlobalState } from './global-state'
import { flushUrl } from '../files/deferred-url'
import { globalMessageSystem } from '../dialogs/message-centre'
import { openLoginPage } from '../page/navigation'
import { loadSecretStorage } from './secret-storage'
import { protectSecrets, revealSecrets } from './secrets'
import { isTokenValid, storedToken } from './token'
import { companyKeyOf, isSuperadmin, SECRET_FIELDS, splitSecrets, type StoredUserInfo } from './user-record'

/**
 * `number` increases with every new user: components keyed by it are recreated. `signedIn` follows the stored login.
 */
export const session = reactive({ number: 1, signedIn: false })

let user: StoredUserInfo | null = null

/** The signed-in user's record without its secrets, or null. Only the global state holds the secrets. */
export const currentUser = (): Readonly<StoredUserInfo> | null => user

/** Fills the global state from the stored login. Runs before anything reads the state. */
export async function restoreSession(): Promise<void> {
  // It contains the user's messages, which `showUser` reads.
  await loadSecretStorage()
  const kept = localStorage.getItem('userInfo')
  if (!kept) return
  try {
    const record = JSON.parse(kept) as StoredUserInfo
    const fields = SECRET_FIELDS.filter((field) => typeof record[field] === 'string')
    const secrets = await revealSecrets(fields.map((field) => record[field] as string))
    fields.forEach((field, index) => (record[field] = secrets[index]))
    user = splitSecrets(record).open
    if (companyKeyOf(record) || isSuperadmin(record)) showUser(record)
  } catch (error) {
    console.error('localStorage userInfo 복원 실패:', (error as Error).message)
  }
}

/** Await it before reloading the page. */
export async function storeSession(token: string, record: StoredUserInfo): Promise<void> {
  localStorage.setItem('token', token)
  await storeUser(record)
}

/** Called at login and when a company is entered. Clears the last user's state first. */
export async function startSession(token: string, record: StoredUserInfo): Promise<void> {
  session.number++
  clearGlobalState()
  const stored = storeSession(token, record)
  showUser(record)
  await stored
}

/** Updates the signed-in user with fields from the server. A late response about another user is ignored. */
export async function mergeUser(fields: Partial<StoredUserInfo>): Promise<void> {
  if (!user || !storedToken() || String(fields.id ?? user.id) !== String(user.id)) return
  const secrets = SECRET_FIELDS.map((field) => [field, $globalState[field]])
  const merged: StoredUserInfo = { ...user, ...Object.fromEntries(secrets), ...fields }
  showUser(merged)
  await storeUser(merged)
}

function showUser(record: StoredUserInfo): void {
  fillGlobalState(record)
  session.signedIn = isTokenValid()
  // Messages are separate for each company of a user.
  globalMessageSystem.setUserId([record.id, companyKeyOf(record)].filter(Boolean).join('@'))
}

/** Stores the record at once, and its secrets when they are encrypted. If that fails, they are not stored. */
async function storeUser(record: StoredUserInfo): Promise<void> {
  const { open, fields, secrets } = splitSecrets(record)
  user = open
  localStorage.setItem('userInfo', JSON.stringify(open))
  try {
    const kept = await protectSecrets(secrets)
    if (user !== open) return
    const hidden = Object.fromEntries(fields.map((field, index) => [field, kept[index]]))
    localStorage.setItem('userInfo', JSON.stringify({ ...open, ...hidden }))
  } catch {
    console.warn('비밀 정보를 보호할 수 없어 저장하지 않았습니다.')
  }
}

/** A super-administrator's visit to a company lasts as long as the token, also across restarts. */
const VISIT_KEYS = ['isSuperadminImpersonating', 'impersonatedCompanyName']

/** Signs a super-administrator in to a company. Await it, then reload the page. */
export async function enterCompany(token: string, record: StoredUserInfo, name: string): Promise<void> {
  localStorage.setItem('isSuperadminImpersonating', 'true')
  localStorage.setItem('impersonatedCompanyName', name)
  await startSession(token, record)
}

/** The name of the company that a super-administrator is visiting, or null. */
export const visitedCompany = (): string | null =>
  localStorage.getItem('isSuperadminImpersonating') === 'true'
    ? (localStorage.getItem('impersonatedCompanyName') ?? '')
    : null

/** Whether the user works in a company other than their own. */
export const isGuest = (): boolean =>
  localStorage.getItem('isSwitchedCompany') === 'true' || visitedCompany() !== null

/** Follows a logout or a change of user in another window of the same browser. */
export function followOtherWindows(): void {
  window.addEventListener('storage', ({ key }) => {
    if (!user || (key !== 'userInfo' && key !== null)) return
    const kept = localStorage.getItem('userInfo')
    if (!kept) {
      clearSession()
      return openLoginPage()
    }
    const next = JSON.parse(kept) as StoredUserInfo
    if (String(next.id) !== String(user.id) || String(companyKeyOf(next)) !== String(companyKeyOf(user))) {
      session.signedIn = false
      flushUrl()
      location.reload()
    }
  })
}

/** Deletes the login. Open pages stay until the login page is shown. */
export function clearSession(): void {
  user = null
  session.signedIn = false
  try {
    for (const key of ['token', 'userInfo', ...VISIT_KEYS]) localStorage.removeItem(key)
  } catch (error) {
    console.error('세션 정리 실패:', error)
  }
}

/** A super-administrator who is signed in but has not entered a company: the login page shows the company list. */
export const awaitsCompany = (): boolean => isTokenValid() && isSuperadmin(user) && !companyKeyOf(user)
