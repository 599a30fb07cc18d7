/*
 * Reads CMS members and withdrawals and returns the `data` of the response. Options that are
 * passed replace the silent default entirely, so a caller must repeat `silent` to keep it.
 */
import type { CmsMember, CmsWithdrawal, Input } from '@bridge/server'
import { ask, type AskOptions } from '@/core'

const silent = { silent: true }

export const readMembers = async (
  query: Input<'GET /thebill/getCmsMembers'> = {},
  options: AskOptions = silent,
): Promise<CmsMember[]> => (await ask('GET /thebill/getCmsMembers', query, options)).data

export const readWithdrawals = async (
  query: Input<'GET /thebill/getCmsWithdrawals'> = {},
  options: AskOptions = silent,
): Promise<CmsWithdrawal[]> => (await ask('GET /thebill/getCmsWithdrawals', query, options)).data
