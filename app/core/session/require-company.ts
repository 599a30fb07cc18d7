import { $dialog } from '../dialogs/dialog'
import { companyKey } from './global-state'
import { goTo } from '../page/navigation'
import { currentUser } from './session'
import type { CompanyKey } from './user-record'

/** The user's company. If there is none, shows an error, opens the login page and rejects. */
export async function requireCompany(): Promise<CompanyKey> {
  const key = companyKey()
  if (key) return key
  const missing = currentUser() ? '사업소 정보를 찾을 수 없습니다.' : '로그인이 필요합니다.'
  await $dialog.alert('error', '인증 오류', missing)
  await goTo('/login')
  throw new Error(missing)
}
