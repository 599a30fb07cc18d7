/*
 * Loads card transactions once the user asks for them, and lets their memos be edited.
 * `isRequested` starts as false and holds back both the list and the reload on a change of period;
 * `loadCardTransactions` turns it on. A read collects all pages of the log for every card, and the
 * type and period filters then work on the loaded rows.
 */
import { ref } from 'vue'
import { $toast, ask } from '@/core'
import type { DateSpan } from '@/core/text/date-text'
import { digitsOf } from '@/core/text/digits'
import { fetchAllPages } from '@/core/http/limiter'
import { useDateRange } from '@/core/text/today'
import { useList } from '@/shell/ui'
import { readBankService } from '../bank-log'
import { editMemo } from './memo'
import { isWithin, monthUntil, transformCardBackendData, type CardApproval } from './transaction'

/** Not a real card: this number requests the log of all cards. */
const ALL_CARDS = '1234567890123456'

/**
 * Reads page by page, at most 100 rows each. A row whose `useKey` is merely its approval number
 * passes false to `fetchAllPages` in place of a key.
 */
async function readApprovals({ start, end }: DateSpan, request: object): Promise<CardApproval[]> {
  const id = (await readBankService(request))?.id ?? ''
  const span = { startDate: digitsOf(start), endDate: digitsOf(end) }
  const paging = { cardNum: ALL_CARDS, countPerPage: 100, orderDirection: 2 } as const
  const readPage = async (currentPage: number) => {
    const query = { id, ...span, ...paging, currentPage }
    const { data } = await ask('POST /barobill/GetPeriodCardApprovalLog', query, request)
    // A bare array carries no page count, so `totalPages` stays undefined.
    if (Array.isArray(data)) return { rows: transformCardBackendData(data) }
    // The page fields may sit in the response or one level deeper; the deeper ones win if both
    // exist. Spreading null or undefined adds nothing, so an empty response gives no rows.
    const { approvals, maxPageNum } = { ...data, ...data?.data }
    return { rows: transformCardBackendData(approvals ?? []), totalPages: maxPageNum }
  }
  // A purchase and its cancellation can share an approval number.
  return fetchAllPages(readPage, ({ useKey, approvalNumber }) => useKey !== approvalNumber && useKey)
}

/** Transactions of the company's cards in a period, read only on request. */
export function useCardLog() {
  // `isRequested` is declared on the next line, which works as long as the callback runs only
  // after that.
  const period = useDateRange(monthUntil, () => isRequested.value && log.reload(1))
  const isRequested = ref(false)

  const log = useList({
    size: 10,
    failed: '카드 사용내역을 조회하지 못했습니다.',
    enabled: () => isRequested.value,
    filter: { type: 'all' },
    where: (row: CardApproval, { type }) =>
      (type === 'all' || row.transactionType === type) && isWithin(row.useDate, period.value),
    searchIn: ({ cardType, cardNumber, merchantName }) => [cardType, cardNumber, merchantName],
    read: async (_, request) => {
      const rows = await readApprovals(period.value, request)
      // An aborted read reports nothing, so the user is not told a count for rows that were given
      // up.
      if (!request.signal.aborted)
        $toast.success(
          '조회 완료',
          `${rows.length.toLocaleString('ko-KR')}건의 카드 사용내역을 조회했습니다.`,
        )
      return rows
    },
  })

  // The first call only sets the flag that `enabled` reads; later calls find it set and reload
  // explicitly.
  function loadCardTransactions() {
    if (isRequested.value) void log.reload(1)
    else isRequested.value = true
  }

  async function editCardTransactionMemo(row: CardApproval) {
    // A row without a card number is saved under the number that stands for all cards, leaving
    // `useKey` to identify it.
    const fields = { cardNum: row.cardNumber || ALL_CARDS, useKey: row.useKey }
    const memo = await editMemo({
      title: '카드 사용내역 메모 작성',
      placeholder: '카드 사용내역에 대한 메모를 입력하세요...',
      saved: '카드 사용내역 메모가 성공적으로 저장되었습니다.',
      failed: '카드 메모 저장 중 오류가 발생했습니다.',
      memo: row.memo,
      // Searches the period chosen at the moment of reading, so the result is undefined if the row
      // no longer falls within it.
      read: async (request) =>
        (await readApprovals(period.value, request)).find(({ useKey }) => useKey === row.useKey)?.memo,
      save: (memo, request) => ask('POST /barobill/RegistCardLogMemo', { ...fields, memo }, request),
    })
    // Null means nothing was saved, and the row keeps its memo.
    if (memo !== null) log.patch(log.keyOf(row), { memo })
  }

  return { period, isRequested, log, loadCardTransactions, editCardTransactionMemo }
}
