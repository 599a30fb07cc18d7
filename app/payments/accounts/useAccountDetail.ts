/*
 * Keeps one virtual account on display, with its comments and unsaved drafts, and runs the actions
 * that resend or delete it. The writing actions go through `runAlone` and share one busy flag.
 * Those that concern the account itself first read it again through `hasState`, because the
 * displayed row may be stale. A fresh row replaces `shown`, and if its `vkey` differs, the
 * comments are loaded anew. The caller hears of results through `tell`.
 */
import type { VirtualAccountComment, VirtualAccountRecord } from '@bridge/server'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import {
  $dialog,
  $format,
  $globalState,
  ask,
  currentUser,
  latest,
  showFailure,
  todayInKorea,
  useUnsaved,
  type ConfirmOptions,
} from '@/core'
import { mayReachBank } from '../demo-account'
import { deleteAccountPayment, findSentPayment } from './customer-payments'
import { searchAccounts } from './find-accounts'
import { issueFields, resendRequest } from './issue-rules'
import { accountKey, amountOf, resendWarning, stateOf, type VirtualAccountState } from './record'
import { sendOnce } from './sending'
import { hasAccounts } from './useOrderAccounts'

const silent = { silent: true }

/** The number of the user, which comments store as their author. */
function getCurrentUserNum(): number | null {
  // `|| NaN` turns an empty or zero number into null; `Number('')` alone would give 0, which looks
  // like a real author.
  const number = Number(currentUser()?.user_num || NaN)
  return Number.isNaN(number) ? null : number
}
/**
 * Comments without an author can be deleted by everyone. Comparing as strings lets 12 match "12".
 */
export const canDeleteComment = ({ user_id }: VirtualAccountComment): boolean =>
  user_id === null || user_id === undefined || String(user_id) === String(getCurrentUserNum())

/** A virtual account with its actions and comments. */
export function useAccountDetail(
  opened: VirtualAccountRecord,
  tell: { changed: () => void; close: () => void },
) {
  const shown = shallowRef(opened)
  // Unlike `accountKey`, this does not fall back to TRNO. It is "" while REGSEQ is missing, and
  // then no comments are requested or accepted.
  const vkey = computed(() => shown.value.REGSEQ ?? '')
  const isBusy = ref(false)

  // Comments
  const comments = shallowRef<readonly VirtualAccountComment[]>([])
  const isLoading = ref(false)
  /** The comments could not be read. */
  const failed = ref(false)
  /** Unsaved comments by account. */
  const drafts = reactive<Record<string, string>>({})
  const newest = latest()
  async function loadComments(): Promise<void> {
    const { company } = $globalState
    isLoading.value = true
    const reading = vkey.value
      ? ask('GET /virtualaccount/comments', { vkey: vkey.value, company }, silent)
      : Promise.resolve({ data: [] })
    try {
      comments.value = (await newest(reading)).data ?? []
      failed.value = false
    } catch (error) {
      console.error('댓글 조회 실패:', (error as Error).message)
      failed.value = true
    }
    isLoading.value = false
  }
  watch(
    vkey,
    () => {
      // Cleared at once, because a failed reading keeps the old list, which would belong to the
      // previous account.
      comments.value = []
      void loadComments()
    },
    { immediate: true },
  )
  async function addComment(txt: string): Promise<void> {
    // Read once, so the request and the draft it clears concern the same account even if a
    // background `refresh` replaces the row.
    const key = vkey.value
    if (!key) {
      const text = '발송내역이 등록된 후 댓글을 작성할 수 있습니다.'
      return $dialog.alert('warning', '댓글 등록 불가', text)
    }
    const { company, manager_name, user_name } = $globalState
    const author = { user_id: getCurrentUserNum(), user_name: manager_name || user_name }
    await runAlone(async () => {
      await ask('POST /virtualaccount/comments', { vkey: key, company, txt, ...author }, silent)
      // Text typed during the request survives: if "Paid" was sent and the draft is now "Paid,
      // call back", it stays. `txt` must arrive trimmed, or the draft is never cleared.
      if (drafts[key]?.trim() === txt) drafts[key] = ''
      // `loadComments` catches its own errors, so a failed reading is not reported as a failed
      // save.
      await loadComments()
    }, ['댓글 등록 실패', '댓글 등록 중 오류가 발생했습니다.'])
  }
  async function deleteComment(id: number): Promise<void> {
    const question = { title: '댓글을 삭제하시겠습니까?', ok: '삭제', danger: true } as const
    if ((await $dialog.confirm({ kind: 'warning', cancel: '취소', ...question })) !== 'ok') return
    const { company } = $globalState
    await runAlone(async () => {
      await ask(
        'DELETE /virtualaccount/comments/:id',
        { id, company, user_id: getCurrentUserNum() ?? undefined },
        silent,
      )
      await loadComments()
    }, ['댓글 삭제 실패', '댓글 삭제 중 오류가 발생했습니다.'])
  }

  /** Ignores clicks while another action runs. */
  async function runAlone(
    work: () => Promise<unknown>,
    failed: [title: string, text: string],
  ): Promise<void> {
    if (isBusy.value) return
    // Set before the first await, so a second click already finds it. Calling `runAlone` inside
    // `work` would silently do nothing.
    isBusy.value = true
    try {
      await work()
    } catch (error) {
      await showFailure(error, ...failed)
    } finally {
      isBusy.value = false
    }
  }

  /** Reads the customer's accounts and updates the shown one, unless it was deleted. */
  async function refresh() {
    const { CUSNM, MOBILENO } = shown.value
    const rows = await searchAccounts([CUSNM || MOBILENO || ''], silent)
    const now = rows.find((row) => accountKey(row) === accountKey(shown.value))
    if (now) shown.value = now
    return { now, rows }
  }

  /**
   * The list may be hours old. Returns whether the account still has one of these states; if not, shows the change to the user.
   */
  async function hasState(...wanted: VirtualAccountState[]): Promise<boolean> {
    // `refresh` has updated `shown` by the time this returns true, so callers build their requests
    // from the fresh row. If the reading fails, the error ends the action before anything is sent.
    const { now } = await refresh()
    if (now && wanted.includes(stateOf(now))) return true
    tell.changed()
    await (now
      ? $dialog.alert('info', '입금여부가 바뀌었습니다', `지금은 "${stateOf(now)}" 상태입니다.`)
      : $dialog.alert('info', '가상계좌 없음', '이미 삭제된 가상계좌입니다.'))
    if (!now) tell.close()
    return false
  }

  async function reportSent(title: string, text: string): Promise<void> {
    tell.changed()
    // Not awaited: the sending has succeeded, so a slow or failed reading must not delay or
    // replace the success message.
    refresh().catch((error: Error) => console.warn('계좌 조회 실패:', error.message))
    await $dialog.alert('success', title, text)
  }
  const confirm = async (question: ConfirmOptions) =>
    (await $dialog.confirm({ kind: 'question', cancel: '취소', ...question })) === 'ok'

  /** Sends the message again, unless the customer has paid meanwhile. */
  async function handleResendSms(): Promise<void> {
    // The state the user saw when deciding. An account already paid can still get the message
    // after a warning, but one that goes from "미납" to "납부" during the question is stopped by
    // `hasState`.
    const state = stateOf(shown.value)
    const text = ['가상계좌 안내 문자만 재발송합니다.', resendWarning(shown.value, todayInKorea())]
    const question = {
      title: '문자 재발송하시겠습니까?',
      text: text.filter(Boolean).join('\n'),
      ok: '재발송',
      ...(text[1] && ({ kind: 'warning', focus: 'cancel' } as const)),
    }
    if (!(await confirm(question)) || !(await mayReachBank())) return
    const { CUSNM, MOBILENO, VANO } = shown.value
    // `amountOf` gives 0 for a missing or unreadable amount, so that counts as missing too.
    if (![CUSNM, MOBILENO, VANO, amountOf(shown.value)].every(Boolean)) {
      const missing = '필수 정보(고객명, 연락처, 계좌번호, 입금금액)가 없습니다.'
      return $dialog.alert('error', '문자 재발송 실패', missing)
    }
    await runAlone(async () => {
      // The bank may have opened it meanwhile.
      if (!(await hasState(state, ...(state === '등록대기' ? (['미납'] as const) : [])))) return
      await ask('POST /virtualaccount/resend', resendRequest(shown.value), silent)
      await reportSent('문자 재발송 완료', '가상계좌 안내 문자가 재발송되었습니다.')
    }, ['문자 재발송 실패', '문자 재발송 중 오류가 발생했습니다.'])
  }

  /** Requests a refused account from the bank again. */
  async function handleResend(): Promise<void> {
    const text = '가상계좌 정보를 재발송합니다.'
    if (!(await confirm({ title: '재발송하시겠습니까?', text, ok: '재발송' })) || !(await mayReachBank()))
      return
    const { CUSNM, MOBILENO, VANO } = shown.value
    // The keys are shown to the user; the first empty value in this order is the one reported.
    const needed = { 고객명: CUSNM, 연락처: MOBILENO, 가상계좌번호: VANO, 입금금액: amountOf(shown.value) }
    const [missing] = Object.entries(needed).find(([, value]) => !value) ?? []
    if (missing) return $dialog.alert('error', '재발송 실패', `${missing} 정보가 없습니다.`)
    await runAlone(async () => {
      if (!(await hasState('등록실패'))) return
      const same = { ...issueFields({ name: CUSNM!, phone: MOBILENO! }), payamt: amountOf(shown.value) }
      // `sendOnce` keeps reading in the background after it returns, until the new account is
      // listed or its waiting times run out. Each reading can therefore update the shown row
      // later.
      const read = async () => (await refresh()).rows
      const send = () => ask('POST /virtualaccount/resend_and_recreate', resendRequest(shown.value), silent)
      // Undefined means that the user cancelled, so no success is reported.
      if (!(await sendOnce(same, read, send))) return
      await reportSent('재발송 완료', '가상계좌 정보가 재발송되었습니다.')
    }, ['재발송 실패', '가상계좌 재발송 중 오류가 발생했습니다.'])
  }

  /** Deletes the account with its payment, which would otherwise wait for money and take over that of a later account. */
  async function handleDelete(): Promise<void> {
    // The question is inside `runAlone` here, so `show` cannot switch to another account while it
    // is open.
    await runAlone(async () => {
      const payment = hasAccounts() ? await findSentPayment(shown.value) : undefined
      const facts =
        payment && [`주문번호 ${payment.orderId}`, payment.day, $format.won(payment.amount)].join(' · ')
      const question = {
        kind: 'warning',
        title: '삭제하시겠습니까?',
        text: `삭제된 데이터는 복구할 수 없습니다.${facts ? `\n결제 이력도 함께 삭제됩니다: ${facts}` : ''}`,
        ok: '삭제',
        danger: true,
      } as const
      if (!(await confirm(question)) || !(await mayReachBank())) return
      if (!(await hasState('미납'))) return
      // A colleague may have recorded the money as received while the question was open.
      const isOpen = payment && (await findSentPayment(shown.value))?.id === payment.id
      const { thebill_id, company } = $globalState
      await ask('POST /virtualaccount/delete', { vkey: vkey.value, thebill_id, company }, silent)
      tell.changed()
      // The account is already gone, so a failure from here on needs its own message; the outer
      // one would say that the deletion failed.
      try {
        // Only the payment named in the question is deleted. If the second search finds another id
        // or none, the record stays.
        if (isOpen) await deleteAccountPayment(payment)
        await $dialog.alert('success', '삭제완료', '삭제가 완료되었습니다.')
      } catch (error) {
        await showFailure(error, `가상계좌는 삭제되었지만 결제 이력은 남아 있습니다. (${facts})`)
      }
      tell.close()
    }, ['삭제실패', '가상계좌 삭제 요청에 실패했습니다.'])
  }

  const unsaved = useUnsaved({
    // Covers the drafts of all accounts visited, not just the shown one; blank text does not
    // count.
    isChanged: () => Object.values(drafts).some((text) => text.trim()),
    isSaving: () => isBusy.value,
  })
  return reactive({
    shown,
    /** Ignored during an action, which applies to the shown account. */
    show(row: VirtualAccountRecord): void {
      // Only the caller's choice is blocked; `refresh` writes `shown` directly, even during an
      // action.
      if (!isBusy.value) shown.value = row
    },
    isBusy,
    comments,
    isLoading,
    failed,
    loadComments,
    draft: computed({
      get: () => drafts[vkey.value] ?? '',
      set: (text) => (drafts[vkey.value] = text),
    }),
    addComment,
    deleteComment,
    handleResendSms,
    handleResend,
    handleDelete,
    mayClose: unsaved.mayClose,
  })
}
