import { shallowReactive } from 'vue'
import { ask, HEAD_OFFICE_COMPANY_KEY, isCompany, overwrite } from '@/core'
import type { AccountSentForOrder } from '../screens'
import {
  changesByAccounts,
  identifyPayment,
  type AccountPayment,
  type AccountPaymentChange,
  type CustomerAccounts,
} from './account-payments'
import { findAccounts } from './customer-payments'
import type { AccountHolder } from './record'

/** Whether the company uses virtual accounts for its orders. */
export const hasAccounts = (): boolean => isCompany(HEAD_OFFICE_COMPANY_KEY)

function storeChange({ payment: { source, id }, status, memo }: AccountPaymentChange): Promise<unknown>[] {
  if (source === 'rental')
    return memo ? [ask('PUT /updateRentalHistoryMemo/:num', { num: id, memo }, overwrite)] : []
  return [
    ...(status
      ? [ask('POST /updatePaymentStatus/:id', { id, paymentStatus: status }, { silent: true })]
      : []),
    ...(memo ? [ask('POST /updatePaymentMemo/:id', { id, memo }, overwrite)] : []),
  ]
}

/** The virtual accounts of an order's customer. They determine the status of the order's payments. */
export function useOrderAccounts({
  customer,
  load,
  payments,
}: {
  customer: () => AccountHolder
  /** Reads the order's payments. */
  load: () => Promise<void>
  /** Those by virtual account, as last read. */
  payments: () => readonly AccountPayment[]
}) {
  const accounts = shallowReactive({
    all: { rows: [], others: [] } as CustomerAccounts,
    /** How many the customer was sent; undefined until they are read. */
    count: (hasAccounts() ? undefined : 0) as number | undefined,
    isReading: hasAccounts(),
    follow,
    identify,
  })

  /** Brings the payments in line with what the bank has received. */
  async function follow(): Promise<void> {
    if (!hasAccounts()) return
    const found = await findAccounts(customer(), payments())
    accounts.isReading = false
    if (!found) return
    accounts.all = found
    accounts.count = found.count
    if (!changesToStore(found).length) return
    // Colleagues may have entered the money while the accounts were read.
    await load()
    await apply(changesToStore(found))
  }

  /** Names the account that was just sent in its payment. */
  async function identify(sent: AccountSentForOrder): Promise<void> {
    const read = async () => {
      await load()
      return payments()
    }
    await apply(await identifyPayment(sent, read))
    await follow()
  }

  /** The status of a rental's payment is not stored: its period shows that of the account. */
  const changesToStore = (found: CustomerAccounts) =>
    changesByAccounts(payments(), found).filter(({ payment, memo }) => payment.source === 'order' || memo)

  async function apply(changes: readonly AccountPaymentChange[]): Promise<void> {
    if (!changes.length) return
    for (const result of await Promise.allSettled(changes.flatMap(storeChange))) {
      if (result.status === 'rejected') console.error('[가상계좌 상태동기화] 실패:', result.reason.message)
    }
    await load()
  }

  return accounts
}
