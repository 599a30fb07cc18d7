import { ref } from 'vue'
import type { DepositEntry } from '@bridge/server'
import { $dialog, $toast, ask, DELETED_ELSEWHERE, RefusedPayload, showFailure } from '@/core'
import { useList, type ListRequest } from '@/shell/ui'
import { chooseSingleOrBulk } from '@/core/dialogs/choose-entry'
import { depositStatusText } from './entry'
import { entryFacts, readEntries } from './registered'

/** The stored entry; undefined if a colleague has deleted it. */
export const readEntry = async (num: number, request: Pick<ListRequest, 'silent'>) =>
  (await readEntries(request)).find((one) => one.num === num)

/** The entries of the ledger, and the actions of its page. */
export function useLedger() {
  const entries = useList({
    key: 'num',
    failed: '입금 기록을 불러오지 못했습니다.',
    read: (_, request) => readEntries(request),
    filter: { start: '', end: '' },
    // An incomplete period filters nothing.
    where: ({ paidAt }, { start, end }) => !start || !end || (paidAt >= start && paidAt <= end),
    searchIn: (entry) => [
      depositStatusText(entry),
      entry.method,
      entry.billingMonth,
      entry.paidAt,
      entry.memo,
      entry.amount,
    ],
  })

  /** The open dialog: an entry, a new one, or many. */
  const form = ref<{ kind: 'single'; entry?: DepositEntry } | { kind: 'bulk' } | null>(null)

  async function openDepositEntryChoice() {
    const kind = await chooseSingleOrBulk({
      title: '입출금 등록 방식 선택',
      singleDesc: '입출금 1건\n직접 입력',
      bulkDesc: '여러 건\n한번에 입력',
    })
    if (kind) form.value = { kind }
  }

  /** Tells the user if search or period hide the saved entry. */
  async function onSaved(title: string, entry?: DepositEntry) {
    form.value = null
    await entries.reload()
    const isHidden = entry && !entries.found.some(({ num }) => num === entry.num)
    $toast.success(title, isHidden ? '지금 검색·기간 조건에서는 보이지 않습니다.' : '')
  }

  /** The list may be outdated: the question shows the stored entry. */
  async function removeDeposit({ num }: DepositEntry) {
    const silent = { silent: true } as const
    try {
      const entry = await readEntry(num, silent)
      if (!entry) throw new RefusedPayload(DELETED_ELSEWHERE)
      const answer = await $dialog.confirm({
        kind: 'warning',
        title: '입금 삭제',
        text: `${entryFacts(entry).filter(Boolean).join(' · ')}\n삭제하면 되돌릴 수 없습니다.`,
        ok: '삭제',
        cancel: '취소',
        danger: true,
      })
      if (answer !== 'ok') return
      await ask('DELETE /payment/deleteDeposit/:num', { num }, silent)
      await onSaved('입금이 삭제되었습니다')
    } catch (error) {
      await showFailure(error, '입금 삭제 실패', '입금을 삭제하지 못했습니다.')
      await entries.reload()
    }
  }

  return { entries, form, openDepositEntryChoice, onSaved, removeDeposit }
}
