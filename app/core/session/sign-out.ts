import { nextTick } from 'vue'
import { $dialog } from '../dialogs/dialog'
import { clearGlobalState } from './global-state'
import { ask } from '../http/ask'
import { globalMessageSystem } from '../dialogs/message-centre'
import { goTo } from '../page/navigation'
import { hasDrafts, keepOthersDrafts } from './drafts'
import { clearAllStorage, type PurgeReason } from './purge'
import { forgetUser } from './secrets'
import { confirmLeave, discardDrafts } from '../page/unsaved'
import { awaitsCompany, clearSession, session } from './session'

/** How the last session ended decides what the login page keeps. */
let lastEnd: PurgeReason = 'login-page'

/**
 * Asks first if there is unsaved work. Then signs out on this computer even if the server cannot be reached, which is
 * reported.
 */
export async function signOut(reason: 'logout' | 'everything' = 'logout'): Promise<void> {
  if (!(await confirmLeave('로그아웃', hasDrafts()))) return
  discardDrafts()
  let isServerInformed = true
  try {
    await ask('POST /logout', {}, { silent: true, timeout: 10_000 })
  } catch (error) {
    isServerInformed = false
    console.error('Logout failed:', (error as Error).message)
  }
  lastEnd = reason
  globalMessageSystem.clearUserMessages()
  clearSession()
  clearAllStorage(reason)
  await keepOthersDrafts(forgetUser).catch((error) => console.error('로그아웃 정리 실패:', error.message))
  if (!isServerInformed) {
    const text = '로그아웃에 실패했습니다. 클라이언트 측 데이터는 정리되었습니다.'
    await $dialog.alert('error', '로그아웃 실패', text, { button: '확인' })
  }
  await goTo('/login')
}

/**
 * Called first by the login page: closes the last user's pages, then clears their storage and state. Returns false,
 * without any change, while a super-administrator is choosing a company.
 */
export async function resetForLogin(): Promise<boolean> {
  if (awaitsCompany()) return false
  clearSession()
  session.number++
  await nextTick()
  globalMessageSystem.setUserId(null)
  clearAllStorage(lastEnd)
  clearGlobalState()
  lastEnd = 'login-page'
  return true
}
