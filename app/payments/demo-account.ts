import { $dialog, isDemoAccount } from '@/core'

/** Returns false for the demo login, which must not change anything at the bank, and tells the user. */
export async function mayReachBank(): Promise<boolean> {
  if (!isDemoAccount()) return true
  const text = '시연용 계정에서는 출금, CMS 회원, 가상계좌를 바꾸거나 문자를 발송하지 않습니다.'
  await $dialog.alert('info', '시연용 계정', text)
  return false
}
