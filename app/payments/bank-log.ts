import type { BankAccount, BankLogRow } from '@bridge/server'
import { $getErrorMessage, ask, HttpError, todayInKorea, type AskOptions } from '@/core'
import { dayOf, monthStart } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import { fetchAllPages } from '@/core/http/limiter'

/** The company's account at the service that collects bank logs. */
export interface BankService {
  id: string
  accounts: readonly BankAccount[]
}

/** Null if the company is not registered. */
export async function readBankService(options: AskOptions = {}): Promise<BankService | null> {
  const listed = ask('GET /barobill/getBarobillAccounts', {}, options)
  listed.catch(() => {})
  try {
    const { data } = await ask('GET /barobill/getBarobillInfo', {}, options)
    const id = data.barobillInfo?.bill_id
    if (!id) return null
    const accounts = (await listed).data
    return { id, accounts: accounts.length || !data.accountInfo ? accounts : [data.accountInfo] }
  } catch (error) {
    const isUnknown = (error as HttpError).response?.status === 404
    if (isUnknown || $getErrorMessage(error, '').includes('등록되지 않')) return null
    throw error
  }
}

const PAGE_SIZE = 100
const newestFirst = (rows: readonly BankLogRow[]) =>
  rows.toSorted(({ TransDT: one = '' }, { TransDT: other = '' }) => (one < other ? 1 : one > other ? -1 : 0))

/**
 * Reads the transactions of the accounts, newest first. `show` receives the first page of each account while the others load.
 * Without `start`, the log begins on the first day that the service knows, else on the first of the month.
 */
export async function readBankLog(
  { id, accounts }: BankService,
  { start, end = todayInKorea() }: { start: string; end?: string },
  options: AskOptions = {},
  show?: (newest: readonly BankLogRow[]) => void,
): Promise<BankLogRow[]> {
  const newest = new Map<string, BankLogRow[]>()
  const logs = await Promise.all(
    accounts.map(async ({ account_no: bankAccountNum, start_dt }) => {
      const from = [dayOf(start_dt), start].sort()[1] || monthStart(end)
      if (from > end) return []
      const period = { startDate: digitsOf(from), endDate: digitsOf(end) }
      const paging = { transDirection: 1, countPerPage: PAGE_SIZE, orderDirection: 2 } as const
      const read = async (currentPage: number) => {
        const query = { id, bankAccountNum, ...period, ...paging, currentPage }
        const { data } = await ask('POST /barobill/GetPeriodBankAccountTransLog', query, options)
        const { transactions, maxPageNum } = Array.isArray(data)
          ? { transactions: data }
          : { maxPageNum: undefined, ...data, ...data?.data }
        const rows = (transactions ?? []).map((row) => ({
          ...row,
          BankAccountNum: row.BankAccountNum || bankAccountNum,
        }))
        if (currentPage === 1 && !newest.has(bankAccountNum)) {
          newest.set(bankAccountNum, rows)
          if (newest.size === accounts.length) show?.(newestFirst([...newest.values()].flat()))
        }
        return { rows, totalPages: maxPageNum }
      }
      // Equal transactions without the bank's key may be different ones.
      return fetchAllPages(read, ({ TransRefKey }) => TransRefKey)
    }),
  )
  return newestFirst(logs.flat())
}

/** Money received on an account of the company. */
export interface Deposit {
  /** The bank's key of the transaction; may be empty. */
  key: string
  /** "YYYY-MM-DD HH:mm" */
  time: string
  amount: number
  /** Text from the sender. */
  remark: string
  account: string
}

function depositOf(row: BankLogRow): Deposit[] {
  const parts = /^(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)\d\d$/.exec(row.TransDT ?? '')
  const amount = Number(row.Deposit) || 0
  if (!parts || amount <= 0) return []
  const [, year, month, day, hour, minute] = parts
  const time = `${year}-${month}-${day} ${hour}:${minute}`
  const { TransRefKey: key = '', TransRemark1: remark = '', BankAccountNum: account = '' } = row
  return [{ key, time, amount, remark, account }]
}

/** Deposits on all accounts since a day, newest first. */
export async function readDeposits(
  service: BankService,
  since: string,
  options: AskOptions = {},
): Promise<Deposit[]> {
  return (await readBankLog(service, { start: since }, options)).flatMap(depositOf)
}
