import type { CmsMember, CmsWithdrawal, Input } from '@bridge/server'
import { ask, type AskOptions } from '@/core'

const silent = { silent: true }

/** The server may send member ids as numbers; screens and notes compare them as texts. */
const withTextId = <Row extends { member_id: string }>(row: Row): Row => ({
  ...row,
  member_id: String(row.member_id ?? ''),
})

export async function readMembers(
  query: Input<'GET /thebill/getCmsMembers'> = {},
  options: AskOptions = silent,
): Promise<CmsMember[]> {
  return (await ask('GET /thebill/getCmsMembers', query, options)).data.map(withTextId)
}

export async function readWithdrawals(
  query: Input<'GET /thebill/getCmsWithdrawals'> = {},
  options: AskOptions = silent,
): Promise<CmsWithdrawal[]> {
  return ((await ask('GET /thebill/getCmsWithdrawals', query, options)).data ?? []).map(withTextId)
}
