/*
 * Loads the bank transactions of the chosen period and lets the user filter them and edit their
 * memos. Each read fetches the service with its accounts, then the log; the newest rows can be
 * shown before the rest has arrived. Memos saved in the meantime are laid over the rows, so a
 * slower response does not bring back the old text. A change of period reloads the list.
 */
import { ref, watch } from 'vue'
import type { BankAccount, BankLogRow } from '@bridge/server'
import { ask, RefusedPayload } from '@/core'
import { dayOf } from '@/core/text/days'
import { today, useDateRange } from '@/core/text/today'
import { useList, type ListRequest } from '@/shell/ui'
import { readBankLog, readBankService, type BankService } from '../bank-log'
import { editMemo } from './memo'
import { isWithin, monthUntil, transformBackendData, type BankTransaction } from './transaction'

/** Transactions on the company's accounts in a period. `known`: the service, if the page has just read it. */
export function useBankLog(known?: BankService | null) {
  const accounts = ref<readonly BankAccount[]>(known?.accounts ?? [])
  // The callback uses `log`, which is declared further down, so it must not run before this setup
  // has got that far.
  const period = useDateRange(monthUntil, () => log.reload(1))
  /** Older transactions are still loading. */
  const isPart = ref(false)
  /** Memos saved since the log was requested: its response may not contain them. */
  const savedMemos = new Map<string, string>()
  // Rows without a reference key are told apart by account and time only, so two of them in the
  // same second share a key.
  const transactionKey = (row: BankTransaction) =>
    [row.bankAccountNum, row.transRefKey || row.transactionDate].join(' ')
  const shownRows = (rows: readonly BankLogRow[]) =>
    transformBackendData(rows).map((row) => {
      // `??` lets a memo that was just emptied win over the older text in the response.
      const transactionMemo = savedMemos.get(transactionKey(row)) ?? row.transactionMemo
      return { ...row, transactionMemo }
    })

  const log = useList({
    size: 10,
    failed: '입출금내역을 조회하지 못했습니다.',
    filter: { account: 'all', direction: 'all' },
    // The period is checked here as well as in the request, which keeps out loaded rows that lie
    // outside the period now chosen.
    where: (row: BankTransaction, { account, direction }) =>
      (account === 'all' || row.bankAccountNum === account) &&
      (direction !== 'deposit' || row.depositAmount > 0) &&
      (direction !== 'withdrawal' || row.withdrawalAmount > 0) &&
      isWithin(row.transactionDate, period.value),
    searchIn: (row) => [
      row.transType,
      row.transRemark1,
      row.transOffice,
      row.transRefKey,
      row.transactionMemo,
    ],
    read: async ({ account }, request, show) => {
      const service = known ?? (await readBankService(request))
      // The service handed in serves one read only; later reads fetch it again and so notice
      // changed accounts.
      known = null
      if (!service) {
        const where = '시스템 관리에서 바로빌 정보를 등록해주세요.'
        throw new RefusedPayload(`바로빌 서비스에 가입하지 않았습니다. ${where}`)
      }
      accounts.value = service.accounts
      // Choosing one account also narrows the request, not just the rows on display.
      const wanted = service.accounts.filter(({ account_no }) => account === 'all' || account_no === account)
      const { start, end } = period.value
      // Memos saved before this point are already stored when the log is requested. Clearing any
      // later could lose one saved while the request is running.
      savedMemos.clear()
      try {
        const log = { ...service, accounts: wanted }
        const rows = await readBankLog(log, { start, end: end || today.value }, request, (newest) => {
          // An aborted read must not put its rows or its loading mark over those of a later one.
          if (request.signal.aborted) return
          isPart.value = true
          show(shownRows(newest))
        })
        return shownRows(rows)
      } finally {
        // After an abort the mark may belong to a later read, so it is left alone.
        if (!request.signal.aborted) isPart.value = false
      }
    },
  })

  // If the chosen account is no longer there, the filter would hide every row, so it goes back to
  // 'all'.
  watch(accounts, (known) => {
    const isThere = known.some(({ account_no }) => account_no === log.filter.account)
    if (!isThere) log.filter.account = 'all'
  })

  async function editTransactionMemo(row: BankTransaction) {
    const { bankAccountNum, transRefKey, transactionDate } = row
    // The first eight digits are the day: "20240315093000" gives "20240315". Reading that single
    // day is enough to find the row again.
    const day = dayOf(transactionDate.slice(0, 8))
    const memo = await editMemo({
      title: '거래메모 작성',
      placeholder: '입출금 내역에 대한 메모를 입력하세요...',
      saved: '거래메모가 성공적으로 저장되었습니다.',
      failed: '메모 저장 중 오류가 발생했습니다.',
      memo: row.transactionMemo,
      // Fetches the memo as it is stored now, from the row's own account and day; the result is
      // undefined if the row is not found.
      read: async (request) => {
        const service = await readBankService(request)
        const own = (service?.accounts ?? []).filter(({ account_no }) => account_no === bankAccountNum)
        const span = { start: day, end: day }
        const stored = await readBankLog(
          { id: service?.id ?? '', accounts: own },
          span,
          request as ListRequest,
        )
        return transformBackendData(stored).find((one) => transactionKey(one) === transactionKey(row))
          ?.transactionMemo
      },
      save: (memo, request) =>
        ask(
          'POST /barobill/RegistBankAccountLogMemo',
          { bankAccountNum, transRefKey: transRefKey || undefined, memo },
          request,
        ),
    })
    if (memo === null) return
    // Noted before the list is patched, so that a read still under way picks the memo up through
    // `shownRows`.
    savedMemos.set(transactionKey(row), memo)
    // Rows sharing a key would all get the memo from `savedMemos`, so all of them are patched
    // alike.
    const same = log.all.filter((one) => transactionKey(one) === transactionKey(row))
    log.patch(same.map(log.keyOf), { transactionMemo: memo })
  }

  return { accounts, period, isPart, log, editTransactionMemo }
}
