/*
 * Connects the payments stored with a customer's orders and rentals to the virtual accounts found
 * for that customer. Payments are read before accounts, since the account search also takes the
 * numbers that payments name; `matchAccounts` then pairs the two lists. One path finds the open
 * payment of a given account, the other gathers rows and further payments for a single order. A
 * failed request reaches the caller as an exception, except in `findAccounts`, which returns
 * undefined.
 */
import type { VirtualAccountRecord } from '@bridge/server'
import { ask } from '@/core'
import { textOf } from '@/core/text/text'
import {
  isOfSentAccount,
  isPaid,
  isUnidentified,
  matchAccounts,
  orderAccountPayments,
  rentalAccountPayments,
  type AccountPayment,
  type CustomerAccounts,
} from './account-payments'
import { readAccountsOf } from './find-accounts'
import { accountKey, isAccountOf, type AccountHolder } from './record'

const silent = { silent: true }

/** The payments by virtual account of all orders and rentals of a customer. */
export async function readAccountPayments(
  customer: AccountHolder,
): Promise<(AccountPayment & { orderId: number })[]> {
  const search = customer.name.trim()
  const { orders } = await ask('GET /orders', { search, page: 1, contentsSize: 100 }, silent)
  // The search merely narrows the list by name. An order is put into the fields of an account
  // record so that `isAccountOf` can decide; an empty `order_name` falls back to `name`.
  const isTheirs = ({ order_name, name, phone1, number }: (typeof orders)[number]) =>
    isAccountOf({ CUSNM: order_name || name, MOBILENO: phone1, RESIDNO: number }, customer)
  const found = await Promise.all(
    orders.filter(isTheirs).map(async ({ num: orderId, rental_id }) => {
      const [payments, rental] = await Promise.all([
        ask('GET /getPaymentHistory/:orderId', { orderId }, silent),
        rental_id ? ask('GET /getRentalHistory/:orderId', { orderId }, silent) : { data: [] },
      ])
      const all = [...orderAccountPayments(payments.data), ...rentalAccountPayments(rental.data)]
      return all.map((payment) => ({ ...payment, orderId }))
    }),
  )
  return found.flat()
}

/** The open payment that was stored when the account was sent. */
export async function findSentPayment(account: VirtualAccountRecord) {
  const { CUSNM, MOBILENO, RESIDNO } = account
  const holder = { name: textOf(CUSNM), phone1: textOf(MOBILENO), number: textOf(RESIDNO) }
  const payments = await readAccountPayments(holder)
  const accounts = matchAccounts(payments, {
    rows: await readAccountsOf(holder, silent, payments),
    others: [],
  })
  // The lookup uses the payment object itself, so this must be the array that `matchAccounts`
  // received.
  return payments.find((payment) => {
    const row = accounts.get(payment)
    return (
      row && accountKey(row) === accountKey(account) && !isPaid(payment.status) && isOfSentAccount(payment)
    )
  })
}

export async function deleteAccountPayment({ source, id }: AccountPayment): Promise<void> {
  if (source === 'order') await ask('DELETE /deletePaymentHistory/:id', { id }, silent)
  else await ask('DELETE /deleteRentalHistory/:num', { num: id }, silent)
}

/**
 * Reads what `matchAccounts` needs for `own`, the payments of one order. The customer's other payments are read only if one of
 * `own` has no key. Undefined after a failure.
 */
export async function findAccounts(
  customer: AccountHolder,
  own: readonly AccountPayment[],
): Promise<(CustomerAccounts & { count: number }) | undefined> {
  const { name, phone1, number } = customer
  const holder = { name, phone1, number }
  try {
    const open = own.filter(({ status }) => !isPaid(status))
    const rows = await readAccountsOf(holder, silent, open)
    // Compares source and id, because payments that are read again are new objects, and an id
    // alone does not tell an order payment from a rental payment.
    const isOwn = (payment: AccountPayment) =>
      own.some(({ source, id }) => source === payment.source && id === payment.id)
    const others = own.some(isUnidentified) ? await readAccountPayments(holder) : []
    // `rows` may contain accounts of other people that a payment names; the count leaves them out.
    return {
      count: rows.filter((row) => isAccountOf(row, holder)).length,
      rows,
      others: others.filter((payment) => !isOwn(payment)),
    }
  } catch (error) {
    console.error('가상계좌 조회 실패:', (error as Error).message)
    return undefined
  }
}
