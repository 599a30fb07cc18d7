/*
 * Carries out the issuing operations of the claim screen: one invoice for everything, one per
 * device, a single device, or a cash receipt. Each goes through runOperation, which blocks a
 * second operation and collects news of the documents. The invoice variants differ in their
 * questions and previews, then meet in sendInvoice, which checks the history, picks the open
 * lines, settles the date, issues, and records the result in the shared state. User refusals and
 * failed checks end an operation quietly with false or undefined, while issuing errors are shown
 * where they occur.
 */
import { KIND_OF } from '@/claims'
import { $dialog, dialogDangerNote, dialogParagraph, emitPageEvent, escapeHtml } from '@/core'
import type { OxygenKind } from '@/core/order/insured-share'
import {
  confirmSecondDocument,
  confirmWriteDates,
  issueDocument,
  sendToTaxOffice,
  showIssuingError,
  sumOf,
  type Issued,
  type IssuedDocument,
} from '../issuing'
import { limitDates, receiptItemName, type InvoiceLine } from './invoice-lines'
import { createInvoicePaper, createReceiptPaper } from './invoice-paper'
import InvoicePreview from './InvoicePreview.vue'
import type { Issuance, Running } from './issuance'

export type InvoiceSlot = 'taxInvoice' | 'taxInvoice2'
export interface DocumentNews {
  type: InvoiceSlot | 'cashReceipt'
  status: 'issued' | 'cancelled'
}
/**
 * The number shown to users: 1 for taxInvoice, 2 for taxInvoice2.
 */
export const numberOf = (slot: InvoiceSlot) => (slot === 'taxInvoice' ? 1 : 2)

/** Runs one operation at a time. Reports its documents at the end, because the receiver may close the screen. */
export async function runOperation(
  state: Issuance,
  running: Running,
  work: (news: DocumentNews[]) => Promise<unknown>,
): Promise<void> {
  // Nothing is awaited between this check and setting the marker, so a second click can't slip in
  // between.
  if (state.running || state.phase !== 'ready') return
  state.running = running
  const news: DocumentNews[] = []
  try {
    await work(news)
  } finally {
    // In the finally block, so that documents issued before an error are still reported. The
    // marker is cleared first, because the receiver may react to the state at once.
    state.running = null
    news.forEach(state.report)
    if (news.length) emitPageEvent('refresh-oxygen-patients', {})
  }
}

const linesOf = ({ open }: Issuance, kind: OxygenKind | null) =>
  kind ? open.filter((line) => line.kind === kind) : open

/** An invoice for one device is dated to the last day of its use. */
function writeDateFor({ invoice, facts }: Issuance, lines: InvoiceLine[], kind: OxygenKind | null): string {
  // A date that was set explicitly wins over the days of use. An invoice that isn't limited to one
  // device takes the date of the form.
  if (!kind || invoice.isDated) return invoice.writeDate
  // The sort compares text, which puts days in order only if they are written year first:
  // 2026-11-09 comes before 2026-11-20, and the last one is taken. Empty dates sort to the front.
  const last = lines
    .map(({ date }) => date)
    .sort()
    .at(-1)
  // Without a dated line, the end of this device's use applies, then the ends of the oxygen and
  // rental periods, and at last the date of the form. Empty strings are passed over too, hence ||
  // and not ??.
  return last || facts?.use[kind].end || facts?.oxygenEnd || facts?.rentalEnd || invoice.writeDate
}

/**
 * Resolves to false so that callers can return the warning directly as "not issued".
 */
async function warnNoLines(kind: OxygenKind | null): Promise<false> {
  const text = kind ? `${KIND_OF[kind]} 품목을 찾을 수 없습니다.` : '발행하지 않은 품목이 없습니다.'
  await $dialog.alert('warning', '발행할 품목 없음', text)
  return false
}

async function warnNoAmount(): Promise<false> {
  await $dialog.alert('warning', '발행할 금액 없음', '합계금액이 0원입니다. 금액을 입력한 뒤 발행해주세요.')
  return false
}

/** Shows the result unless it is a plain success. Returns null if nothing was issued. */
async function issueAndReport(
  title: string,
  text: string,
  name: string,
  work: () => Promise<Issued>,
): Promise<Issued | null> {
  const busy = $dialog.busy(title, `${text}\n잠시만 기다려주세요.`)
  try {
    const issued = await work()
    // Closed before any result dialog opens; the catch block closes it for the error dialog.
    busy.close()
    if (issued.outcome === 'exists') {
      await $dialog.alert(
        'info',
        '이미 발행된 문서',
        `${name} 이미 발행되어 있어 새로 발행하지 않았습니다.\n발행 내역을 확인해주세요.`,
      )
    } else if (!issued.isSaved) await warnNotSaved(name, issued.document)
    // Also returned if the document already existed or couldn't be saved: it exists in both cases
    // and must be recorded by the caller. Null is left for errors.
    return issued
  } catch (error) {
    busy.close()
    console.error(`${title}:`, (error as Error).message)
    // The title decides which document the message names, so titles for receipts must start with
    // "현금".
    await showIssuingError(
      error,
      `${title.startsWith('현금') ? '현금영수증' : '전자세금계산서'} 발행 중 오류가 발생했습니다.`,
    )
    return null
  }
}

function warnNotSaved(name: string, { key }: IssuedDocument): Promise<void> {
  // Passed to the dialog as HTML, so the inserted name and document number are escaped.
  const html =
    dialogParagraph(`${escapeHtml(name)} <b>팝빌에 발행됐지만 시스템 저장에 실패</b>했습니다.`) +
    dialogDangerNote('재발행하지 마세요.') +
    dialogParagraph(
      `(문서번호: ${escapeHtml(key)})<br>잠시 후 화면을 새로고침하거나 문서함에서 확인해주세요.`,
    )
  return $dialog.alert('warning', '발행됨 · 기록 실패', undefined, { html })
}

/** An invoice that already existed may have other lines than the form. */
async function add(state: Issuance, { outcome, document }: Issued, lines?: InvoiceLine[]): Promise<void> {
  // With an empty list, lines that the user has added stay open. The history is then read again to
  // show what was really invoiced.
  state.addDocument(document, outcome === 'issued' ? lines : [])
  if (outcome === 'exists') await state.readHistory()
}

/** A colleague may have invoiced these lines meanwhile, with the claim or with the order. */
async function mayInvoice(state: Issuance, kind: OxygenKind | null): Promise<boolean> {
  // readHistory doesn't throw, so its success is checked through the flag. A single invoice marked
  // as unread also blocks issuing, since its lines can't be compared with the form.
  await state.readHistory()
  if (state.isHistoryKnown && !state.invoices.some(({ isUnread }) => isUnread)) {
    return confirmSecond(state, 'taxInvoice', kind)
  }
  await warnHistoryUnknown()
  return false
}
const warnHistoryUnknown = () =>
  $dialog.alert(
    'warning',
    '발행 여부 확인 필요',
    '이미 발행된 문서가 있는지 확인하지 못해 아직 보내지 않았습니다. 잠시 후 다시 시도해주세요.',
  )
/**
 * A failed check counts as a refusal: the user is told, and nothing is sent.
 */
const confirmSecond = (
  { of }: Issuance,
  document: 'taxInvoice' | 'cashReceipt',
  kind: OxygenKind | null = null,
): Promise<boolean> =>
  confirmSecondDocument(of, document, kind).catch(async (error: Error) => {
    console.error('발행 내역 확인 실패:', error.message)
    await warnHistoryUnknown()
    return false
  })

/** Returns whether the invoice exists now. */
async function sendInvoice(
  state: Issuance,
  slot: InvoiceSlot,
  kind: OxygenKind | null,
  news: DocumentNews[],
): Promise<boolean> {
  // Skipped once this operation has issued a document. In a split, the mobile invoice follows the
  // home invoice without a second question.
  if (!news.length && !(await mayInvoice(state, kind))) return false
  // Picked after the history was read again, because that may have closed lines.
  const lines = linesOf(state, kind)
  if (!lines.length) return warnNoLines(kind)
  if (sumOf(lines).total <= 0) return warnNoAmount()
  // Null stops the operation, an empty answer keeps the proposed date, and a day replaces it.
  const day = await confirmWriteDates([writeDateFor(state, lines, kind)])
  if (day === null) return false
  if (day) {
    // With isDated set, writeDateFor returns this day below, and also for the second invoice of a
    // split. The dates of the open lines are adjusted to it before the paper is created.
    Object.assign(state.invoice, { writeDate: day, isDated: true })
    limitDates(state.open, day)
  }
  const name = `전자세금계산서(${kind ? KIND_OF[kind] : numberOf(slot)})`
  const paper = createInvoicePaper(state.invoice, lines, writeDateFor(state, lines, kind))
  const issued = await issueAndReport(
    `${name} 발행 중...`,
    '팝빌에 전자세금계산서를 접수하고 있습니다.',
    `${name}는`,
    () => issueDocument(slot, paper, { of: state.of, part: kind }),
  )
  if (!issued) return false
  await add(state, issued, lines)
  // An invoice that already existed is reported as issued too, and lets a split go on to its
  // second part.
  news.push({ type: slot, status: 'issued' })
  // Skipped for an invoice that already existed or wasn't saved; issueAndReport has shown a
  // message for those.
  if (issued.outcome === 'issued' && issued.isSaved) await offerToSend(name, issued.document)
  return true
}

async function offerToSend(name: string, document: IssuedDocument): Promise<void> {
  const warning = [
    '⚠ 즉시 전송 시 수정 및 취소가 어렵습니다.',
    '전송하지 않으면 익일 0시에 자동 전송되며,',
    '자동 전송 전까지 취소가 가능합니다.',
  ]
  const answer = await $dialog.confirm({
    kind: 'success',
    title: '발행 완료',
    text: `${name}가 성공적으로 발행되었습니다.\n국세청에 즉시 전송하시겠습니까?`,
    html: dialogDangerNote(warning.join('<br>')),
    ok: '즉시 전송',
    cancel: '나중에 자동 전송',
    focus: 'cancel',
  })
  // Closing the dialog counts as "later", like the cancel button, which has the focus.
  if (answer !== 'ok') return
  const busy = $dialog.busy('국세청 전송 중...')
  try {
    await sendToTaxOffice(document)
    await $dialog.alert('success', '국세청 전송 완료', `${name}가 국세청에 즉시 전송되었습니다.`)
  } catch (error) {
    // The error ends here because the invoice itself is issued: sendInvoice still returns true,
    // and a split continues.
    console.error('국세청 즉시 전송 실패:', (error as Error).message)
    const text = [
      '전자세금계산서는 발행되었으나 국세청 전송에 실패했습니다.',
      `(문서번호: ${document.key})`,
      '익일 0시에 자동 전송됩니다.',
    ]
    await $dialog.alert('warning', '국세청 전송 실패', text.join('\n'))
  } finally {
    busy.close()
  }
}

export const issueInvoice = (state: Issuance, slot: InvoiceSlot): Promise<void> =>
  runOperation(state, slot === 'taxInvoice' ? 'invoice1' : 'invoice2', (news) =>
    sendInvoice(state, slot, null, news),
  )

export const issueCombined = (state: Issuance): Promise<void> =>
  runOperation(state, 'combined', async (news) => {
    const html = dialogParagraph(
      '가정용과 휴대용을 <b>하나의 전자세금계산서</b>로 합쳐서 발행합니다.<br><b style="color:var(--brand)">전자세금계산서 1장</b>이 발행됩니다.',
    )
    const answer = await $dialog.confirm({ title: '동시발행', html, ok: '동시발행', cancel: '닫기' })
    if (answer === 'ok') await sendInvoice(state, 'taxInvoice', null, news)
  })

function preview(
  state: Issuance,
  kinds: OxygenKind[],
  options: { title: string; ok: string; text: string[]; note: string },
): Promise<true | null> {
  // Uses the same selection and dates as sendInvoice, so the preview matches what is sent unless
  // the checks in between change the lines or the date.
  const invoices = kinds.map((kind) => {
    const lines = linesOf(state, kind)
    return { label: KIND_OF[kind], lines, writeDate: writeDateFor(state, lines, kind) }
  })
  // Lines without a kind fit on neither device's invoice. They are listed so that the user notices
  // what stays open.
  const left = state.open.filter(({ kind }) => !kind).map(({ itemName }) => itemName || '(품명 없음)')
  const { title, ok, text, note } = options
  return $dialog.form(
    InvoicePreview,
    { text, note, invoices, left },
    { title, ok, cancel: '닫기', width: '640px' },
  )
}

export const issueSplit = (state: Issuance): Promise<void> =>
  runOperation(state, 'split', async (news) => {
    // Both devices are checked before anything is sent; otherwise a missing mobile line would show
    // up only after the home invoice was issued.
    for (const kind of ['home', 'mobile'] as const) {
      if (!linesOf(state, kind).length) return warnNoLines(kind)
    }
    const answer = await preview(state, ['home', 'mobile'], {
      title: '분리발행',
      ok: '분리발행',
      text: ['가정용과 휴대용을 ', '각각 별도의 전자세금계산서', '로 발행합니다.'],
      note: '총 2장이 발행되며, 작성일자는 문서별 거래일자를 따릅니다.',
    })
    if (!answer) return
    // Strictly in turn: the second invoice is sent only if the first one exists.
    if (await sendInvoice(state, 'taxInvoice', 'home', news)) {
      return sendInvoice(state, 'taxInvoice2', 'mobile', news)
    }
    const text =
      '가정용 발행이 완료되지 않아 휴대용 발행을 진행하지 않았습니다.\n상태를 확인한 뒤 다시 시도해주세요.'
    await $dialog.alert('warning', '분리발행 중단', text)
  })

async function chooseKind(state: Issuance): Promise<OxygenKind | null> {
  // With one invoice present, the other device is chosen without asking. If taxInvoice holds the
  // mobile device, the result is home; for home or an unknown kind it is mobile.
  if (state.documentIn('taxInvoice')) return state.kindIn('taxInvoice') === 'mobile' ? 'home' : 'mobile'
  if (state.documentIn('taxInvoice2')) return state.kindIn('taxInvoice2') === 'home' ? 'mobile' : 'home'
  const answer = await $dialog.confirm({
    kind: 'question',
    title: '한 건 발행',
    html: dialogParagraph('어떤 전자세금계산서를 발행하시겠습니까?<br>선택한 종류 <b>1장만</b> 발행됩니다.'),
    ok: '가정용만 발행',
    other: '휴대용만 발행',
    cancel: '닫기',
  })
  // A closed dialog gives null, which is passed on and ends the operation.
  return answer && (answer === 'ok' ? 'home' : 'mobile')
}

export const issueSingle = (state: Issuance): Promise<void> =>
  runOperation(state, 'single', async (news) => {
    const kind = await chooseKind(state)
    if (!kind) return
    if (!linesOf(state, kind).length) return warnNoLines(kind)
    const answer = await preview(state, [kind], {
      title: `${KIND_OF[kind]} 세금계산서 발행`,
      ok: '발행',
      text: ['', KIND_OF[kind], ' 품목만 담아 ', '전자세금계산서 1장', '을 발행합니다.'],
      note: '나머지 종류는 발행되지 않습니다.',
    })
    const preferred: InvoiceSlot = kind === 'home' ? 'taxInvoice' : 'taxInvoice2'
    // The usual slot may be taken by the other device. If taxInvoice2 holds a home invoice,
    // chooseKind gives mobile, whose usual slot is that one, so the new invoice goes to
    // taxInvoice.
    const slot = state.documentIn(preferred)
      ? preferred === 'taxInvoice'
        ? 'taxInvoice2'
        : 'taxInvoice'
      : preferred
    if (answer) await sendInvoice(state, slot, kind, news)
  })

export const issueReceipt = (state: Issuance): Promise<void> =>
  runOperation(state, 'receipt', async (news) => {
    const { receipt, facts, of } = state
    if (receipt.tradeType === '취소거래') {
      const text = '이미 발행한 현금영수증은 발행 내역의 [발행 취소]로 취소해주세요.'
      return $dialog.alert('warning', '취소거래', text)
    }
    if (receipt.total <= 0) return warnNoAmount()
    if (!(await confirmSecond(state, 'cashReceipt'))) return
    // A name of spaces only counts as empty and is replaced by the one derived from the claim.
    const itemName = receipt.itemName.trim() || (facts ? receiptItemName(facts) : '')
    const issued = await issueAndReport(
      '현금영수증 발행 중...',
      '팝빌에 현금영수증을 접수하고 있습니다.',
      '현금영수증은',
      () =>
        issueDocument('cashReceipt', createReceiptPaper({ ...receipt, itemName }, facts?.name ?? ''), { of }),
    )
    if (!issued) return
    // No lines are passed: a receipt closes no invoice lines, so those added by the user stay.
    await add(state, issued)
    news.push({ type: 'cashReceipt', status: 'issued' })
    if (issued.outcome === 'issued' && issued.isSaved) {
      await $dialog.alert('success', '발행 완료', '현금영수증이 성공적으로 발행되었습니다.')
    }
  })
