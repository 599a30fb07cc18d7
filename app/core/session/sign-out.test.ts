// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { Router } from 'vue-router'
import { $dialog, dialogRequests, settleDialog } from '../dialogs/dialog'
import { setRouter } from '../page/navigation'
import { confirmLeave, useUnsaved } from '../page/unsaved'
import { consumeAppUpdateNotice, takeParkedAppUpdate } from './app-update'
import { protectDraft, readDraft } from './drafts'
import { startSession } from './session'
import { resetForLogin, signOut } from './sign-out'

const push = vi.fn(async () => {})
const apiRequest = vi.fn()
const forgetUser = vi.fn(async () => {})

beforeEach(async () => {
  vi.clearAllMocks()
  localStorage.clear()
  setRouter({ push } as unknown as Router)
  window.DesktopBridge = {
    isDesktop: true,
    updateBranchId: () => {},
    // An empty answer is enough, since this user has no secrets to encrypt. A test that protects a
    // draft must replace it, because the number of texts has to match.
    protectSecrets: async () => [],
    apiRequest,
    forgetUser,
  } as never
  await startSession('t', { id: 'kim', company_key: 32 })
  // The draft that makes a logout ask its question. Tests that expect none have to remove it.
  localStorage.setItem('bulkOrder_32', 'typed rows')
})

/** Answers the question whether unsaved input may be lost. */
async function answer(yes: boolean) {
  // The caller has started `signOut` without awaiting it; this lets it run until its dialog is
  // open.
  await flushPromises()
  expect(dialogRequests.map((request) => 'options' in request && request.options)).toMatchObject([
    { title: '저장하지 않은 내용이 있습니다.', ok: '로그아웃' },
  ])
  settleDialog(dialogRequests[0].id, yes ? 'ok' : null)
}

test('a logout asks before it deletes drafts in storage or input on the page', async () => {
  // Not awaited, because it ends only after the question has been answered. Awaiting it here would
  // block the test for good.
  void signOut()
  await answer(false)
  await flushPromises()
  expect([apiRequest.mock.calls.length, localStorage.getItem('bulkOrder_32')]).toEqual([0, 'typed rows'])

  localStorage.removeItem('bulkOrder_32')
  const discard = vi.fn()
  const scope = effectScope()
  // The scope takes the place of a component, in which `useUnsaved` would normally run. The draft
  // is gone by now, so the question can come only from this input.
  scope.run(() => useUnsaved({ isChanged: () => true, discard }))
  void signOut()
  await answer(true)
  await flushPromises()
  scope.stop()
  expect([discard.mock.calls.length, await confirmLeave('새로고침')]).toEqual([1, true])
})

test('a reload asks before it interrupts a running task', async () => {
  const notice = $dialog.busy('팩스 발송 중...')
  const leaving = confirmLeave('새로고침')
  // The busy notice is itself in the list of requests, so the question is the last entry and not
  // the first.
  const question = dialogRequests.at(-1)!
  expect(question).toMatchObject({ options: { title: '진행 중인 작업이 있습니다.' } })
  settleDialog(question.id, null)
  expect([await leaving, dialogRequests.map(({ type }) => type)]).toEqual([false, ['busy']])
  notice.close()
  expect([dialogRequests.length, await confirmLeave('새로고침')]).toEqual([0, true])
})

test('a logout informs the server, clears the storage and opens the login page', async () => {
  apiRequest.mockResolvedValue({ success: true, data: {}, status: 200 })
  const end = signOut()
  await answer(true)
  await end
  expect(apiRequest.mock.calls[0].slice(0, 2)).toEqual(['post', `${location.origin}/api/logout`])
  expect(localStorage).toHaveLength(0)
  expect(forgetUser).toHaveBeenCalledOnce()
  expect(push).toHaveBeenCalledWith('/login')
  // A page that closes after the logout may still have stored its draft.
  localStorage.setItem('bulkOrder_32', 'typed rows')
  // The same reset keeps this key when nobody has logged out. After a logout it must go, or the
  // late draft would stay on the disk.
  await resetForLogin()
  expect(localStorage).toHaveLength(0)
})

test('a logout leaves the drafts of others to them, under a new key', async () => {
  // Each protected text carries the number of its key. `forgetUser` raises the number, after which
  // older texts decrypt to "", like those under a deleted key.
  let key = 1
  Object.assign(window.DesktopBridge!, {
    protectSecrets: async (plain: string[]) => plain.map((text) => `${key} ${btoa(text)}`),
    revealSecrets: async (kept: string[]) =>
      kept.map((text) => (text.startsWith(`${key} `) ? atob(text.split(' ')[1]) : '')),
    forgetUser: async () => void key++,
  })
  localStorage.clear()
  // Must run while kim is signed in, since the draft belongs to the user who protects it.
  localStorage.setItem('bulkOrder_32_kim', await protectDraft('rows of kim'))
  await resetForLogin()
  await startSession('t', { id: 'lee', company_key: 32 })
  // No logout has happened, so key 1 could still decrypt the text. The null therefore comes from
  // the change of user and not from the encryption.
  expect(await readDraft('bulkOrder_32_kim')).toBeNull()
  localStorage.setItem('bulkOrder_32_lee', await protectDraft('rows of lee'))
  const end = signOut()
  await answer(true)
  await end
  await resetForLogin()
  // The logout has changed the key from 1 to 2 and deleted lee's draft, but not kim's.
  expect([key, Object.keys(localStorage)]).toEqual([2, ['bulkOrder_32_kim']])

  await startSession('t', { id: 'lee', company_key: 32 })
  // Nothing of their own is lost, so there is no question.
  await signOut()
  await resetForLogin()
  await startSession('t', { id: 'kim', company_key: 32 })
  // Readable only if each logout has encrypted the draft again under the new key; a text left
  // under key 1 would have become "".
  expect(await readDraft('bulkOrder_32_kim')).toBe('rows of kim')
})

test('if the logout request fails, the user is signed out here and sees one message', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  apiRequest.mockResolvedValue({ success: false, error: 'refused' })
  void signOut()
  await answer(true)
  await flushPromises()
  // The storage is already empty while the message is still open. The login page follows only once
  // the message is closed.
  expect(localStorage).toHaveLength(0)
  expect(dialogRequests.map((request) => request.type === 'alert' && request.title)).toEqual([
    '로그아웃 실패',
  ])
  expect(push).not.toHaveBeenCalled()
  settleDialog(dialogRequests[0].id, undefined)
  await flushPromises()
  expect(push).toHaveBeenCalledWith('/login')
})

// The last two columns tell whether the login is deleted and which version is announced. The very
// first start has no previous version: it deletes the login but announces nothing.
test.each([
  ['a new version', { updated: true, previousVersion: '1.0.0', currentVersion: '1.1.0' }, true, '1.1.0'],
  [
    'the first start of all',
    { updated: true, previousVersion: null, currentVersion: '1.1.0' },
    true,
    undefined,
  ],
  ['the same version', { updated: false, currentVersion: '1.1.0' }, false, undefined],
])('%s', async (_, flag, newLogin, told) => {
  const host = { consumeAppUpdateFlag: async () => flag } as never
  expect(await consumeAppUpdateNotice(host)).toBe(newLogin)
  expect(localStorage.getItem('token')).toBe(newLogin ? null : 't')
  expect(takeParkedAppUpdate()?.currentVersion).toBe(told)
  // The notice is handed out once, so a second call finds nothing in any of the cases.
  expect(takeParkedAppUpdate()).toBeNull()
})
