import { computed, reactive, watch } from 'vue'
import { $dialog, $globalState, ask, desktop, openScreen, RefusedPayload } from '@/core'
import { fetchDocumentUrl, issuedDocuments, kindOf, relayAccount, type IssuedDocument } from '../issuing'

interface OfClaim {
  orderId: number | null
  claimId: number | null
}

export const readInvoices = async ({ orderId, claimId }: OfClaim): Promise<IssuedDocument[]> =>
  orderId && claimId
    ? (await issuedDocuments({ orderId, claimType: 'oxygen', claimId })).filter(
        ({ slot, key }) => kindOf(slot) === 'taxInvoice' && key,
      )
    : []

/** Where the relay prints all of them at once. */
export async function fetchPrintUrl(invoices: readonly IssuedDocument[]): Promise<string> {
  const { url } = await ask(
    'POST /popbill/taxinvoice/getMassPrintURL',
    { mgtKeyList: invoices.map(({ key }) => key), ...relayAccount() },
    { silent: true },
  )
  if (!url) throw new RefusedPayload('세금계산서 인쇄 주소를 가져올 수 없습니다.')
  return url
}

/** In inches. The relay's page has no margins of its own, and printers leave out about 4 mm at each edge. */
const MARGIN = 0.2

/** Two invoices fit on one page. */
export async function createInvoicePdf(fileName: string, invoices: readonly IssuedDocument[]): Promise<File> {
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
  const bytes = Uint8Array.from(atob(made.data), (letter) => letter.charCodeAt(0))
  return new File([bytes], fileName, { type: 'application/pdf' })
}

/** The tax invoices of the claim that is shown, and the relay's pages of them while somebody looks. */
export function useTaxInvoices(claim: () => OfClaim, isInSight: () => boolean) {
  let wanted = 0
  const invoices = reactive({
    list: [] as IssuedDocument[],
    /** The invoice in sight. */
    shown: 'taxInvoice' as IssuedDocument['slot'],
    pages: {} as Partial<Record<IssuedDocument['slot'], string>>,
    isLoading: false,
    fault: '',
    /** Whether there are some, as far as anybody knows. */
    exist: computed((): boolean => invoices.list.length > 0 || !!invoices.fault),

    show: (slot: IssuedDocument['slot']) => void (invoices.shown = slot),

    async load() {
      const mine = ++wanted
      Object.assign(invoices, { list: [], isLoading: true, fault: '', pages: {} })
      const found: Partial<typeof invoices> = {}
      try {
        found.list = await readInvoices(claim())
        const isKnown = found.list.some(({ slot }) => slot === invoices.shown)
        if (!isKnown && found.list.length) found.shown = found.list[0].slot
      } catch (error) {
        console.error('세금계산서 조회 실패:', (error as Error).message)
        found.fault = '세금계산서 조회 중 오류가 발생했습니다.'
      }
      if (mine !== wanted) return
      Object.assign(invoices, { ...found, isLoading: false })
      if (isInSight()) await invoices.view()
    },

    /** The relay's pages can be looked at for a moment only: they are asked for when somebody wants to see them. */
    async view() {
      if (!invoices.list.length) return
      const mine = wanted
      Object.assign(invoices, { isLoading: true, fault: '' })
      let fault = ''
      const pages: typeof invoices.pages = {}
      if (!$globalState.company_bnum || !$globalState.popbill_id) {
        fault = '팝빌 연동 정보가 설정되지 않았습니다.'
      } else {
        try {
          for (const invoice of invoices.list) pages[invoice.slot] = await fetchDocumentUrl(invoice)
          if (!Object.values(pages).some(Boolean)) fault = '세금계산서 문서 URL을 가져올 수 없습니다.'
        } catch (error) {
          console.error('팝빌 세금계산서 URL 조회 실패:', (error as Error).message)
          fault = '세금계산서 조회 중 오류가 발생했습니다.'
        }
      }
      if (mine === wanted) Object.assign(invoices, { pages, fault, isLoading: false })
    },

    /** `olderRound`: how the round is called, where there is a newer one. */
    async issue(olderRound: string | null) {
      const { orderId, claimId } = claim()
      if (!orderId) {
        const text = '연결된 주문 정보가 없어 세금계산서를 발행할 수 없습니다.'
        return $dialog.alert('warning', '주문 정보 없음', text)
      }
      if (!claimId) {
        const text = '청구 정보가 없어 세금계산서를 발행할 수 없습니다. 먼저 청구 정보를 등록해주세요.'
        return $dialog.alert('warning', '청구 정보 없음', text)
      }
      const goOn =
        olderRound === null ||
        (await $dialog.confirm({
          kind: 'warning',
          title: '최신 차수가 아닙니다',
          text: `${olderRound} 에 세금계산서를 발행합니다. 계속할까요?`,
          ok: '발행 계속',
        })) === 'ok'
      if (!goOn) return
      await openScreen('document-issuance', {
        orderId,
        kind: 'oxygen',
        claimId,
        patientType: '기초',
        hideCashReceipt: true,
      })
      await invoices.load()
    },
  })
  watch(() => ({ ...claim() }), invoices.load, { immediate: true })
  return invoices
}
export type TaxInvoices = ReturnType<typeof useTaxInvoices>
