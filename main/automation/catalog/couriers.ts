/*
 * Splits the courier text of a shop page into courier name and invoice number, and builds the
 * tracking address from such a pair. The parsers fall back to the whole text as courier with an
 * empty number, and the link builder answers an empty number with an empty string, so text without
 * a number passes through without an error.
 */
import { settings } from '../../settings'

/** Tracking pages by courier name without spaces. The hosts are in the settings. */
const COURIER_TRACKING_URLS = {
  롯데택배: ['lotte', '/home/reservation/tracking/linkView?InvNo={invoiceNo}'],
  롯데글로벌로지스: ['lotte', '/home/reservation/tracking/linkView?InvNo={invoiceNo}'],
  CJ대한통운: ['cj', '/next/tracking.html?wblNo={invoiceNo}'],
  대한통운: ['cj', '/next/tracking.html?wblNo={invoiceNo}'],
  한진택배: [
    'hanjin',
    '/kor/CMS/DeliveryMgr/WaybillResult.do?mCode=MN038&schLang=KR&wblnumText2={invoiceNo}',
  ],
  로젠택배: ['logen', '/web/personal/trace/{invoiceNo}'],
  우체국택배: ['post', '/trace.RetrieveDomRigiTraceList.comm?sid1={invoiceNo}'],
  우체국: ['post', '/trace.RetrieveDomRigiTraceList.comm?sid1={invoiceNo}'],
} as const

export function buildTrackingLink(courier: string, invoiceNo: string): string {
  // The keys have no spaces, so "CJ 대한통운" must become "CJ대한통운" to be found.
  const name = courier.replace(/\s/g, '')
  const digits = invoiceNo.replace(/\D/g, '')
  // Object.hasOwn keeps a name such as "constructor" from matching an inherited property.
  if (!digits || !Object.hasOwn(COURIER_TRACKING_URLS, name)) return ''
  const [host, path] = COURIER_TRACKING_URLS[name as keyof typeof COURIER_TRACKING_URLS]
  const origin = settings().couriers[host]
  return origin && origin + path.replace('{invoiceNo}', digits)
}

interface Invoice {
  courier: string
  invoiceNo: string
}

const squeeze = (text: string) => text.replace(/\s+/g, ' ').trim()
const IN_PARENTHESES = /^(.+?)\s*[(（]\s*(\d[\d-]*)\s*[)）]$/

/** "한진택배 (1234-5678)" → courier and invoice number. Any other text is the courier. */
export function parseCourierAndInvoice(text: string): Invoice {
  const whole = squeeze(text)
  const [, courier, invoiceNo] = IN_PARENTHESES.exec(whole) ?? []
  return courier ? { courier, invoiceNo } : { courier: whole, invoiceNo: '' }
}

/** Accepts "한진택배 12345678", too, and removes hyphens from the number. */
export function parseEroumCourierInvoice(text: string): Invoice {
  const whole = squeeze(text)
  // The second pattern needs a digit and at least four more digits or hyphens after the last
  // space, so "택배 1234" stays a courier name.
  const [, courier, invoiceNo] = IN_PARENTHESES.exec(whole) ?? /^(.+) (\d[\d-]{4,})$/.exec(whole) ?? []
  return courier ? { courier, invoiceNo: invoiceNo.replace(/-/g, '') } : { courier: whole, invoiceNo: '' }
}
