/*
 * Supplies the state behind the withdrawal screens. `useBank` loads the active members and the
 * bank's calendar together, while `useWithdrawals` keeps a filtered list and the actions on its
 * rows. Both actions ask the user first, then send the row's date and message number to the server
 * and announce a refresh through a page event, which reloads the list. Cancelling also checks the
 * list for a second withdrawal in the same month, and deleting a record may leave a note on this
 * computer.
 */
import { computed, reactive, shallowRef, watch } from 'vue'
import type { CmsMember, CmsWithdrawal } from '@bridge/server'
import {
  $dialog,
  $format,
  $globalState,
  ask,
  dialogDangerNote,
  dialogParagraph,
  dialogSmallNote,
  emitPageEvent,
  escapeHtml,
  isOutcomeUnknown,
  onPageEvents,
  showFailure,
} from '@/core'
import { today } from '@/core/text/today'
import { useList } from '@/shell/ui'
import { readMembers, readWithdrawals } from '../cms-records'
import { mayReachBank } from '../demo-account'
import { bankDaysOf, toBankDate, toDashDate, type BankDay } from './bank-days'
import { takesMoney } from './records'
import { saveNote } from './sent-notes'
import { doublesIn } from './withdraw'

const silent = { silent: true }

/** The bank's calendar and the active members, read for each window. */
export function useBank() {
  const members = useList<CmsMember>({
    key: 'member_id',
    failed: '회원을 불러오지 못했습니다.',
    enabled: () => false,
    read: (_, request) => readMembers({ status: 1 }, request),
  })
  /** Empty if unknown: then every day is accepted, and the bank decides. */
  const days = shallowRef<readonly BankDay[]>([])
  async function readDays() {
    try {
      days.value = bankDaysOf((await ask('GET /thebill/getScheduleInfo', {}, silent)).data)
    } catch (error) {
      // The error ends here, so a calendar that can't be read does not make `ready` reject, and
      // `days` keeps its empty array.
      console.error('더빌 일정 조회 실패:', (error as Error).message)
    }
  }
  const ready = Promise.all([members.reload(), readDays()])
  return reactive({ list: members, members: computed(() => members.all), days, ready })
}
export type Bank = ReturnType<typeof useBank>
export const NO_MEMBERS = '출금할 수 있는 정상등록 회원이 없습니다.'

const STATUSES = ['대기', '출금완료', '실패', '취소중', '취소완료']
/**
 * The position in STATUSES is the status code, so "취소중" gets the value "3". Reordering the labels
 * would change what the filter asks for.
 */
export const STATUS_OPTIONS = STATUSES.map((label, value) => ({ value: String(value), label }))

/** The company's withdrawals. Its filters last as long as the session. */
export function useWithdrawals() {
  // The object is created once and then shared through $globalState. The watcher below writes into
  // this same object, so a later call starts with the last search and filter.
  const savedFilters = ($globalState.cmsWithdrawalFilters ??= {}) as { search?: string; filter?: object }
  const list = useList({
    // Date and message number together identify a row, the same pair that `keyOf` sends to the
    // server.
    key: ({ withdraw_date, message_no }: CmsWithdrawal) => `${withdraw_date} ${message_no}`,
    failed: '출금 내역을 불러오지 못했습니다.',
    search: savedFilters.search,
    filter: { start: '', end: '', status: '', ...savedFilters.filter },
    read: ({ start, end, status }, request) => {
      const [startDate, endDate] = [start, end].map((day) => toBankDate(day) || undefined)
      return readWithdrawals({ startDate, endDate, status: status || undefined }, request)
    },
    searchIn: ({ member_name, member_id, message_no }) => [member_name, member_id, message_no],
  })
  watch(
    () => ({ search: list.search, filter: { ...list.filter } }),
    (now) => Object.assign(savedFilters, now),
  )

  onPageEvents({ 'refresh-cms-withdrawals': () => list.reload() })

  const keyOf = ({ withdraw_date, message_no }: CmsWithdrawal) => ({
    withdrawDate: withdraw_date,
    messageNo: message_no,
  })
  // The name is escaped because the result is placed in dialog HTML.
  const amountOf = ({ member_name, req_amt }: CmsWithdrawal) =>
    `${escapeHtml(member_name)}의 ${$format.won(req_amt)}`

  async function confirm(title: string, ok: string, ...html: string[]) {
    // Callers can't tell this from a declined question: in both cases they get false and send
    // nothing.
    if (!(await mayReachBank())) return false
    const question = {
      kind: 'warning',
      title,
      html: html.join(''),
      ok,
      cancel: '닫기',
      danger: true,
    } as const
    return (await $dialog.confirm(question)) === 'ok'
  }

  // Compares year and month only: 20250310 and 20250325 both start with 202503. It reads the
  // current list, so the answer can change after a reload.
  const isDouble = ({ member_id, withdraw_date }: CmsWithdrawal) =>
    doublesIn(list.all).some(
      (one) => one.member_id === member_id && one.withdraw_date.slice(0, 6) === withdraw_date.slice(0, 6),
    )

  const confirmCancel = (row: CmsWithdrawal, warning = '') =>
    confirm(
      '출금 취소',
      '출금 취소',
      dialogParagraph(`${amountOf(row)} 출금을 취소하시겠습니까?`),
      dialogSmallNote('취소하면 출금일에 출금이 실행되지 않습니다.'),
      warning && dialogDangerNote(warning),
    )

  async function cancel(row: CmsWithdrawal) {
    // For one of two withdrawals, the list is read again before the question and once more after
    // it is confirmed. If the other one has gone by then, `isLast` becomes true and a second
    // question carries the warning. A row that was never double gets one question and no reload.
    const wasDouble = isDouble(row)
    if (wasDouble) await list.reload()
    // If the first reload already shows the other one gone, this question is skipped and only the
    // one with the warning is asked.
    if (!wasDouble || isDouble(row)) {
      if (!(await confirmCancel(row))) return
      if (wasDouble) await list.reload()
    }
    // A colleague may cancel the other of two, also while the question is shown.
    const isLast = wasDouble && !isDouble(row)
    const warning = '같은 달의 다른 출금은 이미 취소되었습니다. 취소하면 이번 달에는 출금되지 않습니다.'
    if (isLast && !(await confirmCancel(row, warning))) return
    try {
      await ask('DELETE /thebill/deleteWithdrawal', keyOf(row), silent)
      emitPageEvent('refresh-cms-withdrawals')
      await $dialog.alert('success', '완료', '출금이 취소되었습니다.')
    } catch (error) {
      // The list is refreshed after a failure too, since the withdrawal's state at the server may
      // differ from the row shown.
      emitPageEvent('refresh-cms-withdrawals')
      await showFailure(error, '출금 취소 실패', '출금을 취소하지 못했습니다. 예정대로 출금됩니다.')
    }
  }

  async function deleteRecord(row: CmsWithdrawal) {
    const withdrawDate = toDashDate(row.withdraw_date)
    // Without the note, the draft would propose the member again.
    const counts = takesMoney(row) && withdrawDate.slice(0, 7) >= today.value.slice(0, 7)
    const isSure = await confirm(
      '출금 이력 삭제',
      '삭제',
      dialogParagraph(`${amountOf(row)} 출금 이력을 목록에서 삭제하시겠습니까?`),
      dialogSmallNote('이력이 영구 삭제되어 되돌릴 수 없습니다. (은행 처리 결과에는 영향 없음)'),
      counts
        ? dialogDangerNote(
            '이번 달에 이미 출금된 건입니다. 이력을 지우면 출금하지 않은 회원으로 보일 수 있으니, 한 번 더 출금하지 않도록 주의해주세요.',
          )
        : '',
    )
    if (!isSure) return
    const { member_id: memberId, req_amt } = row
    // With `known` empty, a listed withdrawal of the same member, day and amount confirms the
    // note, whatever its number. `isDrawn` keeps `deleteUnknown` from removing it.
    const note = { memberId, withdrawDate, reqAmt: Number(req_amt), known: [], isDrawn: true }
    // The note is saved before the request, so it is already there if the response gets lost.
    const forget = counts ? saveNote(note) : undefined
    try {
      await ask('DELETE /thebill/deleteWithdrawalRecord', keyOf(row), silent)
      emitPageEvent('refresh-cms-withdrawals')
      await $dialog.alert('success', '완료', '출금 이력이 삭제되었습니다.')
    } catch (error) {
      // After an unknown outcome the record may be gone, so the note stays. It is taken back only
      // when the deletion is known to have failed.
      if (!isOutcomeUnknown(error)) forget?.()
      await showFailure(error, '이력 삭제 실패', '출금 이력을 삭제하지 못했습니다.')
    }
  }

  return { list, cancel, deleteRecord }
}
