/*
 * Opens the external page for managing bank accounts or cards: it reads the service, requests the
 * page's address for its id under a busy dialog, and then opens the window, or explains that no
 * service is set up.
 */
import { $dialog, ask, showFailure, withBusyDialog } from '@/core'
import { openWindow } from '@/core/page/open-window'
import { readBankService } from '../bank-log'

const PAGES = {
  account: {
    on: 'GET /barobill/GetBankAccountManagementURL',
    window: 'BankAccountManagement',
    name: '계좌관리',
  },
  card: { on: 'GET /barobill/GetCardManagementURL', window: 'CardManagement', name: '카드관리' },
} as const

/** Opens the page of the service where accounts or cards are added. */
export async function openManagement(what: keyof typeof PAGES): Promise<void> {
  const { on, window, name } = PAGES[what]
  const silent = { silent: true }
  try {
    const page = await withBusyDialog(`${name} 팝업 준비 중...`, '', async () => {
      const service = await readBankService(silent)
      // Without a service no address is requested; the falsy result leads to the notice below.
      return service && (await ask(on, { userId: service.id }, silent)).data
    })
    // The `await` keeps a rejection of `openWindow` inside this `try`, so it is shown like the
    // other failures.
    if (page) return await openWindow(page.url, window, 1200)
    const text = '바로빌 회원 아이디가 설정되지 않았습니다.\n관리자에게 문의하세요.'
    await $dialog.alert('info', `${name} 팝업 불가능`, text)
  } catch (error) {
    await showFailure(error, '팝업 열기 실패', `${name} 팝업을 열 수 없습니다.`)
  }
}
