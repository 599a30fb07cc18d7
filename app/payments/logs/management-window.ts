import { ask, tellFailure } from '@/core'
import { openWindow } from '@/documents'
import { readBankService } from '../bank-log'

const PAGES = {
  account: {
    on: 'GET /barobill/GetBankAccountManagementURL',
    window: 'BankAccountManagement',
    name: '계좌관리',
  },
  card: { on: 'GET /barobill/GetCardManagementURL', window: 'CardManagement', name: '카드관리' },
} as const

/** The service's own page, where accounts or cards are added. */
export async function openManagement(what: keyof typeof PAGES): Promise<void> {
  const { on, window, name } = PAGES[what]
  try {
    const { data } = await ask(
      on,
      { userId: (await readBankService({ silent: true }))?.id ?? '' },
      { silent: true },
    )
    await openWindow(data.url, window, 1200)
  } catch (error) {
    await tellFailure(error, '팝업 열기 실패', `${name} 팝업을 열 수 없습니다.`)
  }
}
