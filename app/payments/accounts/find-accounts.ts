import type { VirtualAccountRecord } from '@bridge/server'
import { $globalState, ask, type AskOptions } from '@/core'
import { isAccountOf, withoutRepeats, type AccountHolder } from './record'

/** The whole time, in every state. */
const always = { sdate: '1999-01-01', edate: '2099-01-01', status: '전체' }

export async function searchAccounts(search: string, options: AskOptions): Promise<VirtualAccountRecord[]> {
  const { company } = $globalState
  return (await ask('POST /virtualaccount/getlist', { ...always, search, company }, options)).data
}

/** Every virtual account that was opened for a customer. Without a `request` what can't be read counts as none. */
export async function findAccounts(
  { name, phone1, number }: AccountHolder,
  request?: AskOptions,
): Promise<VirtualAccountRecord[]> {
  const words = [name, phone1.replace(/\D/g, ''), number.replace(/\D/g, '')]
  const read = searchAccounts
  const found = await Promise.all(
    [...new Set(words.map((word) => word.trim()))]
      .filter(Boolean)
      .map((search) =>
        request
          ? read(search, request)
          : read(search, { silent: true }).catch((): VirtualAccountRecord[] => []),
      ),
  )
  return withoutRepeats(found.flat()).filter((row) => isAccountOf(row, { name, phone1, number }))
}
