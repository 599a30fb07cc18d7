import type { VirtualAccountRecord } from '@bridge/server'
import { $globalState, ask, type AskOptions } from '@/core'
import { digitsOf } from '@/core/digits'
import { isAccountOf, withoutRepeats, type AccountHolder } from './record'

/** The whole time, in every state, on one page. */
const always = { sdate: '1999-01-01', edate: '2099-01-01', status: '전체', page: 1, rows: 9999 }

/** Every account in which one of the words is found: names, telephone and resident numbers. */
export async function searchAccounts(
  words: readonly string[],
  request: AskOptions,
): Promise<VirtualAccountRecord[]> {
  const { company } = $globalState
  const found = await Promise.all(
    [...new Set(words.map((word) => word.trim()))]
      .filter(Boolean)
      .map((search) => ask('POST /virtualaccount/getlist', { ...always, search, company }, request)),
  )
  return withoutRepeats(found.flatMap(({ data }) => data))
}

/** Every virtual account that was opened for a customer. */
export async function readAccountsOf(
  customer: AccountHolder,
  request: AskOptions,
): Promise<VirtualAccountRecord[]> {
  const { name, phone1, number } = customer
  // The bank keeps numbers as they were typed.
  const words = [name, phone1, digitsOf(phone1), number, digitsOf(number)].filter(Boolean)
  const rows = await searchAccounts(words, request)
  return rows.filter((row) => isAccountOf(row, customer))
}

/** The same for whoever only counts them; undefined where they can't be read. */
export const findAccounts = ({ name, phone1, number }: AccountHolder) =>
  readAccountsOf({ name, phone1, number }, { silent: true }).catch((error: Error) => {
    console.error('가상계좌 조회 실패:', error.message)
    return undefined
  })
