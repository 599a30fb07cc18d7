import type { ClientRecord } from '@bridge/server'
import { ask, companyKey, requireCompany } from '@/core'
import type { ListPage, ListQuery, ListRequest } from '@/shell/ui'

/** For requests that may return all clients. */
export const SLOW_REQUEST = { timeout: 300_000, silent: true }

/** One page of the clients. An empty `type` or `target` matches all. */
export async function findClients(
  { search, type, target, page, size, sort }: ListQuery & { type: string; target: string },
  { signal }: ListRequest,
): Promise<ListPage<ClientRecord>> {
  // If the company is known, the request is sent before the page is rendered.
  if (!companyKey()) await requireCompany()
  const order = sort ? `${sort.key}_${sort.dir}` : ''
  const wanted = { search, type, target, page, limit: size, sort: order }
  const reply = await ask('GET /getClients/:companykey', wanted, { ...SLOW_REQUEST, signal })
  return { rows: reply.recipients, total: reply.total_count ?? 0, pages: reply.total_page || undefined }
}

export async function fetchAllClients(type: '' | '비급여' = '', search = ''): Promise<ClientRecord[]> {
  const wanted = { page: 1, limit: 999_999, search, target: '', type }
  return (await ask('GET /getClients/:companykey', wanted, SLOW_REQUEST)).recipients
}
