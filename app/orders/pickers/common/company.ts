import { $dialog, companyKey, currentUser, goTo, type CompanyKey } from '@/core'

/** The company whose records are listed. Without one the user is told and led to the login. */
export async function requireCompany(): Promise<CompanyKey | null> {
  if (companyKey()) return companyKey()
  const missing = currentUser() ? '사업소 정보를 찾을 수 없습니다.' : '로그인이 필요합니다.'
  await $dialog.alert('error', '인증 오류', missing)
  await goTo('/login')
  return null
}
