/*
 * Keeps a reactive list of stored payments, loaded through the functions of a `PaymentSource`, and
 * lets the customer's virtual accounts update them. `entries` is the shared state: read() replaces
 * it, useOrderAccounts() derives its payments from it and calls `load` after storing changes, and
 * setMemo() puts a saved memo into it. reload() fetches and then follows the accounts, while
 * `load` alone just fetches.
 */
import { reactive, shallowRef } from 'vue'
import { coalesce, onPageEvents, type EditRequest } from '@/core'
import type { AccountPayment } from './account-payments'
import { savePaymentMemo } from './payment-memo'
import type { AccountHolder } from './record'
import { useOrderAccounts } from './useOrderAccounts'

interface PaymentSource<Entry> {
  /** For the log: "결제 이력". */
  title: string
  customer: () => AccountHolder
  idOf: (entry: Entry) => number
  /**
   * Must reject on failure, or `failed` would not be set. setMemo() also calls it, to see the memo
   * as it is stored at that moment.
   */
  read: (request: { silent: true }) => Promise<Entry[]>
  /** Those by virtual account. */
  accountPaymentsOf: (entries: readonly Entry[]) => AccountPayment[]
  saveMemo: (id: number, memo: string, request: EditRequest) => Promise<unknown>
  reportMemoFailure: (error: unknown) => Promise<void>
}

/** The stored payments of an order or rental, with their memos and virtual accounts. */
export function usePaymentList<Entry extends { memo?: string | null }>(source: PaymentSource<Entry>) {
  const { idOf } = source
  const entries = shallowRef<Entry[]>([])
  const load = coalesce(read)
  const accounts = useOrderAccounts({
    customer: source.customer,
    load,
    payments: () => source.accountPaymentsOf(entries.value),
  })
  const list = reactive({ entries, failed: false, accounts, load, reload, setMemo })

  // Handles its own failure: the earlier entries stay, `failed` is set, and a caller such as
  // reload() carries on with them.
  async function read(): Promise<void> {
    try {
      entries.value = await source.read({ silent: true })
      list.failed = false
    } catch (error) {
      console.error(`${source.title} 조회 실패:`, (error as Error).message)
      list.failed = true
    }
  }

  onPageEvents({ 'background-work-done': load })

  async function reload(): Promise<void> {
    await load()
    await accounts.follow()
  }

  /** `value`: the memo before the user's edit. Returns false if it was not saved. */
  async function setMemo(id: number, text: string, value: string): Promise<boolean> {
    try {
      const memo = await savePaymentMemo(
        {
          value,
          read: async (request) => {
            const entry = (await source.read(request)).find((one) => idOf(one) === id)
            // Gives undefined if the entry is gone, but null if it exists without a memo.
            return entry && (entry.memo ?? null)
          },
          save: (text, request) => source.saveMemo(id, text, request),
        },
        text,
      )
      if (memo === false) return false
      // Builds a new array, because a shallowRef does not notice a change inside the old one.
      entries.value = entries.value.map((entry) => (idOf(entry) === id ? { ...entry, memo } : entry))
      return true
    } catch (error) {
      await source.reportMemoFailure(error)
      return false
    }
  }

  return list
}
