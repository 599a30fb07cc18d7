import type { CatalogCredentials } from '@bridge/index'
import { ask } from '@/core'

/** The company's login for a supplier shop, asked for afresh each time and kept nowhere; null when there is none. */
export async function fetchCatalogCredentials(siteId: string): Promise<CatalogCredentials | null> {
  if (!siteId) return null
  try {
    const { data: accounts } = await ask('GET /getCatalogAccounts', {}, { silent: true })
    const account = accounts.find(({ site_id }) => site_id === siteId)
    return account ? { site_id: siteId, login_id: account.login_id, login_pw: account.login_pw } : null
  } catch (error) {
    console.error('카탈로그 계정 조회 실패:', (error as Error).message)
    return null
  }
}
