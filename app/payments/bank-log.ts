import type { BankAccount, BankLogRow } from '@bridge/server'
import { $getErrorMessage, ask, HttpError, todayInKorea, type AskOptions } from '@/core'
import { dayOf } from '@/core/days'
import { everyPage } from '@/core/queue'

/** Money that has come in on one of the company's accounts. */
export interface Deposit {
  /** The bank's key of the movement; may be missing. */
  key: string
  /** "YYYY-MM-DD HH:mm" */
  time: string
  amount: number
  /** What the sender wrote. */
  remark: string
  account: string
}

const PAGE_SIZE = 100
const plain = (day: string) => day.replaceAll('-', '')

function depositOf(row: BankLogRow): Deposit[] {
  const parts = /^(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)\d\d$/.exec(row.TransDT ?? '')
  const amount = Number(row.Deposit) || 0
  if (!parts || amount <= 0) return []
  const [, year, month, day, hour, minute] = parts
  const time = `${year}-${month}-${day} ${hour}:${minute}`
  const { TransRefKey: key = '', TransRemark1: remark = '', BankAccountNum: account = '' } = row
  return [{ key, time, amount, remark, account }]
}

async function readPage(id: string, account: string, from: string, currentPage: number, options: AskOptions) {
  const period = { startDate: plain(from), endDate: plain(todayInKorea()) }
  const manner = { transDirection: 1, countPerPage: PAGE_SIZE, currentPage, orderDirection: 2 } as const
  const question = { id, bankAccountNum: account, ...period, ...manner }
  const { data } = await ask('POST /barobill/GetPeriodBankAccountTransLog', question, options)
  if (Array.isArray(data)) return { rows: data }
  const { transactions, maxPageNum } = { ...data, ...data?.data }
  return { rows: transactions ?? [], totalPages: maxPageNum }
}

/**
 * What came in on all accounts since a day, the newest first. Null when the company has no account that the bank-log
 * service reads.
 */
export async function readDeposits(since: string, options: AskOptions = {}): Promise<Deposit[] | null> {
  let id: string | undefined
  let main: BankAccount | null | undefined
  try {
    const { data } = await ask('GET /barobill/getBarobillInfo', {}, options)
    id = data.barobillInfo?.bill_id
    main = data.accountInfo
  } catch (error) {
    const isUnknown = (error as HttpError).response?.status === 404
    if (isUnknown || $getErrorMessage(error, '').includes('등록되지 않')) return null
    throw error
  }
  if (!id || !main) return null
  const { data } = await ask('GET /barobill/getBarobillAccounts', {}, options)
  const accounts = data.length ? data : [main]
  const logs = await Promise.all(
    accounts.map(({ account_no, start_dt }) => {
      const from = [dayOf(start_dt), since].sort()[1]
      return everyPage((page) => readPage(id, account_no, from, page, options))
    }),
  )
  const rows = logs.flat().flatMap((page) => page.rows)
  return rows
    .flatMap(depositOf)
    .sort((one, other) => (one.time < other.time ? 1 : one.time > other.time ? -1 : 0))
}
