import { $dialog, isDemoAccount } from '@/core'

/** The demo login sees everything but changes nothing at the bank. Tells the user so, and returns false for it. */
export async function mayReachBank(): Promise<boolean> {
  if (!isDemoAccount()) return true
  const text = '시연용 계정에서는 출금, CMS 회원, 가상계좌를 바꾸거나 문자를 발송하지 않습니다.'
  await $dialog.alert('info', '시연용 계정', text)
  return false
}
