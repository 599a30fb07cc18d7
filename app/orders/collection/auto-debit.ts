/*
 * Decides which bank transfers end with a collection, and ends them. planAutoDebitTermination runs
 * first and returns a plan; confirmAutoDebitForPartialReturn narrows it once the returned lines
 * are known. After the registration, notifyHeld reports the payers who must wait, and
 * terminateAutoDebits works through the member numbers taken from the plan. Members come in three
 * groups: ready to end, held by a pending withdrawal, and uncertain matches, which are shown but
 * never ended here.
 */
import type { TransferMember } from '@bridge/server'
import {
  $dialog,
  $notify,
  ask,
  dialogDangerNote,
  dialogInfoBox,
  dialogParagraph,
  dialogSection,
  dialogSmallNote,
  dialogSpacedParagraph,
  emitPageEvent,
  escapeHtml,
  failureReason,
  isOutcomeUnknown,
  isReported,
  isDemoAccount,
  refusalOf,
} from '@/core'
import { payerLabel, uncertainLabel } from '@/core/order/running-transfers'

/**
 * Automatic bank transfers for the rent continue after the device was collected. So a collection asks before, ends the
 * transfers after, and reports those that it could not end.
 */
export interface AutoDebitPlan {
  /** False cancels the collection. */
  proceed: boolean
  /** Payers whose transfers end after the collection. */
  members: TransferMember[]
  /** The user has already chosen whether the transfers end, too. */
  asked: boolean
  /** Payers whose transfers cannot end yet, because a withdrawal is pending. */
  held: TransferMember[]
}
/**
 * The collection goes ahead and no transfer ends, unless the given fields say otherwise.
 */
const nothingToEnd = (more: Partial<AutoDebitPlan> = {}): AutoDebitPlan => ({
  proceed: true,
  members: [],
  asked: false,
  held: [],
  ...more,
})

const options = { silent: true }
/**
 * Contains markup, so it belongs in dialogs only; the notices spell out the menu path as plain
 * text.
 */
const BY_HAND = '<b>결제관리 &gt; CMS</b>'
const UNCERTAIN_HINT = `주민번호가 없어 같은 사람인지 확인할 수 없습니다.<br>${BY_HAND} 에서 직접 확인하세요.`
const STAYS_ENDED = '회수를 취소해도 해지된 자동이체는<br>되살아나지 않습니다.'
const PAYS_SO = '이 환자는 CMS 자동이체로 대여료를 내고 있습니다.'

/**
 * Payer names are inserted into HTML, so they are escaped here, once for both dialogs that list
 * them.
 */
const labels = (members: readonly TransferMember[]) => members.map((one) => escapeHtml(payerLabel(one)))
/**
 * Plain text for notices, with a real line break and no escaping, unlike heldBox, which says the
 * same as HTML.
 */
const heldNotice = (label: string, count: number) =>
  `${label} · 대기 출금 ${count}건\n출금 결과가 나온 뒤 결제관리 > CMS 에서 해지하세요.`

type Uncertain = readonly { name?: string | null }[]
const heldBox = (held: readonly TransferMember[]) =>
  dialogInfoBox(
    held.map((one) => `${escapeHtml(payerLabel(one))} · 대기 출금 <b>${one.pendingWithdrawals}건</b>`),
    'warn',
  ) + dialogSmallNote(`출금 결과가 나온 뒤 ${BY_HAND} 에서 해지하세요.`)
const uncertainBox = (uncertain: Uncertain) =>
  dialogInfoBox(uncertain.map((one) => escapeHtml(uncertainLabel(one)))) + dialogSmallNote(UNCERTAIN_HINT)
/**
 * Returns an empty string when there is nothing uncertain, so callers can append it without a
 * check.
 */
const uncertainSection = (uncertain: Uncertain) =>
  uncertain.length ? dialogSection('확인 필요 — 해지하지 않습니다', uncertainBox(uncertain)) : ''
/** Transfers that cannot be ended now, and why. */
const caveats = (held: readonly TransferMember[], uncertain: Uncertain) =>
  (held.length ? dialogSection('해지 보류 — 결과를 기다리는 출금이 있습니다', heldBox(held)) : '') +
  uncertainSection(uncertain)

/**
 * Offers three ways out: end both, collect only, or cancel. The extra text must already be HTML.
 */
async function askAboutTransfers(members: readonly TransferMember[], reason: string, extra = '') {
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: 'CMS 자동이체 회원입니다',
    html:
      dialogParagraph(PAYS_SO) +
      dialogInfoBox(labels(members)) +
      dialogSpacedParagraph(`${reason}<br>자동이체도 함께 해지할까요?`) +
      dialogDangerNote(STAYS_ENDED) +
      extra,
    ok: '회수 + 자동이체 해지',
    other: '회수만',
    cancel: '취소',
    focus: 'cancel',
  })
  // Any answer other than the two buttons counts as cancel, so a dismissed dialog never ends a
  // transfer.
  return answer === 'ok' ? 'both' : answer === 'other' ? 'returnOnly' : 'cancel'
}

const confirm = async (title: string, html: string, ok: string) =>
  (await $dialog.confirm({ kind: 'warning', title, html, ok, cancel: '취소', focus: 'cancel' })) === 'ok'

/** Asks before a collection whether the patient's transfers end, too. */
export async function planAutoDebitTermination(orderId: number): Promise<AutoDebitPlan> {
  let status
  // A failed check does not block the collection. The plan then ends nothing, and the notice tells
  // the user to do it by hand.
  try {
    status = (await ask('GET /thebill/returnTermination', { orderId }, options)).data
  } catch {
    const text = '회수는 진행합니다. CMS 자동이체 회원이라면 결제관리 > CMS 에서 직접 해지하세요.'
    $notify('warning', '자동이체 확인 실패', text)
    return nothingToEnd()
  }
  const { members = [], uncertain = [] } = status ?? {}
  if (!members.length && !uncertain.length) return nothingToEnd()
  if (isDemoAccount()) {
    $notify('info', '시연용 계정', '회수는 진행하고 CMS 자동이체는 해지하지 않습니다.')
    return nothingToEnd()
  }
  // One pending withdrawal is enough to hold a payer; only a count of 0 makes the transfer ready
  // to end.
  const ready = members.filter(({ pendingWithdrawals }) => Number(pendingWithdrawals) === 0)
  const held = members.filter(({ pendingWithdrawals }) => Number(pendingWithdrawals) > 0)

  // One ready member with another active order is enough to ask, and the answer then applies to
  // all ready members. Setting asked keeps confirmAutoDebitForPartialReturn from asking a second
  // time.
  if (ready.some(({ otherActiveOrders }) => otherActiveOrders?.length)) {
    const reason = '이 환자에게 <b>다른 진행 중인 대여</b>가 남아 있습니다.'
    const choice = await askAboutTransfers(ready, reason, caveats(held, uncertain))
    if (choice === 'cancel') return nothingToEnd({ proceed: false })
    return { proceed: true, asked: true, held, members: choice === 'both' ? ready : [] }
  }
  // No other rental is known, so ending the transfers is the default and the user can only accept
  // it or cancel the collection. Since asked stays false, the question can still follow if some
  // rented lines of this order are kept.
  if (ready.length) {
    const html =
      dialogParagraph(`${PAYS_SO}<br>회수를 마치면 자동이체도 함께 해지됩니다.`) +
      dialogInfoBox(labels(ready)) +
      dialogDangerNote(STAYS_ENDED) +
      caveats(held, uncertain)
    const proceed = await confirm('CMS 자동이체도 함께 해지됩니다', html, '회수 + 자동이체 해지')
    return { proceed, asked: false, held, members: proceed ? ready : [] }
  }
  // Reached only when no transfer is ready, so at least one member is held or uncertain. Held
  // members decide the wording, and uncertain ones are added below them.
  const reasons = held.length
    ? dialogParagraph('결과를 기다리는 출금이 있어<br>자동이체 해지를 <b>보류</b>합니다.') +
      heldBox(held) +
      uncertainSection(uncertain)
    : dialogParagraph('이 환자에게 연결된 CMS 자동이체가 있지만<br>자동이체는 <b>해지하지 않습니다</b>.') +
      uncertainBox(uncertain)
  const html = reasons + dialogParagraph('기기 회수는 그대로 진행됩니다.')
  const title = held.length ? 'CMS 자동이체 해지 보류' : 'CMS 자동이체 확인 필요'
  // The held members stay in the plan although nothing ends, so that notifyHeld can remind the
  // user after the registration.
  return nothingToEnd({ proceed: await confirm(title, html, '회수 진행'), held })
}

/** If rented devices remain, asks whether to keep the transfers that may pay for them. Null cancels the collection. */
export async function confirmAutoDebitForPartialReturn(
  plan: AutoDebitPlan,
  remaining: boolean,
): Promise<AutoDebitPlan | null> {
  // With nothing left to decide, the same plan is handed back unchanged.
  if (!remaining || plan.asked || !plan.members.length) return plan
  const reason = '회수하지 않은 <b>대여 품목</b>이 이 주문서에 남아 있습니다.'
  const choice = await askAboutTransfers(plan.members, reason)
  if (choice === 'cancel') return null
  // Collecting only empties members but keeps held, so the reminders still appear.
  return { ...plan, asked: true, members: choice === 'both' ? plan.members : [] }
}

export function notifyHeld({ held }: AutoDebitPlan): void {
  for (const one of held) {
    const text = heldNotice(payerLabel(one), one.pendingWithdrawals)
    $notify('warning', 'CMS 자동이체 해지 보류', text)
  }
}

/**
 * Ends the transfers of these members, one after the other, and reports each. Rejects if an outcome is unknown; it can
 * then be called again.
 */
export async function terminateAutoDebits(orderId: number, memberIds: readonly string[]): Promise<void> {
  // The state is read afresh, because this may run again long after the plan was made. Transfers
  // that ended in the meantime are then listed under terminated.
  const { members = [], terminated = [] } = (
    await ask('GET /thebill/returnTermination', { orderId }, options)
  ).data
  let unfinished: unknown
  for (const memberId of memberIds) {
    const member = members.find((one) => one.memberId === memberId)
    const ended = terminated.find((one) => one.memberId === memberId)
    // Falls back to the name in the terminated list, and to the bare member number if neither list
    // knows the member.
    const label = payerLabel(member ?? { memberName: ended?.memberName ?? memberId })
    try {
      // A transfer that has already ended is not sent again but still reported as a success, so a
      // repeat after a lost response completes the report.
      if (!ended) await ask('POST /thebill/returnTermination', { orderId, memberId }, options)
      emitPageEvent('refresh-cms-members')
      $notify('success', 'CMS 자동이체 해지 완료', label)
    } catch (error) {
      // A pending withdrawal may have appeared since the plan was made. If the refusal gives no
      // count, the notice says 1.
      const said = refusalOf(error) as { code?: unknown; pendingWithdrawals?: number }
      if (said.code === 'PENDING_WITHDRAWAL') {
        $notify('warning', 'CMS 자동이체 해지 보류', heldNotice(label, said.pendingWithdrawals ?? 1))
      } else if (isOutcomeUnknown(error) || isReported(error)) {
        // Remembered instead of thrown at once, so that the remaining members still get their
        // turn. If several end this way, the last error is thrown.
        unfinished = error
      } else {
        // A definite failure is only reported. It does not reject, so it does not cause a repeat,
        // and the collection itself stands.
        const reason = failureReason(error, (error as Error).message)
        const text = `${label}\n회수는 완료됐습니다. 결제관리 > CMS 에서 직접 해지하세요.\n(${reason})`
        $notify('warning', 'CMS 자동이체 해지 실패', text)
      }
    }
  }
  if (unfinished) throw unfinished
}

/** Asks before a collection is cancelled, because ended transfers do not resume. */
export async function confirmCollectionCancelWithAutoDebit(orderId: number): Promise<boolean> {
  // If the check fails, the cancellation goes ahead without this question, as if no transfer had
  // ended.
  const status = await ask('GET /thebill/returnTermination', { orderId }, options).catch(() => null)
  const ended = status?.data?.terminated ?? []
  if (!ended.length) return true
  const html =
    dialogParagraph(
      '이 환자에게 연결된 자동이체가 해지된 상태입니다.<br>회수를 취소해도 자동이체는 <b>해지된 채로</b> 남습니다.',
    ) +
    dialogInfoBox(
      ended.map(({ memberName, memberId }) => `납부자 ${escapeHtml(memberName)} (${escapeHtml(memberId)})`),
    ) +
    dialogSmallNote(`다시 자동이체를 받으려면 ${BY_HAND} 에서 신규 등록해야 합니다.`)
  return confirm('CMS 자동이체는 되살아나지 않습니다', html, '회수 취소 진행')
}
