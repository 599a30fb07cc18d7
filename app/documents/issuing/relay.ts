/*
 * Sends tax invoices, cash receipts and statements to the relay under a key that the caller
 * chooses, and looks them up again by that key. Lookups unwrap the different reply shapes before
 * they judge a record. Statements take a longer path, because one key may need a request for
 * several codes. A lookup of a single document treats a cancelled one as missing, while lists keep
 * it, so a caller that must tell the two apart needs both.
 */
import type {
  CashReceiptData,
  RelayDocument,
  RelayList,
  RelayReply,
  StatementData,
  TaxInvoiceData,
} from '@bridge/server'
import { ask, refusalOf, $globalState, type HttpError } from '@/core'
import type { DocumentKind } from './document'

/** Documents without their key. */
export interface Papers {
  taxInvoice: Omit<TaxInvoiceData, 'invoicerMgtKey'>
  cashReceipt: Omit<CashReceiptData, 'mgtKey'>
  statement: Omit<StatementData, 'mgtKey'>
}

/** Sent with every call to the relay. */
export const relayAccount = () => ({
  CorpNum: $globalState.company_bnum,
  UserID: $globalState.popbill_id,
  company_bnum: $globalState.company_bnum,
})

const silent = { silent: true }

/**
 * The codes are also the search list of `listStatements`, so a statement with another code is
 * never found. Integer keys enumerate in ascending order: 121 is asked first.
 */
export const STATEMENT_KINDS = {
  121: '거래명세서',
  122: '청구서',
  123: '견적서',
  124: '발주서',
  125: '입금표',
  126: '영수증',
} as const

/**
 * The key comes after the spread, so it wins over one left in the paper. Tax invoices carry it as
 * `invoicerMgtKey`, the others as `mgtKey`.
 */
const register = {
  taxInvoice: (paper: Papers['taxInvoice'], key: string) =>
    ask(
      'POST /popbill/taxinvoice/registIssueTaxInvoice',
      { taxInvoiceData: { ...paper, invoicerMgtKey: key }, ...relayAccount() },
      silent,
    ),
  cashReceipt: (paper: Papers['cashReceipt'], key: string) =>
    ask(
      'POST /popbill/cashbill/registIssueCashReceipt',
      { cashReceiptData: { ...paper, mgtKey: key }, ...relayAccount() },
      silent,
    ),
  statement: (paper: Papers['statement'], key: string) =>
    ask(
      'POST /popbill/statement/registIssueStatement',
      { statementData: { ...paper, mgtKey: key }, ...relayAccount() },
      silent,
    ),
}

/** The relay accepts each key once. Returns its record of the document. */
export async function registerDocument<Kind extends DocumentKind>(
  kind: Kind,
  paper: Papers[Kind],
  key: string,
): Promise<RelayDocument> {
  // Indexing with a generic kind gives a union of functions that TypeScript won't call with
  // `Papers[Kind]`. The cast ties the two together again.
  const send = register[kind] as (paper: Papers[Kind], key: string) => Promise<RelayReply>
  const reply = await send(paper, key)
  return reply.data ?? reply
}

const hasAny = (record: object, fields: string[]) => fields.some((field) => field in record)
/**
 * One of these fields is enough, even with an empty value. A reply with none of them counts as no
 * document.
 */
const OWN_FIELDS = [
  'ntsconfirmNum',
  'ntsConfirmNum',
  'detailList',
  'writeDate',
  'mgtKey',
  'confirmNum',
  'tradeDT',
]
/** Some responses wrap the record in `data`. */
const recordIn = (reply: RelayReply): RelayDocument | undefined =>
  [reply.data, reply].find((record) => record && hasAny(record, OWN_FIELDS)) ?? undefined
const listIn = (reply: RelayList | null | undefined): RelayDocument[] =>
  Array.isArray(reply) ? reply : (reply?.list ?? [])

/**
 * An empty `mgtKey` also falls through to `invoicerMgtKey`.
 */
export const keyOfRecord = (record: RelayDocument): string =>
  String(record.mgtKey || record.invoicerMgtKey || '')

/** The relay finds a statement only with its `itemCode`. */
async function listStatements(keys: readonly string[]): Promise<RelayDocument[]> {
  const found = new Map<string, RelayDocument>()
  for (const itemCode of Object.keys(STATEMENT_KINDS)) {
    // Asks only for keys still missing. With two keys, one under 121 and one under 126, the first
    // request has both and the next five have one.
    const mgtKeyList = keys.filter((key) => !found.has(key))
    if (!mgtKeyList.length) break
    const request = { mgtKeyList, itemCode, ...relayAccount() }
    for (const record of listIn(await ask('POST /popbill/statement/getInfos', request, silent)))
      found.set(keyOfRecord(record), { itemCode, ...record })
  }
  // Ordered by code, not by the requested keys, so callers have to match records by key.
  return [...found.values()]
}

/** Includes cancelled documents. */
export async function listDocuments(kind: DocumentKind, mgtKeyList: string[]): Promise<RelayDocument[]> {
  const keys = { mgtKeyList, ...relayAccount() }
  if (kind === 'taxInvoice') return listIn(await ask('POST /popbill/taxinvoice/getInfos', keys, silent))
  if (kind === 'cashReceipt') return listIn(await ask('POST /popbill/cashbill/getInfos', keys, silent))
  return listStatements(mgtKeyList)
}

/**
 * Takes the code as number or text. A record without one counts as not cancelled.
 */
export const isCancelled = ({ stateCode }: RelayDocument): boolean => String(stateCode ?? '').startsWith('4')

/** A 404 without a message may come from a proxy and proves nothing. */
export function isNotFound(error: unknown): boolean {
  const { message } = refusalOf(error)
  if (!message) return false
  return (error as HttpError).response?.status === 404 || /존재하지 않습니다|찾을 수 없/.test(message)
}

/** Returns null for a missing or cancelled document, and rejects if the relay can't tell. */
export async function findDocument(kind: DocumentKind, mgtKey: string): Promise<RelayDocument | null> {
  const request = { mgtKey, ...relayAccount() }
  const read = {
    taxInvoice: async () => recordIn(await ask('GET /popbill/taxinvoice/getDetailInfo', request, silent)),
    cashReceipt: async () => recordIn(await ask('GET /popbill/cashbill/getDetailInfo', request, silent)),
    statement: async () => (await listDocuments('statement', [mgtKey]))[0],
  }
  try {
    const record = await read[kind]()
    return record && !isCancelled(record) ? record : null
  } catch (error) {
    if (isNotFound(error)) return null
    // Returning null here would make `issuedDocuments` drop a reserved key whose document may
    // exist.
    throw error
  }
}
