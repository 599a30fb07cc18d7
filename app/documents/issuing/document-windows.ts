/*
 * Turns the key of an issued document into a URL of the relay and opens that page in a window.
 * Viewing and printing share one path: kind and action select a request, the URL is read from the
 * reply, and a failure ends in a dialog instead of a rejection. The company's document list takes
 * the same path without a document key, and its failures are first checked for a missing account.
 * Only the plain URL lookup passes errors on to its caller.
 */
import {
  $dialog,
  $getErrorMessage,
  ask,
  dialogParagraph,
  failureReason,
  refusalOf,
  type HttpError,
} from '@/core'
import { openWindow } from '@/core/page/open-window'
import { kindOf, type DocumentKind, type IssuedDocument } from './document'
import { relayAccount } from './relay'

const NAMES = { taxInvoice: '전자세금계산서', cashReceipt: '현금영수증', statement: '전자명세서' }
const BOX_NAMES = { ...NAMES, taxInvoice: '세금계산서' }

/**
 * The URL comes either at the top level or inside `data`. `message` is read only when the document
 * list has no URL.
 */
type Page = { url?: string | null; data?: { url?: string } | null; message?: string | null }
const options = { silent: true }

function fetchPage(document: IssuedDocument, what: 'view' | 'print'): Promise<Page> {
  const { key: mgtKey, record } = document
  const one = { mgtKey, ...relayAccount() }
  const many = { mgtKeyList: [mgtKey], ...relayAccount() }
  // Only the statement requests send this code. A document without a record falls back to 121.
  const itemCode = String(record?.itemCode || '121')
  // The entries are functions, so building the table sends nothing and only the selected request
  // goes out.
  const pages = {
    taxInvoice: {
      view: () => ask('GET /popbill/taxinvoice/getPopUpURL', one, options),
      print: () => ask('POST /popbill/taxinvoice/getMassPrintURL', many, options),
    },
    cashReceipt: {
      view: () => ask('GET /popbill/cashbill/getPopUpURL', one, options),
      print: () => ask('GET /popbill/cashbill/getPrintURL', one, options),
    },
    statement: {
      view: () => ask('GET /popbill/statement/getPopUpURL', { ...one, itemCode }, options),
      print: () => ask('POST /popbill/statement/getMassPrintURL', { ...many, itemCode }, options),
    },
  }
  // `kindOf` maps the slot `taxInvoice2` to `taxInvoice`, so a claim's second invoice uses the
  // same requests.
  return pages[kindOf(document.slot)][what]()
}

const urlIn = ({ url, data }: Page): string => url || data?.url || ''

/** URL of the relay's page for a document, "" if there is none. */
export const fetchDocumentUrl = async (document: IssuedDocument): Promise<string> =>
  document.key ? urlIn(await fetchPage(document, 'view')) : ''

/**
 * `kind` sets the texts and the window even when there is no document, while the request follows
 * the document's slot. The two must match.
 */
async function openPage(document: IssuedDocument | undefined, kind: DocumentKind, what: 'view' | 'print') {
  const name = NAMES[kind]
  if (!document?.key) {
    const text = `${name} 문서번호를 찾을 수 없습니다.\n먼저 ${name}${kind === 'statement' || kind === 'taxInvoice' ? '를' : '을'} 발행해주세요.`
    return $dialog.alert('warning', '문서번호 없음', text)
  }
  try {
    const url = urlIn(await fetchPage(document, what))
    // Thrown so that a reply without a URL ends in the same dialog as a failed request.
    if (!url) throw new Error('no url')
    const width = kind === 'cashReceipt' && what === 'print' ? 800 : 1000
    await openWindow(url, kind + (what === 'view' ? 'View' : 'Print'), width)
  } catch (error) {
    const action = what === 'view' ? '보기' : '인쇄'
    console.error(`${name} ${action} URL 조회 실패:`, (error as Error).message)
    // A missing document is recognized only by the wording of the message. With the fallback "",
    // an error without a message doesn't match.
    if ($getErrorMessage(error, '').includes('존재하지 않습니다')) {
      const lines = [
        `팝빌에서 해당 ${name}${kind === 'cashReceipt' ? '을' : '를'} 찾을 수 없습니다.`,
        '문서가 삭제되었거나 발행 환경이 다를 수 있습니다.',
      ]
      return $dialog.alert('warning', '문서를 찾을 수 없음', lines.join('\n'))
    }
    await $dialog.alert('error', '실패', failureReason(error, `${name} ${action} 페이지를 열 수 없습니다.`))
  }
}

/** Opens the relay's page of a document. Without a document, a dialog says so. */
export const viewDocument = (document: IssuedDocument | undefined, kind: DocumentKind) =>
  openPage(document, kind, 'view')
export const printDocument = (document: IssuedDocument | undefined, kind: DocumentKind) =>
  openPage(document, kind, 'print')

const BOXES = {
  taxInvoice: { path: 'GET /popbill/taxinvoice/getURL', width: 1200 },
  cashReceipt: { path: 'GET /popbill/cashbill/getURL', width: 1280 },
  statement: { path: 'GET /popbill/statement/getURL', width: 1200 },
} as const

/** The relay rejects companies without an account. A lost connection proves nothing. */
function isAccountMissing(error: unknown): boolean {
  const { message } = refusalOf(error)
  const status = (error as HttpError).response?.status ?? 0
  // Without a message the result is false, whatever the status. With one, 400 or 500 is enough,
  // while a 401 counts only if the text names the failed token.
  return Boolean(message) && ([400, 500].includes(status) || message!.includes('토큰 발급 실패'))
}

export function showBoxFailure(error: unknown, title: string, fallback: string): Promise<void> {
  if (!isAccountMissing(error)) return $dialog.alert('error', title, failureReason(error, fallback))
  const html = dialogParagraph(
    '팝빌 서비스에 가입되어 있지 않거나<br>인증 정보가 올바르지 않습니다.<br>관리자에게 문의하세요.',
  )
  return $dialog.alert('info', '팝빌 서비스 미가입', undefined, { html })
}

/** Opens the relay's list of the company's documents. */
export async function openDocumentBox(kind: DocumentKind): Promise<void> {
  const { path, width } = BOXES[kind]
  try {
    const page: Page = await ask(path, { Togo: 'TBOX', ...relayAccount() }, options)
    const url = urlIn(page)
    // A reply can succeed without a URL. Its own message then explains why, so the account check
    // is skipped.
    if (!url) {
      return await $dialog.alert('error', '실패', page.message || '문서함 URL을 가져올 수 없습니다.')
    }
    await openWindow(url, `${kind}Popup`, width)
  } catch (error) {
    console.error(`${BOX_NAMES[kind]} 문서함 열기 실패:`, (error as Error).message)
    await showBoxFailure(error, '실패', `${BOX_NAMES[kind]} 문서함을 열 수 없습니다.`)
  }
}
