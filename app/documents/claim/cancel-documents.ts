/*
 * Cancels an issued tax invoice or cash receipt of a claim once the user has agreed. Both exported
 * functions work inside `runOperation`: they pick a document from the shared `Issuance` state,
 * ask, check that the number they need is there, and hand over to `cancelAndReport`. That function
 * sends the request, takes the document out of the state and shows the result. Its boolean decides
 * whether a "cancelled" entry goes into `news`.
 */
import { KIND_OF } from '@/claims'
import { $dialog, dialogParagraph, failureReason, isOutcomeUnknown } from '@/core'
import { cancelDocument, type IssuedDocument } from '../issuing'
import { numberOf, runOperation, type InvoiceSlot } from './issue-documents'
import type { Issuance } from './issuance'

const REPORTED = dialogParagraph(
  `이미 국세청에 전송된 세금계산서는 발행취소가 불가합니다.<br><br>
  <b>✔ 시스템 내 세금계산서 정보는 삭제되었습니다.</b><br><br>
  팝빌 문서함에서 아래 절차로 처리해주세요:<br><br>
  1. 상단 <b>[문서함]</b> 버튼을 클릭하세요<br>
  2. 해당 세금계산서를 찾아 선택하세요<br>
  3. <b>[수정발행]</b>을 통해 처리해주세요`,
)

/**
 * A rejected request is shown to the user and becomes `false`, so callers add news after success
 * alone.
 */
async function cancelAndReport(
  state: Issuance,
  document: IssuedDocument,
  done: string,
  fallback: string,
): Promise<boolean> {
  const busy = $dialog.busy('발행 취소 중...', '팝빌에 취소를 요청하고 있습니다.')
  try {
    const { outcome, isCleared } = await cancelDocument(document)
    // Comes after the awaited request, so a failed one leaves the document in the state and the
    // user can try again. The outcome "reported" also passes here and counts as done.
    state.removeDocument(document)
    const notCleared = isCleared ? '' : '\n시스템 기록은 다음에 이 화면을 열 때 정리됩니다.'
    if (outcome === 'reported') {
      await $dialog.alert('info', '국세청 전송 완료 상태', undefined, { html: REPORTED })
    } else await $dialog.alert('success', '취소 완료', done + notCleared)
    return true
  } catch (error) {
    console.error('발행 취소 실패:', (error as Error).message)
    // With an unknown outcome the cancellation may have gone through, so the user is told to check
    // it instead of reading that it failed.
    const [kind, title] = isOutcomeUnknown(error)
      ? (['warning', '취소 여부 확인 필요'] as const)
      : (['error', '취소 실패'] as const)
    await $dialog.alert(kind, title, failureReason(error, fallback))
    return false
  } finally {
    // The alerts are awaited inside the `try` and `catch`, so the busy notice is closed after them
    // on every path.
    busy.close()
  }
}

async function chooseInvoice({ invoices, kindIn }: Issuance): Promise<IssuedDocument | undefined> {
  // No invoice gives undefined and a single one is taken without a question.
  if (invoices.length < 2) return invoices[0]
  const kinds = (['taxInvoice', 'taxInvoice2'] as const).map((slot) => {
    const kind = kindIn(slot)
    // A slot without a kind gives a falsy entry, which `filter(Boolean)` drops from the text
    // below.
    return kind && `(${numberOf(slot)}) ${KIND_OF[kind]}`
  })
  const answer = await $dialog.confirm({
    kind: 'question',
    title: '취소할 세금계산서 선택',
    danger: true,
    cancel: '닫기',
    focus: 'cancel',
    text: ['어떤 세금계산서를 취소하시겠습니까?', kinds.filter(Boolean).join(' · ')].join('\n').trim(),
    ok: '세금계산서(1) 취소',
    other: '세금계산서(2) 취소',
  })
  // A falsy answer stays falsy and matches neither slot name, so `cancelInvoice` ends without a
  // request.
  const slot = answer && (answer === 'ok' ? 'taxInvoice' : 'taxInvoice2')
  return invoices.find((invoice) => invoice.slot === slot)
}

export const cancelInvoice = (state: Issuance): Promise<void> =>
  runOperation(state, 'cancel', async (news) => {
    const invoice = await chooseInvoice(state)
    if (!invoice) return
    const slot = invoice.slot as InvoiceSlot
    const name = `전자세금계산서(${numberOf(slot)})`
    const answer = await $dialog.confirm({
      kind: 'info',
      title: '발행 취소',
      ok: '취소 진행',
      cancel: '닫기',
      danger: true,
      focus: 'cancel',
      text: `${name} 발행을 취소하시겠습니까?\n국세청 전송 전 상태에서만 취소 가능합니다.`,
    })
    if (answer !== 'ok') return
    if (!invoice.key) {
      return $dialog.alert('warning', '문서번호 없음', '전자세금계산서 문서번호를 찾을 수 없습니다.')
    }
    const fallback = '전자세금계산서 발행 취소 중 오류가 발생했습니다.'
    if (await cancelAndReport(state, invoice, `${name} 발행이 취소되었습니다.`, fallback)) {
      news.push({ type: slot, status: 'cancelled' })
    }
  })

export const cancelReceipt = (state: Issuance): Promise<void> =>
  runOperation(state, 'revoke', async (news) => {
    const receipt = state.documentIn('cashReceipt')
    if (!receipt) return
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '현금영수증 취소',
      ok: '취소 발행',
      cancel: '닫기',
      danger: true,
      text: '현금영수증 취소 문서를 발행하시겠습니까?\n원본 현금영수증의 승인번호를 기반으로 취소 문서가 새로 발행됩니다.',
      focus: 'cancel',
    })
    if (answer !== 'ok') return
    // The cancelling receipt is based on the original's approval number, so without it nothing is
    // requested. Invoices are checked for `key` instead.
    if (!receipt.number) {
      const text = '원본 현금영수증의 국세청 승인번호를 찾을 수 없습니다.\n팝빌 문서함에서 직접 취소해주세요.'
      return $dialog.alert('warning', '승인번호 없음', text)
    }
    const fallback = '현금영수증 취소 발행 중 오류가 발생했습니다.'
    if (await cancelAndReport(state, receipt, '현금영수증 취소 문서가 발행되었습니다.', fallback)) {
      news.push({ type: 'cashReceipt', status: 'cancelled' })
    }
  })
