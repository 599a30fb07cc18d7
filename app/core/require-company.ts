import { $dialog } from './dialog'
import { companyKey } from './global-state'
import { goTo } from './navigation'
import { currentUser } from './session/session'
import type { CompanyKey } from './session/user-record'

/** The company whose records are listed. Without one nothing is asked; the user is told and led to the login. */
export async function requireCompany(): Promise<CompanyKey> {
  const key = companyKey()
  if (key) return key
  const missing = currentUser() ? '사업소 정보를 찾을 수 없습니다.' : '로그인이 필요합니다.'
  await $dialog.alert('error', '인증 오류', missing)
  await goTo('/login')
  throw new Error(missing)
}
