// @vitest-environment happy-dom
import { nextTick } from 'vue'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { $globalState, $setGlobalState, hasFeature, isCompany } from './global-state'
import { globalMessageSystem } from '../dialogs/message-centre'
import { clearAllStorage, expiredCookies } from './purge'
import { loadSecretStorage, secretStorage } from './secret-storage'
import {
  awaitsCompany,
  clearSession,
  currentUser,
  enterCompany,
  followOtherWindows,
  mergeUser,
  restoreSession,
  session,
  startSession,
  visitedCompany,
} from './session'
import { resetForLogin } from './sign-out'
import { isTokenValid } from './token'

/**
 * Only the payload is real. Its `exp` counts seconds, as the table of `isTokenValid` below shows.
 */
const token = (payload: object) => `h.${btoa(JSON.stringify(payload))}.s`
/**
 * Two values count as secrets here: the certificate's password and the resident number. The
 * certificate's id stays readable in the stored record.
 */
const kim = {
  id: 'kim',
  name: '김하나',
  user_name: '김하나',
  company: '하나의료기',
  company_key: 32,
  company_certificate_id: '하나의료기',
  company_certificate_pw: 'certificate secret',
  resident_number: '8001011234567',
  company_features: ['diabetes'],
}
/**
 * Collects across all tests and is not emptied by `beforeEach`, so a test may compare only the
 * last entries.
 */
const branchIds: string[] = []

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  // Stands in for the host's encryption.
  window.DesktopBridge = {
    isDesktop: true,
    updateBranchId: (id: string) => branchIds.push(id),
    // `btoa` throws on characters beyond Latin-1. That suffices for the ASCII secrets of `kim`; a
    // test that encrypts Korean text has to replace both functions.
    protectSecrets: async (plain: string[]) => plain.map((text) => btoa(text)),
    revealSecrets: async (kept: string[]) => kept.map((text) => atob(text)),
  } as never
})

// The second argument is the current time in milliseconds: 2,000,000 ms are 2000 s, so an end at
// 1000 has passed and one at 3000 has not. A token whose payload cannot be read counts as valid,
// which lets other tests sign in with a plain 't'.
test.each([
  ['expired', token({ exp: 1000 }), false],
  ['not yet expired', token({ exp: 3000 }), true],
  ['without an end', token({ user: 1 }), true],
  ['not readable', 'nonsense', true],
  ['missing', null, false],
])('a token that is %s', (_, value, valid) => expect(isTokenValid(value, 2_000_000)).toBe(valid))

test('signing out in another window ends this one’s session too', async () => {
  followOtherWindows()
  await startSession('t', kim)
  location.hash = '#/order'
  // Sent by hand, because a browser reports storage changes only to the other windows. The record
  // is still there with the same user and company, so this first event must change nothing.
  window.dispatchEvent(new StorageEvent('storage', { key: 'userInfo' }))
  expect(currentUser()?.id).toBe('kim')
  localStorage.clear()
  window.dispatchEvent(new StorageEvent('storage', { key: 'userInfo' }))
  expect([currentUser(), session.signedIn, location.hash]).toEqual([null, false, '#/login'])
})

describe('the stored record', () => {
  test('contains no secret in plain text and is complete after a restart', async () => {
    await startSession('t', kim)
    const kept = localStorage.getItem('userInfo')!
    expect(kept).toContain('하나의료기')
    expect(kept).not.toMatch(/certificate secret|8001011234567/)

    // Plays the restart: it reads the record from storage again, decrypts the secrets and
    // overwrites both the user and the global state.
    await restoreSession()
    // Only the global state holds the secrets.
    expect(currentUser()).toMatchObject({ id: 'kim', company_certificate_id: '하나의료기' })
    expect(JSON.stringify(currentUser())).not.toMatch(/certificate secret|8001011234567/)
    expect($globalState.company_certificate_pw).toBe('certificate secret')
    expect($globalState.id).toBe('kim')
  })

  test('is stored without secrets if they cannot be encrypted', async () => {
    // The record without its secrets is written before the encryption starts, so a rejection
    // leaves that version in storage. The secrets then last only as long as the global state.
    window.DesktopBridge!.protectSecrets = () => Promise.reject(new Error('no key'))
    await startSession('t', kim)
    expect(JSON.parse(localStorage.getItem('userInfo')!)).not.toHaveProperty('company_certificate_pw')
    expect($globalState.company_certificate_pw).toBe('certificate secret')
  })

  test('is not stored again if the user signs out during the encryption', async () => {
    const started = startSession('t', kim)
    // `startSession` has already run up to its first wait, so the token and the open record are
    // stored and are deleted here. When the encryption ends, `storeUser` finds that the user is no
    // longer the one it began with and skips its second write.
    clearSession()
    await started
    expect(localStorage).toHaveLength(0)
  })

  test('is updated with new data from the server', async () => {
    await startSession('t', kim)
    await mergeUser({ company: '새이름의료기', company_features: ['assistive'] })
    // Fields without an id, as in the call before, count as the signed-in user's. This id differs
    // from 'kim', so the whole update is dropped, including the company name.
    await mergeUser({ id: 'lee', company: '남의 회사' })
    expect($globalState).toMatchObject({ company_name: '새이름의료기', manager_name: '김하나' })
    await restoreSession()
    // The password survives two updates because `mergeUser` takes the secrets back from the global
    // state before it stores the record. The user's own record lacks them and would have erased
    // them.
    expect($globalState.company_certificate_pw).toBe('certificate secret')
    expect(hasFeature('assistive')).toBe(true)
    expect(JSON.parse(localStorage.getItem('userInfo')!).company).toBe('새이름의료기')
  })
})

test('the next user finds nothing of the last one', async () => {
  await startSession('t', { ...kim, bank_number: '110-123' })
  $globalState.cmsWithdrawalFilters = { search: '홍길동' }
  globalMessageSystem.addMessage({ title: '홍길동 청구 완료' })
  secretStorage.setItem('orderPageState', '{"searchQuery":"홍길동"}')
  // A draft, unlike the other entries. It must outlast the reset, since opening the login page is
  // not a logout.
  localStorage.setItem('bulkOrder_32', 'typed rows')
  const before = session.number

  await resetForLogin()
  expect(session.number).toBeGreaterThan(before)
  expect(Object.keys(localStorage)).toEqual(['bulkOrder_32'])
  expect([globalMessageSystem.messages, secretStorage.getItem('orderPageState')]).toEqual([[], null])

  await startSession('t2', { id: 'lee', company_id: '43' })
  // Lets Vue flush its queued updates before the state and the reported branches are compared.
  await nextTick()
  // The second record has no name, bank number or features, so a value that had not been cleared
  // would still show up here.
  expect(JSON.stringify($globalState)).not.toMatch(/김하나|홍길동|110-123|diabetes|secret/)
  // One matching number is enough, and the number 43 matches the text '43' of the record.
  expect(isCompany(32, 43)).toBe(true)
  // The three entries come from the first login, the reset and the second login, in this order.
  expect(branchIds.slice(-3)).toEqual(['32', 'UNKNOWN', '43'])
})

test('last searches and messages are encrypted on the disk and there at the next start', async () => {
  window.DesktopBridge!.protectSecrets = async (plain) => plain.map((text) => btoa(encodeURIComponent(text)))
  window.DesktopBridge!.revealSecrets = async (kept) => kept.map((text) => decodeURIComponent(atob(text)))
  secretStorage.setItem('orderPageState', '{"searchQuery":"홍길동"}')
  // `setItem` returns before the encrypted text is on the disk, so the test has to poll for it.
  await vi.waitFor(() => expect(localStorage.getItem('orderPageState')).toMatch(/^protected:(?!.*홍길동)/))
  // Empties only the memory, as a restart would. What is read afterwards must come from the disk.
  secretStorage.forget()
  // Lacks the `protected:` prefix, so decryption returns it unchanged. That equality makes
  // `loadSecretStorage` store it again, this time encrypted.
  localStorage.setItem('rentalPageState', '{"searchQuery":"이바다"}')
  await loadSecretStorage()
  expect(secretStorage.getItem('orderPageState')).toContain('홍길동')
  // Stored by an earlier version.
  expect(secretStorage.getItem('rentalPageState')).toContain('이바다')
  await vi.waitFor(() => expect(localStorage.getItem('rentalPageState')).toMatch(/^protected:/))
})

test('a restored user finds the messages of the last start', async () => {
  localStorage.setItem('userInfo', JSON.stringify({ id: 'kim', company_key: 32 }))
  const messages = `protected:${btoa('[{"title":"stored"}]')}`
  // The key must match what `showUser` builds from the id and the company: 'kim' and 32 give
  // `kim@32`. The messages have to be decrypted before the user is shown, or the list would start
  // empty.
  localStorage.setItem('globalMessages_kim@32', messages)
  await restoreSession()
  expect(globalMessageSystem.messages).toMatchObject([{ title: 'stored' }])
})

test('a super-administrator who has not chosen a company stays signed in on the login page', async () => {
  // Without a company key and with a token that counts as valid, `awaitsCompany` is true. The
  // reset then reports false and keeps the user.
  await startSession('t', { id: 'root', isSuperadmin: true })
  expect(await resetForLogin()).toBe(false)
  expect(currentUser()?.id).toBe('root')
})

test('a visit to a company lasts over a restart and ends with the session', async () => {
  await enterCompany('t', { id: 'root', company_key: 32 }, '한빛메디케어')
  // The visit is kept in its own storage entries and not in the user's record, so it can be read
  // again after the restart. `clearSession` deletes these entries along with the login.
  await restoreSession()
  expect([visitedCompany(), awaitsCompany()]).toEqual(['한빛메디케어', false])
  clearSession()
  expect(visitedCompany()).toBeNull()
})

test('setGlobalState changes existing keys only', () => {
  $setGlobalState('unheard_of', 1)
  expect($globalState).not.toHaveProperty('unheard_of')
  $setGlobalState('company_fax', '2')
  expect($globalState.company_fax).toBe('2')
})

describe('purge', () => {
  const all = {
    token: 't',
    userInfo: '{}',
    savedLoginId: 'kim',
    dismissedNotiIds_kim: '[1]',
    dismissedNotiIds_lee: '[2]',
    lastPrescriptionCheck_32: '2026-03-09',
    bulkOrder_32: 'rows',
    act_extension_1_7: 'payment',
    orderRentalModal_7: 'memo',
    'floorPlan_kim@32': 'shelves',
    orderPageState: '{}',
    oxygenClaimFormSections: '{}',
  }
  // Kept in every case below, even after a logout.
  const always = [
    'oxygenClaimFormSections',
    'dismissedNotiIds_kim',
    'dismissedNotiIds_lee',
    'act_extension_1_7',
  ]
  // Unfinished work, which goes at a logout but stays when only the login page opens.
  const unfinished = ['bulkOrder_32', 'lastPrescriptionCheck_32', 'orderRentalModal_7', 'floorPlan_kim@32']
  // With `saveIdChecked` there are 13 entries. A logout leaves 6 of them and the login page 10,
  // where only the token, the user and the page's last search go. An empty `saveIdChecked` also
  // removes the saved login id.
  test.each([
    ['logout', 'true', [...always, 'saveIdChecked', 'savedLoginId']],
    ['logout', '', always],
    ['login-page', 'true', [...unfinished, ...always, 'saveIdChecked', 'savedLoginId']],
  ] as const)('%s with "save id" %j', (reason, saveId, kept) => {
    Object.entries({ ...all, saveIdChecked: saveId }).forEach(([key, value]) =>
      localStorage.setItem(key, value),
    )
    sessionStorage.setItem('orderPageVisited', 'true')
    clearAllStorage(reason)
    // The order of the keys does not matter. The expected list is copied first because `sort`
    // changes an array in place.
    expect(Object.keys(localStorage).sort()).toEqual([...kept].sort())
    expect(sessionStorage).toHaveLength(0)
  })

  test('cookies expire without a domain and in both forms of the host', () => {
    // Three entries give six texts: two of them count as cookies, and each is expired in three
    // forms. Splitting at the path leaves only the domain part to compare.
    expect(
      expiredCookies('sid=1; flag; =x', 'app.example').map((cookie) => cookie.split(';path=/')[1]),
    ).toEqual([
      '',
      ';domain=app.example',
      ';domain=.app.example',
      '',
      ';domain=app.example',
      ';domain=.app.example',
    ])
  })
})
