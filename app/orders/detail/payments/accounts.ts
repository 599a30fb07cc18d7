import type { VirtualAccountRow } from '@bridge/server'
import { $dialog, ask, isCompany, openScreen } from '@/core'
import type { StoredOrderState } from '../record/stored-order'
import { isRowOf, type AccountHolder } from './account-payments'

/** Whether the company lets its customers pay into accounts of their own. */
export const hasAccounts = (): boolean => isCompany(32)

/** Every virtual account that was opened for a customer. */
export async function findAccounts({ name, phone1, number }: AccountHolder): Promise<VirtualAccountRow[]> {
  const words = [name, phone1, phone1.replaceAll('-', ''), number, number.replaceAll('-', '')]
  const range = { sdate: '1999-01-01', edate: '2099-01-01', status: '' }
  const found = await Promise.all(
    [...new Set(words.map((word) => word.trim()))].filter(Boolean).map((search) =>
      ask('POST /virtualaccount/getlist', { search, ...range }, { silent: true }).then(
        ({ data }) => data,
        () => [],
      ),
    ),
  )
  const rows = new Map(found.flat().map((row) => [row.REGSEQ ?? row.TRNO ?? row, row]))
  return [...rows.values()].filter((row) => isRowOf(row, { name, phone1, number }))
}

export interface SentAccount {
  paymentAmount: number
  vano?: string
  bank?: string
}

/** Opens an account for what the order costs and sends its number to the customer. */
export async function sendAccount(
  order: StoredOrderState,
  onVirtualAccountSent: (sent: SentAccount) => unknown,
): Promise<void> {
  if (!hasAccounts()) {
    const text = '가상계좌 사업소에 등록되지 않았습니다.\n관리자에게 문의하세요.'
    return $dialog.alert('info', '가상계좌 관리 불가능', text)
  }
  const { id: orderId, fields: customer, lines } = order
  await openScreen('virtual-account', { orderId, customer, lines, onVirtualAccountSent })
}
