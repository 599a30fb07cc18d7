/*
 * Declares the requests for tax invoices, cash receipts and statements, with the data they send
 * and the replies they get. A single document is issued with its full data and is afterwards
 * addressed by its `mgtKey`, or by several in `mgtKeyList`. A bulk submission returns a
 * `submitID`, which the later requests for its result must repeat. Two further requests read and
 * change the document fields stored with a claim or an order. Replies are typed loosely, with most
 * fields optional, so readers have to check what arrived.
 */
import { accepts, optional, required } from './path'

/** The company's account with the relay. */
interface RelayAccount {
  CorpNum?: string
  UserID: string
  company_bnum: string
}

/** Without the id of a claim, requests refer to the documents of the order itself. */
export type DocumentClaimType = 'oxygen' | 'diabetes' | 'assistance'

/**
 * The slot comes last in the name: '' gives `taxInvoice`, `taxInvoiceDate`, `taxInvoiceAmount` and
 * `taxInvoiceMgtKey`, while '2' gives `taxInvoice2`, `taxInvoiceDate2` and so on, not
 * `taxInvoice2Date`.
 */
type InvoiceFields<Slot extends '' | '2'> = Record<
  `taxInvoice${'' | 'Date' | 'Amount' | 'MgtKey'}${Slot}`,
  string
>
/**
 * Two invoices, one cash receipt and one statement, with four fields each. The statement has no
 * plain `statement` field; `statementDocumentNum` stands in that place. A name added here appears
 * both in what can be written and in what `DocumentIssuanceStatus` reports.
 */
type StoredDocuments = InvoiceFields<''> &
  InvoiceFields<'2'> &
  Record<`cashReceipt${'' | 'Date' | 'Amount' | 'MgtKey'}`, string> &
  Record<`statement${'DocumentNum' | 'Date' | 'Amount' | 'MgtKey'}`, string>

/** Issued documents stored with a claim or an order. Missing fields stay unchanged; "" clears a field. */
export type ClaimDocumentInfo = Partial<StoredDocuments> & {
  /**
   * The ids say which claim the fields belong to. They are not in `StoredDocuments`, so
   * `DocumentIssuanceStatus` does not report them.
   */
  oxygenDataId?: number | string | null
  assistanceDataId?: number | string | null
  diabetesDataId?: number | string | null
}

/** The documents issued for a claim or an order. */
export type DocumentIssuanceStatus = Partial<Record<keyof StoredDocuments, string | number | null>>

/**
 * One line of a tax invoice or a statement. Quantities and amounts are texts even where the totals
 * of the document are numbers; only `serialNum` is a number.
 */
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
  /**
   * The three totals are numbers when a single invoice is issued, but texts in `BulkTaxInvoice`.
   */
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
  /** Only sent with documents of the order itself. */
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
  /**
   * The sums are texts here, unlike those in `TaxInvoiceData`, so a bulk submission can use this
   * type unchanged.
   */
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

/**
 * The type requires all fields, so `cancelType` and the sums have to be filled in whatever
 * `isPartCancel` says.
 */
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

/**
 * The templates expand to names such as `senderCorpNum` and `receiverHP`, and all of these values
 * are texts, including the totals. `detailList` is declared in the body because it is not a text.
 */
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

/** A document in the relay's responses. Numbers may be texts. */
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

/** A document, or an envelope around it. */
export type RelayReply = RelayDocument & { code?: number; data?: RelayDocument | null; message?: string }
/**
 * The list arrives bare or inside an envelope, where it may be missing or null. Test with
 * `Array.isArray` before reading `list`.
 */
export type RelayList = RelayDocument[] | { code?: number; list?: RelayDocument[] | null }

type Account = RelayAccount
type Key = Account & { mgtKey: string }
type Keys = Account & { mgtKeyList: string[] }
type Box = Account & { Togo: 'TBOX' | 'SBOX' }
/**
 * Leaves out the optional `CorpNum`, so submitting and processing identify the account by `UserID`
 * and `company_bnum`. `getBulkResult` takes the whole `Account` instead.
 */
type BulkKind = Omit<Account, 'CorpNum'> & { submitID: string; claimType: string }
/** A document in a bulk submission, with its claim. */
type BulkDocument<Data> = Data & {
  /**
   * The fields with an underscore tie a document to its order and claim. `BulkDocumentResult` can
   * repeat the order and data ids, which lets a result be matched to its document, but it does not
   * repeat `_claimType`.
   */
  _orderId: number
  _oxygenDataId: number
  _claimType: string
  _taxInvoiceTarget?: 'taxinvoice' | 'taxinvoice2'
}
/**
 * These names must be omitted before they are added again as texts: intersecting a number field
 * with a text field would give `never`, which no value fits. A total of 11000 is therefore sent as
 * "11000".
 */
type Sums = 'supplyCostTotal' | 'taxTotal' | 'totalAmount'
/** In a bulk submission the sums are texts, and each invoice has a `SubmitID`. */
export type BulkTaxInvoice = BulkDocument<Omit<TaxInvoiceData, Sums> & Record<Sums | 'SubmitID', string>>
export type BulkCashReceipt = BulkDocument<CashReceiptData>
/**
 * `code` may be a text here but not in `RelayReply`, so a strict comparison with a number can miss
 * it.
 */
export interface BulkDocumentResult extends RelayDocument {
  code?: number | string
  message?: string
  _orderId?: number
  _oxygenDataId?: number
}

/**
 * The address can be at the top level or inside `data`, and may be absent from both, perhaps with
 * only a `message`.
 */
const page = { url: optional<string>(), data: optional<{ url?: string }>(), message: optional<string>() }
const bulkSubmitted = { data: optional<{ submitID?: string }>(), message: optional<string>() }
/**
 * The counts and failures are at the top level, but the results of the documents are inside
 * `data`. Each part is optional, so a missing count does not mean zero.
 */
const bulkDone = {
  processing: optional<boolean>(),
  message: optional<string>(),
  data: optional<{ results?: BulkDocumentResult[] }>(),
  savedCount: optional<number>(),
  failedCount: optional<number>(),
  failedResults: optional<{ message?: string }[]>(),
}

/** Tax invoices, cash receipts and statements. The server forwards them to the relay and stores their numbers. */
export const eDocumentPaths = {
  'GET /checkDocumentIssuance': accepts<{
    orderId: number
    claimType: DocumentClaimType
    /**
     * Here the claim's id stands beside `claimType`; `PUT /updateClaimDocumentInfo` expects it
     * inside `documentInfo`.
     */
    claimId?: number | string | null
    diabetesDataId?: number | string | null
  }>().returns(required<DocumentIssuanceStatus>()),
  'PUT /updateClaimDocumentInfo': accepts<{
    orderId: number
    claimType: DocumentClaimType
    documentInfo: ClaimDocumentInfo
  }>().edits(),

  'POST /popbill/taxinvoice/registIssueTaxInvoice': accepts<
    Account & { taxInvoiceData: TaxInvoiceData }
  >().returns(required<RelayReply>()),
  'GET /popbill/taxinvoice/getDetailInfo': accepts<Key>().returns(required<RelayReply>()),
  'POST /popbill/taxinvoice/getInfos': accepts<Keys>().returns(optional<RelayList>()),
  'POST /popbill/taxinvoice/sendToNTS': accepts<Key & { memo: string }>(),
  'POST /popbill/taxinvoice/cancelIssue': accepts<Key & { memo: string }>(),
  'GET /popbill/taxinvoice/getPopUpURL': accepts<Key>().returns(page),
  'POST /popbill/taxinvoice/getMassPrintURL': accepts<Keys>().returns(page),
  'GET /popbill/taxinvoice/getURL': accepts<Box>().returns(page),
  'POST /popbill/taxinvoice/bulkSubmit': accepts<
    BulkKind & { forceIssue: false; invoices: BulkTaxInvoice[] }
  >().returns(bulkSubmitted),
  'POST /popbill/taxinvoice/processBulkResult': accepts<BulkKind & { documents: BulkTaxInvoice[] }>().returns(
    bulkDone,
  ),
  'GET /popbill/taxinvoice/getBulkResult': accepts<Account & { submitID: string }>().returns({
    message: optional<string>(),
    data: optional<{
      txState?: number
      regDT?: string
      completeDT?: string
      results?: BulkDocumentResult[]
    }>(),
  }),

  'POST /popbill/cashbill/registIssueCashReceipt': accepts<
    Account & { cashReceiptData: CashReceiptData }
  >().returns(required<RelayReply>()),
  'GET /popbill/cashbill/getDetailInfo': accepts<Key>().returns(required<RelayReply>()),
  'POST /popbill/cashbill/getInfos': accepts<Keys>().returns(optional<RelayList>()),
  'POST /popbill/cashbill/cancelIssue': accepts<Account & { revokeData: CashReceiptRevokeData }>(),
  'GET /popbill/cashbill/getPopUpURL': accepts<Key>().returns(page),
  'GET /popbill/cashbill/getPrintURL': accepts<Key>().returns(page),
  'GET /popbill/cashbill/getURL': accepts<Box>().returns(page),
  'POST /popbill/cashbill/bulkSubmit': accepts<
    BulkKind & { forceIssue: false; cashReceipts: BulkCashReceipt[] }
  >().returns(bulkSubmitted),
  'POST /popbill/cashbill/processBulkResult': accepts<BulkKind & { documents: BulkCashReceipt[] }>().returns(
    bulkDone,
  ),

  'POST /popbill/statement/registIssueStatement': accepts<
    Account & { statementData: StatementData }
  >().returns(required<RelayReply>()),
  'POST /popbill/statement/getInfos': accepts<Keys & { itemCode: string }>().returns(optional<RelayList>()),
  'GET /popbill/statement/getPopUpURL': accepts<Key & { itemCode: string }>().returns(page),
  'POST /popbill/statement/getMassPrintURL': accepts<Keys & { itemCode: string }>().returns(page),
  'GET /popbill/statement/getURL': accepts<Box>().returns(page),

  'GET /popbill/point/info': accepts<Account & { docType: 'taxinvoice' | 'cashbill' }>().returns({
    data: optional<{ remainPoint?: number | string; unitCost?: number | string }>(),
    message: optional<string>(),
  }),
  'GET /popbill/point/chargeURL': accepts<Account>().returns(page),
}
