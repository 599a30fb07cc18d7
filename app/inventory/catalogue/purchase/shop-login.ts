import type { CatalogCredentials } from '@bridge/index'
import { ask } from '@/core'

/** The company's login for a supplier shop, null without one. Read each time and never stored here. */
export async function fetchCatalogCredentials(siteId: string): Promise<CatalogCredentials | null> {
  if (!siteId) return null
  const { data: accounts } = await ask('GET /getCatalogAccounts', {}, { silent: true })
  const account = accounts.find(({ site_id }) => site_id === siteId)
  return account ? { site_id: siteId, login_id: account.login_id, login_pw: account.login_pw } : null
}
