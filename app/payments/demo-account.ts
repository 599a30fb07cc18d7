import { $dialog, isDemoAccount } from '@/core'

/** False for the demo login, which must change nothing at the bank. The user is told so. */
export async function mayReachBank(): Promise<boolean> {
  if (!isDemoAccount()) return true
  const text = '시연용 계정에서는 출금, CMS 회원, 가상계좌를 바꾸거나 문자를 발송하지 않습니다.'
  await $dialog.alert('info', '시연용 계정', text)
  return false
}
