import { reactive } from 'vue'
import { $globalState, clearGlobalState, fillGlobalState } from '../global-state'
import { flushUrl } from '../deferred-url'
import { globalMessageSystem } from '../message-centre'
import { openLoginPage } from '../navigation'
import { protectSecrets, revealSecrets } from './secrets'
import { isTokenValid, storedToken } from './token'
import { companyKeyOf, isSuperadmin, SECRET_FIELDS, splitSecrets, type StoredUserInfo } from './user-record'

/**
 * `number` counts up with every new user: whatever is keyed by it starts afresh and shows nothing of the last one.
 * `signedIn` follows the stored login.
 */
export const session = reactive({ number: 1, signedIn: false })

let user: StoredUserInfo | null = null

/** The signed-in user's record, or null. Its secrets stand in the global state and nowhere else. */
export const currentUser = (): Readonly<StoredUserInfo> | null => user

/** Fills the state from what an earlier start left behind. Runs before anything reads the state. */
export async function restoreSession(): Promise<void> {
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

/** Stores token and record. Wait for it before the page is reloaded. */
export async function storeSession(token: string, record: StoredUserInfo): Promise<void> {
  localStorage.setItem('token', token)
  await storeUser(record)
}

/** A login or the entry into a company: nothing of an earlier user is left from here on. */
export async function startSession(token: string, record: StoredUserInfo): Promise<void> {
  session.number++
  clearGlobalState()
  const stored = storeSession(token, record)
  showUser(record)
  await stored
}

/** Takes over what the server says about the signed-in user now; its fields win. A late word about another is dropped. */
export async function mergeUser(fields: Partial<StoredUserInfo>): Promise<void> {
  if (!user || !storedToken() || (fields.id ?? user.id) !== user.id) return
  const secrets = SECRET_FIELDS.map((field) => [field, $globalState[field]])
  const merged: StoredUserInfo = { ...user, ...Object.fromEntries(secrets), ...fields }
  showUser(merged)
  await storeUser(merged)
}

function showUser(record: StoredUserInfo): void {
  fillGlobalState(record)
  session.signedIn = isTokenValid()
  // Somebody who works in several companies has the messages of each to themselves.
  globalMessageSystem.setUserId([record.id, companyKeyOf(record)].filter(Boolean).join('@'))
}

/** The record is readable at once; its secrets follow as soon as they are protected, or never. */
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

/** The marks of a super-administrator's visit last as long as the token, also over a restart of the program. */
const VISIT_MARKS = ['isSuperadminImpersonating', 'impersonatedCompanyName']

/** A super-administrator goes to work inside a company. Wait for it, then load the page anew. */
export async function enterCompany(token: string, record: StoredUserInfo, name: string): Promise<void> {
  localStorage.setItem('isSuperadminImpersonating', 'true')
  localStorage.setItem('impersonatedCompanyName', name)
  await startSession(token, record)
}

/** The company that a super-administrator is visiting, or null. */
export const visitedCompany = (): string | null =>
  localStorage.getItem('isSuperadminImpersonating') === 'true'
    ? (localStorage.getItem('impersonatedCompanyName') ?? '')
    : null

/** Another window of the same browser may sign out, or sign somebody else in; this one must not go on with the last user's pages. */
export function followOtherWindows(): void {
  window.addEventListener('storage', ({ key }) => {
    if (!user || (key !== 'userInfo' && key !== null)) return
    const kept = localStorage.getItem('userInfo')
    if (!kept) {
      clearSession()
      return openLoginPage()
    }
    const next = JSON.parse(kept) as StoredUserInfo
    if (next.id !== user.id || String(companyKeyOf(next)) !== String(companyKeyOf(user))) {
      session.signedIn = false
      flushUrl()
      location.reload()
    }
  })
}

/** Forgets the login; what the page shows stays until the login page is reached. */
export function clearSession(): void {
  user = null
  session.signedIn = false
  try {
    for (const key of ['token', 'userInfo', ...VISIT_MARKS]) localStorage.removeItem(key)
  } catch (error) {
    console.error('세션 정리 실패:', error)
  }
}

/** A super-administrator who is signed in but has not entered a company: the login page shows the company list. */
export const awaitsCompany = (): boolean => isTokenValid() && isSuperadmin(user) && !companyKeyOf(user)
