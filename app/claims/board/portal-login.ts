import { $dialog, $globalState, $toast, desktop, isReported } from '@/core'

let isLoggingIn = false

/** Opens the insurer's portal, signed in with the company's certificate. */
export async function openLongtermLoginModal(): Promise<void> {
  const host = desktop()
  if (!host) {
    const text = '공단 로그인 창은 데스크탑 앱에서 실행해주세요.'
    return $dialog.alert('info', '데스크탑 앱에서 실행 필요', text)
  }
  if (isLoggingIn) {
    const text = '이미 공단 로그인을 진행 중입니다. 잠시만 기다려주세요.'
    return $dialog.alert('warning', '로그인 진행 중', text)
  }
  isLoggingIn = true
  $toast.info('공단 로그인 시작', '진행 중인 공단 작업이 있으면 끝난 뒤에 창이 열립니다.')
  try {
    const { success, isAlreadyOpen, isBrowserClosed, requiresRestart, message, error } =
      await host.startCrawling({
        type: 'handle-login',
        certificateName: $globalState.company_certificate_id,
        cert_password: $globalState.company_certificate_pw,
        category: 'claim',
      })
    if (isAlreadyOpen) {
      const text = message || '이미 공단에 로그인된 상태입니다. 기존 창을 사용합니다.'
      await $dialog.alert('info', '이미 로그인된 상태', text)
    } else if (!success && !isBrowserClosed && !requiresRestart) {
      await $dialog.alert('error', '로그인 실패', error || '로그인 중 오류가 발생했습니다.')
    }
  } catch (error) {
    if (!isReported(error)) await $dialog.alert('error', '로그인 실행 실패', (error as Error).message)
  } finally {
    isLoggingIn = false
  }
}
