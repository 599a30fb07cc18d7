/*
 * Holds the state of an order's document screen: three forms, the issued documents and the
 * returned goods. Loading starts on creation, and until `phase` is `ready` nothing can be issued,
 * viewed, printed or sent, because earlier documents would be unknown. `issue` checks the form,
 * sends it and puts the result at the front of `issued`, from which `shown` and `newest` are
 * derived. Viewing, printing and sending all act on `newest`.
 */
import { computed, reactive } from 'vue'
import { $dialog, desktop, failureReason, openScreen, pause } from '@/core'
import { describeReturned, readReturnedGoods } from '@/core/order/returned-goods'
import {
  fetchDocumentUrl,
  issueDocument,
  issuedDocuments,
  isCancelled,
  kindOf,
  confirmSecondDocument,
  printDocument,
  sendToTaxOffice,
  showIssuingError,
  viewDocument,
  type DocumentKind,
  type DocumentOwner,
  type IssuedDocument,
} from '../issuing'
import type { PaperOrder } from '../screens'
import { createForms, missingIn, paperOf } from './forms'

export const DOCUMENTS: Record<DocumentKind, { tab: string; name: string; done: string }> = {
  taxInvoice: { tab: '세금계산서', name: '전자세금계산서', done: '전자세금계산서가' },
  cashReceipt: { tab: '현금영수증', name: '현금영수증', done: '현금영수증이' },
  statement: { tab: '전자명세서', name: '전자명세서', done: '전자명세서가' },
}
/**
 * Leads from a kind of document to its form in `createForms`.
 */
const FORMS = { taxInvoice: 'invoice', cashReceipt: 'receipt', statement: 'statement' } as const
const KINDS = Object.keys(FORMS) as DocumentKind[]
/** The relay can send a new document to the tax office only after a moment. */
const SEND_DELAY_MS = 1000

/** The issued documents of an order that no insurer pays, and the forms for new ones. */
export function useOrderDocuments(order: PaperOrder) {
  // Any other kind of order, even an empty one, is filed under `oxygen`.
  const claimType = order.kind === 'diabetes' || order.kind === 'assistance' ? order.kind : 'oxygen'
  const of: DocumentOwner = { orderId: order.orderId, claimType }
  /** Content of each form when it was created or last issued. */
  const unchanged = new Map<DocumentKind, string>()
  // Uses `state`, which is declared below, so it can be called only once that exists.
  const contentOf = (kind: DocumentKind) => JSON.stringify(state.forms[FORMS[kind]])
  const state = reactive({
    kind: 'taxInvoice' as DocumentKind,
    forms: createForms(order),
    issued: [] as IssuedDocument[],
    /** Refunded or exchanged. The forms still propose them, because exchanged goods remain sold. */
    returnedGoods: [] as string[],
    phase: 'loading' as 'loading' | 'ready' | 'failed',
    fault: '',
    issuing: null as DocumentKind | null,
    /** Documents of the chosen kind, newest first. */
    shown: computed((): IssuedDocument[] => state.issued.filter(({ slot }) => kindOf(slot) === state.kind)),
    /** The newest valid document. */
    newest: computed((): IssuedDocument | undefined =>
      state.shown.find(({ record }) => !record || !isCancelled(record)),
    ),
    // Compares content, so an edit that was undone doesn't count.
    isTouched: (): boolean => KINDS.some((kind) => contentOf(kind) !== unchanged.get(kind)),
    load,
    issue,
    // Wrapped, because the constant `send` is not yet initialized here; `load` and `issue` are
    // function declarations and can be named directly.
    send: () => send(),
    view: () => withNewest((document) => viewDocument(document, state.kind)),
    print: () => withNewest((document) => printDocument(document, state.kind)),
  })
  KINDS.forEach((kind) => unchanged.set(kind, contentOf(kind)))

  async function load(): Promise<void> {
    state.phase = 'loading'
    try {
      // Both are needed: if one request fails, the phase becomes `failed` and neither result is
      // stored.
      const [issued, returned] = await Promise.all([issuedDocuments(of), readReturnedGoods()])
      state.issued = issued
      state.returnedGoods = (returned.get(order.orderId) ?? []).map(describeReturned)
      state.phase = 'ready'
    } catch (error) {
      state.fault = failureReason(error, '')
      state.phase = 'failed'
    }
  }
  // Needs no handler here, since `load` turns errors into the `failed` phase.
  void load()

  // Asks the user only after the form is complete. A valid document of the same kind needs a
  // confirmation; without one, the order's claims are checked, except for a statement.
  async function mayIssue(kind: DocumentKind): Promise<boolean> {
    const { name } = DOCUMENTS[kind]
    const missing = missingIn(kind, state.forms)
    if (missing.length) {
      await $dialog.alert('warning', '필수 정보 누락', `다음 항목을 확인해주세요:\n\n${missing.join(', ')}`)
      return false
    }
    if (kind === 'cashReceipt' && state.forms.receipt.tradeType === '취소거래') {
      const text = '취소거래는 원래 현금영수증이 있어야 합니다.\n문서함에서 해당 현금영수증을 취소해주세요.'
      await $dialog.alert('warning', '취소거래 발행 불가', text)
      return false
    }
    // Documents of the order's claims may cover the same sale.
    if (!state.newest) return kind === 'statement' || confirmSecondDocument(of, kind)
    // `name` is replaced below by `done`, which has the Korean particle: `현금영수증` becomes `현금영수증이`.
    const text = `이 주문에는 이미 발행된 ${name} 있습니다.\n하나 더 발행하시겠습니까?`
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '추가 발행',
      ok: '추가 발행',
      cancel: '취소',
      text: text.replace(name, DOCUMENTS[kind].done),
    })
    return answer === 'ok'
  }

  async function issue(): Promise<void> {
    // Read once, so that all steps stay with this kind if the user changes the tab meanwhile.
    const { kind } = state
    if (state.issuing || state.phase !== 'ready') return
    state.issuing = kind
    const { name, done } = DOCUMENTS[kind]
    try {
      if (!(await mayIssue(kind))) return
      const beside = state.shown
      // Taken before the request, so edits made while it runs still count as changes afterwards.
      const sent = contentOf(kind)
      const { outcome, document, isSaved } = await issueDocument(kind, paperOf[kind](state.forms) as never, {
        of,
        beside,
      })
      // If the document existed already, this content was not issued, and the form keeps its
      // earlier state.
      if (outcome === 'issued') unchanged.set(kind, sent)
      // A document with the same key is replaced, so it is listed once, at the front as the
      // newest.
      state.issued = [document, ...state.issued.filter(({ key }) => key !== document.key)]
      if (outcome === 'exists') {
        const text = `${done} 이미 발행되어 있어 새로 발행하지 않았습니다.\n발행 내역을 확인해주세요.`
        return await $dialog.alert('info', '이미 발행된 문서', text)
      }
      // A failure here is only logged: the invoice is issued already, and the message about that
      // still has to appear.
      if (kind === 'taxInvoice') {
        await pause(SEND_DELAY_MS)
        // After a failure, the relay sends it automatically at midnight.
        await sendToTaxOffice(document).catch((error: Error) =>
          console.error('국세청 즉시 전송 실패:', error.message),
        )
      }
      // Issued but not recorded is a case of its own: the user is told not to issue again and gets
      // the document's number.
      if (isSaved) await $dialog.alert('success', '발행 완료', `${done} 성공적으로 발행되었습니다.`)
      else {
        const text = `${done} 발행되었지만 주문에 기록하지 못했습니다. 재발행하지 마세요.\n(문서번호: ${document.key})`
        await $dialog.alert('warning', '발행됨 · 기록 실패', text)
      }
    } catch (error) {
      await showIssuingError(error, `${name} 발행 중 오류가 발생했습니다.`)
    } finally {
      state.issuing = null
    }
  }

  /** Screenshot of the relay's page. */
  async function captureDocument(document: IssuedDocument): Promise<string> {
    const url = await fetchDocumentUrl(document)
    const host = desktop()
    // Without a URL or the desktop program there is no picture. The empty result stands for
    // failure, as it does after an unsuccessful shot.
    if (!url || !host) return ''
    const shot = await host.capturePopupWindow({
      url,
      windowName: `${document.slot}View`,
      width: 1000,
      height: 800,
    })
    return shot.success ? `data:image/png;base64,${shot.imageData}` : ''
  }

  /** Shows a warning instead if the issued documents are not loaded. */
  async function withNewest(use: (document: IssuedDocument | undefined) => unknown): Promise<void> {
    // `use` receives undefined if the order has no valid document of the chosen kind.
    if (state.phase === 'ready') return void (await use(state.newest))
    const text =
      state.phase === 'loading'
        ? '발행 내역을 불러오는 중입니다.'
        : '발행 내역을 불러오지 못했습니다. 다시 시도해주세요.'
    await $dialog.alert('warning', '발행 내역 확인 필요', text)
  }

  // Without a document there is nothing to capture, so this does the same as viewing.
  const send = () =>
    withNewest((document) => (document ? sendPicture(document) : viewDocument(undefined, state.kind)))

  async function sendPicture(document: IssuedDocument): Promise<void> {
    const busy = $dialog.busy('팝빌 문서 캡처 중...', '문서를 캡처하고 있습니다.')
    // An error becomes an empty URL, so the progress dialog is closed in either case before the
    // warning appears.
    const url = await captureDocument(document).catch(() => '')
    busy.close()
    if (!url) {
      await $dialog.alert(
        'warning',
        '캡처 실패',
        '팝빌 문서를 그림으로 만들지 못했습니다. 잠시 후 다시 시도해주세요.',
      )
      return
    }
    const { name, phone1: phone } = order.customer
    // The picture travels as a data URL, named after the tab and selected from the start.
    const files = [{ fileName: `${DOCUMENTS[state.kind].tab}.png`, url, selected: true }]
    void openScreen('send-message', { name, phone, files })
  }

  return state
}
