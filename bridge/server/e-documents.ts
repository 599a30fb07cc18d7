import { maybe, some, takes } from './path'

/** Whose account with the relay a call uses. */
interface RelayAccount {
  CorpNum?: string
  UserID: string
  company_bnum: string
}

/** A claim names itself; without one, the documents of the order itself are meant. */
export type DocumentClaimType = 'oxygen' | 'diabetes' | 'assistance'

type InvoiceFields<Slot extends '' | '2'> = Record<
  `taxInvoice${'' | 'Date' | 'Amount' | 'MgtKey'}${Slot}`,
  string
>
type StoredDocuments = InvoiceFields<''> &
  InvoiceFields<'2'> &
  Record<`cashReceipt${'' | 'Date' | 'Amount' | 'MgtKey'}`, string> &
  Record<`statement${'DocumentNum' | 'Date' | 'Amount' | 'MgtKey'}`, string>

/** The issued documents that a claim or an order keeps. Only what is sent changes; "" clears. */
export type ClaimDocumentInfo = Partial<StoredDocuments> & {
  oxygenDataId?: number | string | null
  assistanceDataId?: number | string | null
  diabetesDataId?: number | string | null
}

/** What is issued for a claim or an order. */
export type DocumentIssuanceStatus = Partial<Record<keyof StoredDocuments, string | number | null>>

export interface TaxInvoiceDetail {
  serialNum: number
  purchaseDT: string
  itemName: string
  qty: string
  spec: string
  unitCost: string
  supplyCost: string
  tax: string
  remark: string
}

/** Days are "YYYYMMDD". */
export interface TaxInvoiceData {
  issueType: string
  taxType: string
  chargeDirection: string
  writeDate: string
  purposeType: string
  supplyCostTotal: number
  taxTotal: number
  totalAmount: number
  invoicerMgtKey: string
  invoicerCorpNum: string
  invoicerCorpName: string
  invoicerCEOName: string
  invoicerAddr: string
  invoicerBizType: string
  invoicerBizClass: string
  invoicerEmail: string
  invoiceeType: string
  invoiceeCorpNum: string
  invoiceeCorpName: string
  invoiceeCEOName: string
  invoiceeAddr: string
  detailList: TaxInvoiceDetail[]
  /** The forms of a plain order say more about both sides. */
  invoicerTaxRegID?: string
  invoicerContactName1?: string
  invoicerTEL1?: string
  invoiceeBizType?: string
  invoiceeBizClass?: string
  invoiceeTaxRegID?: string
  invoiceeContactName1?: string
  invoiceeTEL1?: string
  invoiceeEmail1?: string
}

export interface CashReceiptData {
  mgtKey: string
  tradeType: string
  tradeUsage: string
  tradeOpt: string
  taxationType: string
  totalAmount: string
  supplyCost: string
  tax: string
  serviceFee: string
  franchiseCorpNum: string
  franchiseCorpName: string
  franchiseCEOName: string
  franchiseAddr: string
  franchiseTEL: string
  customerName: string
  itemName: string
  identityNum: string
}

interface CashReceiptRevokeData {
  mgtKey: string
  orgConfirmNum: string
  orgTradeDate: string
  smssendYN: boolean
  memo: string
  isPartCancel: boolean
  cancelType: string
  supplyCost: string
  tax: string
  serviceFee: string
  totalAmount: string
}

export interface StatementData extends Record<
  | 'mgtKey'
  /** "121" to "126". */
  | 'itemCode'
  | 'writeDate'
  | 'taxType'
  | 'purposeType'
  | 'supplyCostTotal'
  | 'taxTotal'
  | 'totalAmount'
  | `sender${'CorpNum' | 'CorpName' | 'CEOName' | 'Addr' | 'BizType' | 'BizClass' | 'ContactName' | 'TEL' | 'Email'}`
  | `receiver${'HP' | 'CorpName' | 'TEL'}`,
  string
> {
  detailList: TaxInvoiceDetail[]
}

/** A document as the relay tells of it; numbers come as texts, too. */
export type RelayDocument = Partial<
  Record<
    | 'mgtKey'
    | 'invoicerMgtKey'
    | 'stateCode'
    | 'writeDate'
    | 'totalAmount'
    | 'supplyCostTotal'
    | 'taxTotal'
    | 'ntsConfirmNum'
    | 'ntsconfirmNum'
    | 'issueType'
    | 'taxType'
    | 'issueStatus'
    | 'invoicerCorpNum'
    | 'invoicerCorpName'
    | 'invoiceeType'
    | 'invoiceeCorpName'
    | 'invoiceeCorpNum'
    | 'receiverCorpName'
    | 'confirmNum'
    | 'tradeDT'
    | 'tradeDate'
    | 'supplyCost'
    | 'tax'
    | 'serviceFee'
    | 'tradeType'
    | 'tradeUsage'
    | 'tradeOpt'
    | 'taxationType'
    | 'franchiseCorpNum'
    | 'identityNum'
    | 'documentNum'
    | 'itemCode',
    string | number | null
  >
> & { detailList?: Partial<Record<keyof TaxInvoiceDetail, string | number | null>>[] | null }

/** The relay answers a document, or a frame around it. */
export type RelayReply = RelayDocument & { code?: number; data?: RelayDocument | null; message?: string }
export type RelayList = RelayDocument[] | { code?: number; list?: RelayDocument[] | null }

type Account = RelayAccount
type Key = Account & { mgtKey: string }
type Keys = Account & { mgtKeyList: string[] }
type Box = Account & { Togo: 'TBOX' | 'SBOX' }
type BulkKind = Omit<Account, 'CorpNum'> & { submitID: string; claimType: string }
/** A document of a bulk submission says for which claim it is. */
type BulkDocument<Data> = Data & {
  _orderId: number
  _oxygenDataId: number
  _claimType: string
  _taxInvoiceTarget?: 'taxinvoice' | 'taxinvoice2'
}
type Sums = 'supplyCostTotal' | 'taxTotal' | 'totalAmount'
/** Of many at once the sums are texts, and each has a name of its own in the submission. */
export type BulkTaxInvoice = BulkDocument<Omit<TaxInvoiceData, Sums> & Record<Sums | 'SubmitID', string>>
export type BulkCashReceipt = BulkDocument<CashReceiptData>
export interface BulkDocumentResult extends RelayDocument {
  code?: number | string
  message?: string
  _orderId?: number
  _oxygenDataId?: number
}

const page = { url: maybe<string>(), data: maybe<{ url?: string }>(), message: maybe<string>() }
const bulkSubmitted = { data: maybe<{ submitID?: string }>(), message: maybe<string>() }
const bulkDone = {
  processing: maybe<boolean>(),
  message: maybe<string>(),
  data: maybe<{ results?: BulkDocumentResult[] }>(),
  savedCount: maybe<number>(),
  failedCount: maybe<number>(),
  failedResults: maybe<{ message?: string }[]>(),
}

/** Tax invoices, cash receipts and statements, which the server hands on to the relay, and what it notes of them. */
export const eDocumentPaths = {
  'GET /checkDocumentIssuance': takes<{
    orderId: number
    claimType: DocumentClaimType
    claimId?: number | string | null
    diabetesDataId?: number | string | null
  }>().gives(some<DocumentIssuanceStatus>()),
  'PUT /updateClaimDocumentInfo': takes<{
    orderId: number
    claimType: DocumentClaimType
    documentInfo: ClaimDocumentInfo
  }>(),

  'POST /popbill/taxinvoice/registIssueTaxInvoice': takes<
    Account & { taxInvoiceData: TaxInvoiceData }
  >().gives(some<RelayReply>()),
  'GET /popbill/taxinvoice/getDetailInfo': takes<Key>().gives(some<RelayReply>()),
  'POST /popbill/taxinvoice/getInfos': takes<Keys>().gives(some<RelayList>()),
  'POST /popbill/taxinvoice/sendToNTS': takes<Key & { memo: string }>(),
  'POST /popbill/taxinvoice/cancelIssue': takes<Key & { memo: string }>(),
  'GET /popbill/taxinvoice/getPopUpURL': takes<Key>().gives(page),
  'POST /popbill/taxinvoice/getMassPrintURL': takes<Keys>().gives(page),
  'GET /popbill/taxinvoice/getURL': takes<Box>().gives(page),
  'POST /popbill/taxinvoice/bulkSubmit': takes<
    BulkKind & { forceIssue: false; invoices: BulkTaxInvoice[] }
  >().gives(bulkSubmitted),
  'POST /popbill/taxinvoice/processBulkResult': takes<BulkKind & { documents: BulkTaxInvoice[] }>().gives(
    bulkDone,
  ),
  'GET /popbill/taxinvoice/getBulkResult': takes<Account & { submitID: string }>().gives({
    message: maybe<string>(),
    data: maybe<{
      txState?: number
      regDT?: string
      completeDT?: string
      results?: BulkDocumentResult[]
    }>(),
  }),

  'POST /popbill/cashbill/registIssueCashReceipt': takes<
    Account & { cashReceiptData: CashReceiptData }
  >().gives(some<RelayReply>()),
  'GET /popbill/cashbill/getDetailInfo': takes<Key>().gives(some<RelayReply>()),
  'POST /popbill/cashbill/getInfos': takes<Keys>().gives(some<RelayList>()),
  'POST /popbill/cashbill/cancelIssue': takes<Account & { revokeData: CashReceiptRevokeData }>(),
  'GET /popbill/cashbill/getPopUpURL': takes<Key>().gives(page),
  'GET /popbill/cashbill/getPrintURL': takes<Key>().gives(page),
  'GET /popbill/cashbill/getURL': takes<Box>().gives(page),
  'POST /popbill/cashbill/bulkSubmit': takes<
    BulkKind & { forceIssue: false; cashReceipts: BulkCashReceipt[] }
  >().gives(bulkSubmitted),
  'POST /popbill/cashbill/processBulkResult': takes<BulkKind & { documents: BulkCashReceipt[] }>().gives(
    bulkDone,
  ),

  'POST /popbill/statement/registIssueStatement': takes<Account & { statementData: StatementData }>().gives(
    some<RelayReply>(),
  ),
  'POST /popbill/statement/getInfos': takes<Keys & { itemCode: string }>().gives(some<RelayList>()),
  'GET /popbill/statement/getPopUpURL': takes<Key & { itemCode: string }>().gives(page),
  'POST /popbill/statement/getMassPrintURL': takes<Keys & { itemCode: string }>().gives(page),
  'GET /popbill/statement/getURL': takes<Box>().gives(page),

  'GET /popbill/point/info': takes<Account & { docType: 'taxinvoice' | 'cashbill' }>().gives({
    data: maybe<{ remainPoint?: number | string; unitCost?: number | string }>(),
    message: maybe<string>(),
  }),
  'GET /popbill/point/chargeURL': takes<Account>().gives(page),
}
