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

/** A document as it is written, before it has its key. */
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

export const STATEMENT_KINDS = {
  121: '거래명세서',
  122: '청구서',
  123: '견적서',
  124: '발주서',
  125: '입금표',
  126: '영수증',
} as const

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

/** Hands a document to the relay, which takes each key once. Answers what it says of the document. */
export async function registerDocument<Kind extends DocumentKind>(
  kind: Kind,
  paper: Papers[Kind],
  key: string,
): Promise<RelayDocument> {
  const send = register[kind] as (paper: Papers[Kind], key: string) => Promise<RelayReply>
  const reply = await send(paper, key)
  return reply.data ?? reply
}

const hasAny = (record: object, fields: string[]) => fields.some((field) => field in record)
const OWN_FIELDS = [
  'ntsconfirmNum',
  'ntsConfirmNum',
  'detailList',
  'writeDate',
  'mgtKey',
  'confirmNum',
  'tradeDT',
]
/** A document comes as it is, or in a frame. */
const recordIn = (reply: RelayReply): RelayDocument | undefined =>
  [reply.data, reply].find((record) => record && hasAny(record, OWN_FIELDS)) ?? undefined
const listIn = (reply: RelayList): RelayDocument[] => (Array.isArray(reply) ? reply : (reply.list ?? []))

export const keyOfRecord = (record: RelayDocument): string =>
  String(record.mgtKey || record.invoicerMgtKey || '')

/** A statement is only found under its own kind. */
async function listStatements(keys: readonly string[]): Promise<RelayDocument[]> {
  const found = new Map<string, RelayDocument>()
  for (const itemCode of Object.keys(STATEMENT_KINDS)) {
    const mgtKeyList = keys.filter((key) => !found.has(key))
    if (!mgtKeyList.length) break
    const asked = { mgtKeyList, itemCode, ...relayAccount() }
    for (const record of listIn(await ask('POST /popbill/statement/getInfos', asked, silent)))
      found.set(keyOfRecord(record), { itemCode, ...record })
  }
  return [...found.values()]
}

/** Documents by their keys, cancelled ones too. */
export async function listDocuments(kind: DocumentKind, mgtKeyList: string[]): Promise<RelayDocument[]> {
  const keys = { mgtKeyList, ...relayAccount() }
  if (kind === 'taxInvoice') return listIn(await ask('POST /popbill/taxinvoice/getInfos', keys, silent))
  if (kind === 'cashReceipt') return listIn(await ask('POST /popbill/cashbill/getInfos', keys, silent))
  return listStatements(mgtKeyList)
}

export const isCancelled = ({ stateCode }: RelayDocument): boolean => String(stateCode ?? '').startsWith('4')

/** Whether the server itself says that there is nothing, and no proxy in its place. */
export function isNotFound(error: unknown): boolean {
  const { message } = refusalOf(error)
  if (!message) return false
  return (error as HttpError).response?.status === 404 || /존재하지 않습니다|찾을 수 없/.test(message)
}

/** The valid document with this key, null when there is none; rejects while nobody knows. */
export async function findDocument(kind: DocumentKind, mgtKey: string): Promise<RelayDocument | null> {
  const asked = { mgtKey, ...relayAccount() }
  const read = {
    taxInvoice: async () => recordIn(await ask('GET /popbill/taxinvoice/getDetailInfo', asked, silent)),
    cashReceipt: async () => recordIn(await ask('GET /popbill/cashbill/getDetailInfo', asked, silent)),
    statement: async () => (await listDocuments('statement', [mgtKey]))[0],
  }
  try {
    const record = await read[kind]()
    return record && !isCancelled(record) ? record : null
  } catch (error) {
    if (isNotFound(error)) return null
    throw error
  }
}
