import type { ClientRecord } from '@bridge/server'
import { ask, companyKey, requireCompany } from '@/core'
import type { ListPage, ListQuery, ListRequest } from '@/shell/ui'

/** Clients are many, and a company's server may be slow. */
export const SLOW_REQUEST = { timeout: 300_000, silent: true }

/** A page of the client register, as every list of clients asks for it. `type` and `target` are empty for all. */
export async function findClients(
  { search, type, target, page, size, sort }: ListQuery & { type: string; target: string },
  { signal }: ListRequest,
): Promise<ListPage<ClientRecord>> {
  // With a company the question is on its way before the page is drawn.
  if (!companyKey()) await requireCompany()
  const order = sort ? `${sort.key}_${sort.dir}` : ''
  const wanted = { search, type, target, page, limit: size, sort: order }
  const reply = await ask('GET /getClients/:companykey', wanted, { ...SLOW_REQUEST, signal })
  return { rows: reply.recipients, total: reply.total_count ?? 0, pages: reply.total_page || undefined }
}

/** All clients, or those of one type. */
export async function fetchAllClients(type: '' | '비급여' = '', search = ''): Promise<ClientRecord[]> {
  const wanted = { page: 1, limit: 999_999, search, target: '', type }
  return (await ask('GET /getClients/:companykey', wanted, SLOW_REQUEST)).recipients
}
