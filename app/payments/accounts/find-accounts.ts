import type { VirtualAccountRecord } from '@bridge/server'
import { $globalState, ask, type AskOptions } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { accountNumberOf, isPaidInto, type AccountPayment } from './account-payments'
import { isAccountOf, uniqueAccounts, type AccountHolder } from './record'

/** Any date and state, on one page. */
const unfiltered = { sdate: '1999-01-01', edate: '2099-01-01', status: '전체', page: 1, rows: 9999 }

/** Searches names, phone, resident and account numbers for each of the words. */
export async function searchAccounts(
  words: readonly string[],
  request: AskOptions,
): Promise<VirtualAccountRecord[]> {
  const { company } = $globalState
  const found = await Promise.all(
    [...new Set(words.map((word) => word.trim()))]
      .filter(Boolean)
      .map((search) => ask('POST /virtualaccount/getlist', { ...unfiltered, search, company }, request)),
  )
  return uniqueAccounts(found.flatMap(({ data }) => data))
}

/** All virtual accounts of a customer, and those that `payments` name, even if they belong to others. */
export async function readAccountsOf(
  customer: AccountHolder,
  request: AskOptions,
  payments: readonly AccountPayment[] = [],
): Promise<VirtualAccountRecord[]> {
  const { name, phone1, number } = customer
  // The bank stores numbers as typed, with or without hyphens.
  const words = [name, phone1, digitsOf(phone1), number, digitsOf(number), ...payments.map(accountNumberOf)]
  const rows = await searchAccounts(words, request)
  return rows.filter(
    (row) => isAccountOf(row, customer) || payments.some((payment) => isPaidInto(payment, row)),
  )
}
