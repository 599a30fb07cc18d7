/*
 * Settles with the user what must be clear before a claim step goes on, from stored claim data to
 * the final confirmation. The exported functions don't call each other; a step awaits the ones it
 * needs and stops at the first false. They keep no state of their own, so an answer counts only
 * for the step that asked. Some skip their dialog if nothing is open, while the two confirmations
 * at the end ask on each call.
 */
import {
  claimRun,
  ensureSaved,
  missingDocuments,
  REQUIRED_CLAIM_DOCUMENTS,
  type RequiredDocuments,
} from '@/claims'
import {
  $dialog,
  $toast,
  dialogInfoBox,
  dialogParagraph,
  dialogSection,
  dialogSmallNote,
  dialogSpacedParagraph,
  escapeHtml,
  stableStringify,
} from '@/core'
import type { OrderDocument } from '@/core/order/order-documents'
import { fieldsOf } from '../../shared/order-fields'
import type { OrderEditor } from '../record/order-editor'
import { claimOrderOf } from './claim-order'
import type { Claim } from './useClaim'
import type { Documents } from './useDocuments'

export const KIND_LABELS = { oxygen: '산소치료', diabetes: '당뇨소모성재료', assistance: '보장구' } as const

/** Questions before a claim step. Each function returns whether the step may continue. */

export async function requireClaimData(
  claim: Claim,
  step: string,
  enterClaim: () => unknown,
): Promise<boolean> {
  if (claim.latest) return true
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '청구 정보를 먼저 입력하세요',
    html:
      dialogParagraph('이 주문서에 저장된 청구 정보가 없습니다.') +
      dialogParagraph(`<b>${step}</b>은(는) 저장된 청구 정보를 공단 화면에 채워 넣는 단계라`) +
      dialogParagraph('<b>청구 정보 입력</b>을 먼저 마쳐야 진행할 수 있습니다.'),
    ok: '청구 정보 입력',
    cancel: '닫기',
  })
  // Still false after "ok": `enterClaim` is not awaited, so the claim data is not stored yet and
  // the user has to start the step again.
  if (answer === 'ok') enterClaim()
  return false
}

/** The claim must match the invoices, which are made from the stored order. */
export async function saveOrderFirst(order: OrderEditor, { claims }: Claim): Promise<boolean> {
  // Must come before `stored` is built, because the comparison below uses what this load leaves in
  // `order.stored` and `order.storedLines`.
  await order.load()
  const stored = { ...order, fields: fieldsOf(order.stored), lines: order.storedLines }
  // Compares only what a claim takes from the order. A line typed as 6 but stored as 4 differs and
  // leads to the question; a changed customer name does not, since `claimOrderOf` doesn't read it.
  // Without claims both sides are empty lists and nothing is asked.
  const contentOf = (one: OrderEditor) => stableStringify(claims.map((claim) => claimOrderOf(one, claim)))
  const text = '공단에는 저장된 품목과 날짜로 청구합니다.\n먼저 저장하시겠습니까?'
  return ensureSaved(contentOf(order) !== contentOf(stored), order.save, { text, ok: '저장하고 진행' })
}

/** Only one claim can run at a time. The user can stop the running one and then start again. */
export async function requireNoRunningClaim(): Promise<boolean> {
  const { running } = claimRun
  if (!running) return true
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: `${running.step} 진행 중`,
    text: `${running.patient}님의 ${running.step}이(가) 아직 진행 중입니다.\n크롬 창을 닫으셨다면 작업이 끝난 것으로 처리되기까지 시간이 걸립니다.\n중단하면 다시 시작할 수 있습니다.`,
    ok: '중단하기',
    cancel: '기다리기',
    focus: 'cancel',
  })
  if (answer !== 'ok') return false
  const notice = $dialog.busy('중단하는 중입니다...')
  // `finally` closes the busy notice even if the stop request fails; that failure still reaches
  // the caller.
  const isStopped = await claimRun.stop(running.id).finally(() => notice.close())
  // The run itself reports whether it was stopped in time.
  if (!isStopped) $toast.error(`${running.step} 중단 실패`, '잠시 후 다시 시도하세요.')
  return false
}

/** Without the list of documents, a claim would be sent without any. */
export async function requireDocumentList(documents: Documents): Promise<boolean> {
  // A list that isn't ready gets one more attempt. Afterwards the phase decides, not the result of
  // `load`, so a failed load ends in the question below.
  if (documents.phase !== 'ready') await documents.load()
  if (documents.phase === 'ready') return true
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '청구 서류 목록을 불러오지 못했습니다',
    text: '등록된 서류가 있어도 첨부할 수 없습니다. 이대로 진행하면 서류 없이 공단에 보냅니다.',
    ok: '서류 없이 진행',
    cancel: '취소',
    focus: 'cancel',
  })
  return answer === 'ok'
}

/** Shows which of the required documents are selected. */
export async function confirmDocuments(
  documents: Documents,
  required: RequiredDocuments,
  { title, intro, question = '' }: { title: string; intro: string; question?: string },
): Promise<boolean> {
  const files = documents.files.map((file) => ({ ...file, selected: documents.ticked.has(file.id) }))
  // The texts are matched by their wording below: one that starts with the name of a document
  // marks it as a problem, and the ending "(없음)" tells a file that doesn't exist from one that is
  // only unticked. Changing the wording in one place breaks the marks here.
  const missing = missingDocuments(required, files, true)
  const lines = REQUIRED_CLAIM_DOCUMENTS[required].map((type) => {
    // An entry is one type or a list of alternatives. `[type].flat()` makes a list of both, so
    // ['A', 'B'] is shown as "A 또는 B" and 'A' stays "A".
    const name = [type].flat().join(' 또는 ')
    const problem = missing.find((text) => text.startsWith(name))
    const [mark, tone, state] = !problem
      ? ['✓', 'success', '선택됨']
      : problem.endsWith('(없음)')
        ? ['✗', 'danger', '없음 (미분류 파일은 목록에서 유형을 지정하세요)']
        : ['△', 'warning', '등록됨 · 체크 안 함']
    return `<b style="color:var(--${tone})">${mark}</b> ${escapeHtml(name)} — ${state}`
  })
  // Missing documents only change the marks. The user may continue with any selection.
  const answer = await $dialog.confirm({
    kind: 'info',
    title,
    html:
      dialogParagraph(intro) +
      dialogInfoBox(lines) +
      dialogSpacedParagraph(`현재 선택된 파일: <b>${documents.selected.length}개</b>`) +
      (question && dialogParagraph(question)),
    ok: '계속 진행',
    cancel: '취소',
  })
  return answer === 'ok'
}

/** Shows the claim, the attached documents and the problems of a claim before it is sent. */
export async function confirmClaimSubmission(
  claim: Pick<Claim, 'kind' | 'openRejects'>,
  subject: { name: string; title: string; lines: readonly string[] },
  checked: { missing: readonly string[]; issues: readonly string[] },
  files: readonly OrderDocument[],
): Promise<boolean> {
  const { missing, issues } = checked
  const rejects = claim.openRejects.map(
    ({ category, reason }) => `[${category ?? '기타'}] ${reason || '사유 미기록'}`,
  )
  // An empty list gives "", which lets `||` below put a fallback text in its place and makes
  // sections without a fallback disappear. Texts are escaped here, so callers pass them as they
  // are.
  const section = (title: string, texts: readonly string[], tone: 'good' | 'warn' | 'bad') =>
    texts.length
      ? dialogSection(
          `${title} ${texts.length}건`,
          dialogInfoBox(
            texts.map((text) => `• ${escapeHtml(text)}`),
            tone,
          ),
        )
      : ''
  const names = files.map(({ fileName }) => fileName)
  const html = [
    dialogParagraph(`<b>${escapeHtml(subject.name)}</b> · <b>${escapeHtml(subject.title)}</b>`),
    ...subject.lines.map((line) => dialogParagraph(escapeHtml(line))),
    section('첨부 파일', names, 'good') ||
      dialogSection(
        '첨부 파일',
        dialogInfoBox(['체크한 파일이 없습니다. 서류 없이 청구가 등록됩니다.'], 'warn'),
      ),
    section('누락된 청구 정보', missing, 'bad') ||
      dialogSection('청구 정보', dialogInfoBox(['필요한 항목이 모두 입력되어 있습니다.'], 'good')),
    section('값이 어긋난 항목', issues, 'warn'),
    section('미해결 반려', rejects, 'bad'),
    dialogSmallNote('이대로 청구를 진행하시겠습니까?'),
  ]
  // One doubt is enough: with one file and a single issue the sum is 0 + 1 + 0, so the dialog
  // becomes a warning and the focus moves to cancel.
  const isDoubtful = !files.length || missing.length + issues.length + rejects.length > 0
  const answer = await $dialog.confirm({
    kind: isDoubtful ? 'warning' : 'question',
    title: `${KIND_LABELS[claim.kind]} 청구등록`,
    html: html.join(''),
    width: '520px',
    ok: '청구 진행',
    cancel: '취소',
    ...(isDoubtful && { focus: 'cancel' as const }),
  })
  return answer === 'ok'
}
