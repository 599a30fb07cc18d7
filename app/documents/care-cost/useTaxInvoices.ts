/*
 * Finds the issued tax invoices of an oxygen claim and gets the relay's pages for them, either as
 * one PDF or as URLs to show. On screen, `load` reads the list and continues with `view` if the
 * invoices are visible; `view` then requests a URL for each one. Both compare the counter `latest`
 * after waiting, so answers for an earlier claim can't overwrite those of the current one. A
 * changed claim starts `load` again, and so does the return from the issuing screen.
 */
import { computed, reactive, watch } from 'vue'
import { $dialog, $globalState, ask, desktop, openScreen, RefusedPayload } from '@/core'
import { fetchDocumentUrl, issuedDocuments, kindOf, relayAccount, type IssuedDocument } from '../issuing'

interface OfClaim {
  orderId: number | null
  claimId: number | null
}

/**
 * Without an order or a claim, the list is empty and nothing is requested. Invoices without a key
 * are dropped because fetchPrintUrl identifies them to the relay by their keys.
 */
export const readInvoices = async ({ orderId, claimId }: OfClaim): Promise<IssuedDocument[]> =>
  orderId && claimId
    ? (await issuedDocuments({ orderId, claimType: 'oxygen', claimId })).filter(
        ({ slot, key }) => kindOf(slot) === 'taxInvoice' && key,
      )
    : []

/** URL of the relay's page that prints all invoices. */
export async function fetchPrintUrl(invoices: readonly IssuedDocument[]): Promise<string> {
  const { url } = await ask(
    'POST /popbill/taxinvoice/getMassPrintURL',
    { mgtKeyList: invoices.map(({ key }) => key), ...relayAccount() },
    { silent: true },
  )
  // Stops here so that createInvoicePdf doesn't pass an empty address to the desktop app.
  if (!url) throw new RefusedPayload('세금계산서 인쇄 주소를 가져올 수 없습니다.')
  return url
}

/** In inches. The relay's page has no margins, and printers can't print on the outer 4 mm. */
const MARGIN = 0.2

/** Two invoices fit on one page. */
export async function createInvoicePdf(fileName: string, invoices: readonly IssuedDocument[]): Promise<File> {
  // Checked before fetchPrintUrl runs, so no print URL is requested where it couldn't be used.
  const host = desktop()
  if (!host) throw new RefusedPayload('세금계산서는 데스크탑 앱에서만 PDF로 만들 수 있습니다.')
  const made = await host.urlToPDF({
    url: await fetchPrintUrl(invoices),
    options: {
      pageSize: 'A4',
      landscape: false,
      printBackground: true,
      margins: { marginType: 'custom', top: MARGIN, bottom: MARGIN, left: MARGIN, right: MARGIN },
      fitToSinglePage: invoices.length > 1,
      itemCount: invoices.length,
    },
  })
  if (!made.success) throw new RefusedPayload(made.error || '세금계산서를 PDF로 바꾸지 못했습니다.')
  // atob returns a text with one character per byte. Given to File directly, it would be encoded
  // as UTF-8, and each byte from 128 up would turn into two.
  const bytes = Uint8Array.from(atob(made.data), (letter) => letter.charCodeAt(0))
  return new File([bytes], fileName, { type: 'application/pdf' })
}

/** The tax invoices of the shown claim. The relay's pages are loaded while they are visible. */
export function useTaxInvoices(claim: () => OfClaim, isVisible: () => boolean) {
  // Number of the newest `load`. `view` only notes it without raising it, so its result is dropped
  // only if another `load` has begun meanwhile.
  let latest = 0
  const invoices = reactive({
    list: [] as IssuedDocument[],
    /** The visible invoice. */
    shown: 'taxInvoice' as IssuedDocument['slot'],
    pages: {} as Partial<Record<IssuedDocument['slot'], string>>,
    isLoading: false,
    fault: '',
    /** Also true if the invoices could not be read. */
    exist: computed((): boolean => invoices.list.length > 0 || !!invoices.fault),

    show: (slot: IssuedDocument['slot']) => void (invoices.shown = slot),

    async load() {
      const own = ++latest
      // Runs before the first await, so the previous claim's invoices disappear at once. `shown`
      // is kept, so the same slot stays selected if the new claim has it too.
      Object.assign(invoices, { list: [], isLoading: true, fault: '', pages: {} })
      // Collected separately and applied in one step, once it is certain that no newer `load` has
      // begun.
      const found: Partial<typeof invoices> = {}
      try {
        found.list = await readInvoices(claim())
        const isKnown = found.list.some(({ slot }) => slot === invoices.shown)
        if (!isKnown && found.list.length) found.shown = found.list[0].slot
      } catch (error) {
        console.error('세금계산서 조회 실패:', (error as Error).message)
        found.fault = '세금계산서 조회 중 오류가 발생했습니다.'
      }
      // The newer `load` has already reset the state and will end `isLoading` itself.
      if (own !== latest) return
      Object.assign(invoices, { ...found, isLoading: false })
      if (isVisible()) await invoices.view()
    },

    /** The URLs expire soon, so they are requested only when the user views the invoices. */
    async view() {
      // Also keeps the message of a failed `load`, which leaves the list empty; the next step
      // would clear it.
      if (!invoices.list.length) return
      const own = latest
      Object.assign(invoices, { isLoading: true, fault: '' })
      let fault = ''
      const pages: typeof invoices.pages = {}
      if (!$globalState.company_bnum || !$globalState.popbill_id) {
        fault = '팝빌 연동 정보가 설정되지 않았습니다.'
      } else {
        try {
          // Requested one after another. If one fails, the pages found before it are still shown
          // together with the fault.
          for (const invoice of invoices.list) pages[invoice.slot] = await fetchDocumentUrl(invoice)
          // One page with a URL is enough to avoid the message.
          if (!Object.values(pages).some(Boolean)) fault = '세금계산서 문서 URL을 가져올 수 없습니다.'
        } catch (error) {
          console.error('팝빌 세금계산서 URL 조회 실패:', (error as Error).message)
          fault = '세금계산서 조회 중 오류가 발생했습니다.'
        }
      }
      if (own === latest) Object.assign(invoices, { pages, fault, isLoading: false })
    },

    /** `olderRound`: label of the round if there is a newer one. */
    async issue(olderRound: string | null) {
      // Read once, so the invoice goes to the claim that was shown at the click, even if another
      // is selected while the question is open.
      const { orderId, claimId } = claim()
      if (!orderId) {
        const text = '연결된 주문 정보가 없어 세금계산서를 발행할 수 없습니다.'
        return $dialog.alert('warning', '주문 정보 없음', text)
      }
      if (!claimId) {
        const text = '청구 정보가 없어 세금계산서를 발행할 수 없습니다. 먼저 청구 정보를 등록해주세요.'
        return $dialog.alert('warning', '청구 정보 없음', text)
      }
      // Null skips the question; with a label, any answer other than 'ok' cancels.
      const mayContinue =
        olderRound === null ||
        (await $dialog.confirm({
          kind: 'warning',
          title: '최신 차수가 아닙니다',
          text: `${olderRound} 에 세금계산서를 발행합니다. 계속할까요?`,
          ok: '발행 계속',
        })) === 'ok'
      if (!mayContinue) return
      await openScreen('document-issuance', {
        orderId,
        kind: 'oxygen',
        claimId,
        patientType: '기초',
        hideCashReceipt: true,
      })
      // Issuing doesn't change the claim's numbers, so the watcher below wouldn't notice the new
      // invoice.
      await invoices.load()
    },
  })
  // Copying reads every property and so tracks it; a change of a number inside the same object is
  // noticed too. The immediate call does the first load.
  watch(() => ({ ...claim() }), invoices.load, { immediate: true })
  return invoices
}
export type TaxInvoices = ReturnType<typeof useTaxInvoices>
