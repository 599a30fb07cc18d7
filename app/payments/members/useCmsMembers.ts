/*
 * Holds the member list and joins three sources to it: withdrawals summed up per member, the state
 * of each member at the bank, and the bank's schedule behind the notice. Reading the members reads
 * the withdrawals too, while a check of members patches single rows and a check of withdrawals
 * reads only the withdrawals again. One flag covers both member checks and another covers the
 * withdrawal checks, so a second run of the same kind returns at once. Background reads log their
 * failures to the console and keep the earlier data; actions of the user report theirs on the
 * page.
 */
import { computed, onActivated, reactive, ref, shallowRef } from 'vue'
import type { ClientBrief, CmsMember, CmsSchedule, CmsWithdrawal } from '@bridge/server'
import {
  $dialog,
  $format,
  $toast,
  ask,
  dialogInfoBox,
  dialogParagraph,
  escapeHtml,
  failureReason,
  isReported,
  onPageEvents,
  openScreen,
  showFailure,
  withBusyDialog,
} from '@/core'
import { useList } from '@/shell/ui'
import { readMembers, readWithdrawals } from '../cms-records'
import { mayReachBank } from '../demo-account'
import { toDashDate } from '../withdrawals/bank-days'
import { cmsWithdrawalSummary, registrationNotice, stateOfResponse, type WithdrawalSummary } from './member'

const silent = { silent: true }
const MAX_IDS_PER_REQUEST = 300
const NONE: WithdrawalSummary = { pending: [] }
/** A member with only an agreement has no name yet. */
const nameOf = ({ member_name, member_id }: CmsMember) => member_name || member_id

/** The members, with their state at the bank and their latest withdrawals. */
export function useCmsMembers() {
  /** Null until loaded. */
  const withdrawals = shallowRef<CmsWithdrawal[] | null>(null)
  const summary = computed(() => withdrawals.value && cmsWithdrawalSummary(withdrawals.value))
  // Null means that the withdrawals aren't loaded yet, `NONE` that they are loaded and this member
  // has none. The keys of the summary are strings, hence the conversion.
  const withdrawalsOf = ({ member_id }: CmsMember) =>
    summary.value && (summary.value.get(String(member_id)) ?? NONE)
  async function loadWithdrawals() {
    try {
      withdrawals.value = await readWithdrawals()
    } catch (error) {
      // The error ends here, so a failed read of withdrawals doesn't keep the members from being
      // shown. The previous withdrawals stay in place.
      console.error('CMS 출금 기록 로드 실패:', (error as Error).message)
    }
  }

  const members = useList<CmsMember>({
    key: 'member_id',
    // Both are read at the same time and the list waits for both, but only the members, the first
    // result, become its rows.
    read: async (_, request) => (await Promise.all([readMembers({}, request), loadWithdrawals()]))[0],
    searchIn: ({ member_name, member_id, account_no, recipients }) => [
      member_name,
      member_id,
      account_no,
      ...(recipients ?? []).map(({ name }) => name),
    ],
    failed: '회원 목록을 불러올 수 없습니다.',
  })
  onPageEvents({
    'refresh-cms-members': () => members.reload(),
    'refresh-cms-withdrawals': loadWithdrawals,
  })

  const schedule = shallowRef<CmsSchedule>({})
  async function loadSchedule() {
    try {
      schedule.value = (await ask('GET /thebill/getScheduleInfo', {}, silent)).data
    } catch (error) {
      console.error('CMS 일정 조회 실패:', (error as Error).message)
    }
  }
  // Vue calls this on the first display and on each return to a kept-alive page. The schedule is
  // read every time, the members only while the list is empty and not already loading.
  onActivated(() => {
    void loadSchedule()
    if (!members.all.length && !members.loading) void members.reload()
  })

  const isCheckingMembers = ref(false)
  async function checkMember(member: CmsMember) {
    if (isCheckingMembers.value) return
    isCheckingMembers.value = true
    const { member_id: memberId } = member
    try {
      const { data } = await withBusyDialog(`${nameOf(member)} 상태 확인 중...`, '', () =>
        ask('GET /thebill/getMemberStatus', { memberId }, silent),
      )
      const state = stateOfResponse(data)
      $toast[state.status === 1 ? 'success' : 'info'](`${nameOf(member)} · ${state.statusText ?? '확인필요'}`)
      members.patch(memberId, state)
    } catch (error) {
      const text = failureReason(error, '회원 상태를 확인하지 못했습니다.')
      // An error that was already reported gets no second message.
      if (!isReported(error)) $toast.error('상태 확인 실패', text)
    } finally {
      isCheckingMembers.value = false
    }
  }

  /** Checks all listed members. The IDs are part of the URL, which limits their number per request. */
  async function checkAllMembers() {
    // The IDs are fixed at the start. A search typed during the check changes neither the requests
    // nor the totals.
    const asked = members.found.map((one) => one.member_id)
    if (!asked.length || members.loading || isCheckingMembers.value) return
    isCheckingMembers.value = true
    let known = 0
    const check = async (ids: readonly string[]) => {
      const { data } = await ask('GET /thebill/getMemberStatus', { memberIds: ids.join() }, silent)
      for (const one of data.results ?? []) {
        // A member without a usable answer isn't counted in `known` and so ends up among the
        // failed ones.
        if (!one.ok || !one.data) continue
        known++
        members.patch(one.memberId, stateOfResponse(one.data))
      }
    }
    try {
      await withBusyDialog(`회원 ${asked.length}명 상태 확인 중...`, '', async () => {
        // 700 IDs make three requests of 300, 300 and 100, one after the other. The first one that
        // throws ends the loop.
        for (let from = 0; from < asked.length; from += MAX_IDS_PER_REQUEST)
          await check(asked.slice(from, from + MAX_IDS_PER_REQUEST))
      })
    } catch (error) {
      if (isReported(error)) return
      console.error('회원 상태 확인 실패:', (error as Error).message)
    } finally {
      isCheckingMembers.value = false
    }
    // Members who were never asked count as failed too: if 700 are listed, the first request
    // yields 295 and the second one throws, the message says 295 checked and 405 failed.
    const failed = asked.length - known
    if (failed) $toast.warning(`회원 상태확인 — ${known}건 확인, ${failed}건 실패`)
    else $toast.success(`${asked.length}명의 회원 상태를 확인했습니다`)
  }

  const isCheckingWithdrawals = ref(false)
  /** Requests the results one by one. The server stores them, so the list is read again. */
  async function checkWithdrawals(pending: readonly CmsWithdrawal[], label: string) {
    if (isCheckingWithdrawals.value || !pending.length) return
    isCheckingWithdrawals.value = true
    let failed = 0
    try {
      for (const { withdraw_date: withdrawDate, message_no: messageNo } of pending) {
        try {
          await ask('GET /thebill/getWithdrawalResult', { withdrawDate, messageNo }, silent)
        } catch (error) {
          // A reported error ends the whole run without a summary, while any other one only counts
          // and the next withdrawal follows. The `finally` below releases the flag in both cases.
          if (isReported(error)) return
          failed++
        }
      }
      await loadWithdrawals()
    } finally {
      isCheckingWithdrawals.value = false
    }
    const { length } = pending
    if (failed) $toast.warning(`${label} 결과확인 — ${length - failed}건 확인, ${failed}건 실패`)
    else $toast.success(`${label} 결과확인 완료 (${length}건)`)
  }
  function checkAllWithdrawals() {
    // Members whose withdrawals aren't loaded add nothing here. The label counts the members
    // found, not those with a pending withdrawal: 12 members with 3 pending withdrawals give "12명"
    // and "3건".
    const pending = members.found.flatMap((member) => withdrawalsOf(member)?.pending ?? [])
    if (!pending.length) return $toast.info('결과를 기다리는 출금이 없습니다.')
    return checkWithdrawals(pending, `${members.found.length}명`)
  }

  async function terminate(member: CmsMember) {
    if (!(await mayReachBank())) return
    const { member_id: memberId, member_name } = member
    // Read again so that the question names the withdrawals pending now. They are a warning only
    // and don't prevent the termination.
    await loadWithdrawals()
    const pending = (withdrawalsOf(member)?.pending ?? []).map(({ withdraw_date, req_amt, statusText }) =>
      [toDashDate(withdraw_date), $format.won(req_amt), statusText].filter(Boolean).join(' · '),
    )
    // The question is built as HTML, so the name, the ID and the lines about withdrawals are
    // escaped before they go in.
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '회원 해지',
      html:
        dialogParagraph(escapeHtml(`${member_name ?? ''}(${memberId}) 회원을 해지하시겠습니까?`)) +
        (pending.length
          ? dialogInfoBox(['<b>결과를 기다리는 출금이 있습니다.</b>', ...pending.map(escapeHtml)], 'warn')
          : ''),
      ok: '해지',
      danger: true,
      focus: 'cancel',
    })
    if (answer !== 'ok') return
    try {
      await ask('DELETE /thebill/deleteMember', { memberId }, silent)
    } catch (error) {
      return showFailure(error, '해지 실패', '회원을 해지하지 못했습니다.')
    }
    // Not awaited, so the message appears without waiting for the list.
    void members.reload()
    await $dialog.alert('success', '완료', '회원이 해지되었습니다.')
  }

  /** Members whose client is being changed. */
  const linking = reactive(new Set<string>())
  async function link({ member_id: memberId }: CmsMember, client: ClientBrief | null) {
    linking.add(memberId)
    try {
      // A null `recipientId` removes the link.
      await ask('PUT /thebill/memberRecipients', { memberId, recipientId: client?.id ?? null }, silent)
      $toast.success(client ? `${client.name}님을 연결했습니다` : '연결을 해제했습니다')
    } catch (error) {
      const text = failureReason(error, '잠시 후 다시 시도하세요.')
      if (!isReported(error)) $toast.error('환자 연결 실패', text)
    }
    // Also after a failure, the server knows which client is linked.
    try {
      const { data } = await ask('GET /thebill/memberRecipients', { memberId }, silent)
      // The row takes what the server says, not what was asked for. No data means no linked
      // client, and if this read fails the row keeps its earlier clients.
      members.patch(memberId, { recipients: data ?? [] })
    } catch (error) {
      if (!isReported(error)) $toast.error('연결된 환자를 불러오지 못했습니다')
    } finally {
      linking.delete(memberId)
    }
  }

  async function openMember(member?: CmsMember) {
    await openScreen('cms-member', { member })
    // Read again once `openScreen` has resolved, which also recomputes the notice.
    void loadSchedule()
  }

  return {
    members,
    withdrawalsOf,
    notice: computed(() => registrationNotice(schedule.value)),
    isCheckingMembers,
    checkMember,
    checkAllMembers,
    isCheckingWithdrawals,
    checkWithdrawals,
    checkAllWithdrawals,
    terminate,
    linking,
    link,
    openMember,
  }
}
