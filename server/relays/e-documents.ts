/*
 * Issues, shows and cancels tax invoices, cash receipts and statements, keeping each one as a row
 * in e_documents. The row's own fields (kind, mgt_key, state, day) serve the lookups and rules
 * here, while the nested record is what callers receive. Most handlers are made by functions that
 * take the kind of document, so the kinds share one path through issuing and reading. Bulk issue
 * has two steps: submitting issues the documents and stores the results, and processing the result
 * copies the numbers into the claims.
 */
import { randomInt } from 'node:crypto'
import { dayText, digitsOf, refuse, unwrapped, type Call, type Route, type Row, type Scope } from '../engine'
import { sendOut } from './journal'
import { pageUrl } from './pages'

type Kind = 'taxinvoice' | 'cashbill' | 'statement'

/**
 * Kept as text, so that leading zeros survive and the length is always the count asked for.
 */
const randomDigits = (count: number) => Array.from({ length: count }, () => randomInt(10)).join('')
const compactDay = () => digitsOf(dayText())

/** A company issues in its own name only, and under its own account with the relay. */
export function checkIssuer(call: Call): void {
  // Numbers are compared by their digits, so 214-87-00115 and 2148700115 count as the same. A
  // number that the request leaves out is not checked.
  const own = digitsOf(call.allRecords.get('companies', call.company)?.bnum)
  for (const given of [call.sent.CorpNum, call.sent.company_bnum]) {
    if (given && digitsOf(given) !== own) refuse(403, '사업자번호가 로그인한 업체와 다릅니다.')
  }
  // The account name is compared only when the request gives one and the company has a stored
  // connection.
  const account = call.records.first('service_connections', { apiType: 'popbill' })?.popbillCorpNum
  if (call.sent.UserID && account && call.sent.UserID !== account) refuse(403, '팝빌 아이디가 다릅니다.')
}

/** Stores a document and confirms it at once: without a confirmation number it would not count as issued. */
export function issueDocument({ records }: Scope, kind: Kind, data: Row): Row {
  // Tax invoices carry their key as invoicerMgtKey, other documents as mgtKey.
  const mgtKey = String(data.invoicerMgtKey ?? data.mgtKey ?? '')
  if (!mgtKey) refuse(400, '문서번호가 없습니다.')
  // The search does not look at the state, so the key of a cancelled document stays used.
  if (records.first('e_documents', { kind, mgt_key: mgtKey })) refuse(409, '이미 사용된 문서번호입니다.')
  const day = compactDay()
  // Holds functions rather than values, so that only the numbers for the requested kind are made.
  const numbers = {
    taxinvoice: () => {
      // Eight digits of the day and sixteen random ones give 24. The number is returned under two
      // spellings of the same field name.
      const number = day + randomDigits(16)
      return { ntsConfirmNum: number, ntsconfirmNum: number, invoicerMgtKey: mgtKey }
    },
    cashbill: () => ({ confirmNum: randomDigits(9), tradeDate: day, tradeDT: `${day}120000` }),
    statement: () => ({ documentNum: randomDigits(12) }),
  }
  // The order of the spreads matters. A writeDate in the data replaces today's, but the key, the
  // confirmation numbers and the state code come later and cannot be overridden by the caller.
  const record = { writeDate: day, ...data, mgtKey, ...numbers[kind](), stateCode: '300' }
  records.add('e_documents', { kind, mgt_key: mgtKey, state: 'issued', day: dayText(), record })
  return record
}

/**
 * Finds issued documents only, so a cancelled one is treated as missing when it is viewed, sent or
 * cancelled again.
 */
function findDocument({ records }: Scope, kind: Kind, mgtKey: unknown): Row | undefined {
  return records.first('e_documents', { kind, mgt_key: String(mgtKey ?? ''), state: 'issued' })
}

/**
 * Changes the state in both places: state takes the document out of findDocument, and stateCode
 * shows the cancellation in lists. The old record is spread first because the whole field is
 * written anew.
 */
function cancelDocument({ records }: Scope, { id, record }: Row): void {
  records.change('e_documents', id, { state: 'cancelled', record: { ...record, stateCode: '400' } })
}

function notifyReceiver(call: Call, kind: Kind, record: Row, text: string): void {
  // The kinds name their receiver differently, so the first field that is present is used, with
  // the tax invoice's names tried first.
  const { invoiceeCorpNum, receiverHP, identityNum, invoiceeCorpName, receiverCorpName, customerName } =
    record
  const receiver = invoiceeCorpNum ?? receiverHP ?? identityNum ?? ''
  const receiver_name = invoiceeCorpName ?? receiverCorpName ?? customerName ?? ''
  sendOut(call, kind, { receiver, receiver_name, text, content: record })
}

/**
 * Makes the handler for one kind; field names the part of the request that holds the document. If
 * that part is missing, the empty object leads to the 400 reply for a missing key.
 */
const issue = (kind: Kind, field: string) => (call: Call) => {
  const data = issueDocument(call, kind, call.sent[field] ?? {})
  notifyReceiver(call, kind, data, '발행')
  return { code: 1, message: '발행되었습니다.', data }
}

const detail = (kind: Kind) => (call: Call) => {
  const document = findDocument(call, kind, call.sent.mgtKey)
  // The record itself becomes the reply, without the data wrapper that issuing uses.
  return unwrapped(document?.record ?? refuse(404, '문서를 찾을 수 없습니다.'))
}

const infos = (kind: Kind) => (call: Call) => {
  // Keys are compared as text, the form in which issueDocument stores them.
  const keys: unknown[] = call.sent.mgtKeyList ?? []
  // Lists include cancelled documents.
  const found = call.records.list('e_documents', { kind, mgt_key: keys.map(String) })
  return unwrapped(found.map(({ record }) => record))
}

function sendToTaxOffice(call: Call): Row {
  const document = findDocument(call, 'taxinvoice', call.sent.mgtKey)
  if (!document) refuse(404, '세금계산서를 찾을 수 없습니다.')
  // The document stays issued, so it can still be viewed; reported is what stops a later
  // cancellation.
  call.records.change('e_documents', document.id, { reported: 1 })
  notifyReceiver(call, 'taxinvoice', document.record, '국세청 전송')
  return { code: 1, message: '전송되었습니다.' }
}

/** A tax invoice can be cancelled until the tax office has it: until the next day, or until it is sent there. */
function cancelTaxInvoice(call: Call): Row {
  const document = findDocument(call, 'taxinvoice', call.sent.mgtKey)
  if (!document) refuse(404, '세금계산서를 찾을 수 없습니다.')
  // Days are stored as YYYY-MM-DD, so comparing them as text follows the calendar: "2020-01-01" is
  // less than any later day.
  if (document.reported || document.day < dayText()) {
    const message = '발행완료 상태의 세금계산서만 취소할 수 있습니다. 이미 국세청에 전송되었습니다.'
    refuse(400, message, { popbillError: { code: -11002030, message } })
  }
  cancelDocument(call, document)
  notifyReceiver(call, 'taxinvoice', document.record, '발행 취소')
  return { code: 1, message: '발행이 취소되었습니다.' }
}

function cancelCashReceipt(call: Call): Row {
  const { orgConfirmNum, mgtKey } = call.sent.revokeData ?? {}
  // The request names the receipt by its confirmation number, which is inside the record. The
  // issued receipts are therefore listed and searched here.
  const receipts = call.records.list('e_documents', { kind: 'cashbill', state: 'issued' })
  const original = receipts.find(({ record }) => record.confirmNum === orgConfirmNum)
  if (!original) refuse(404, '취소할 현금영수증을 찾을 수 없습니다.')
  cancelDocument(call, original)
  notifyReceiver(call, 'cashbill', original.record, '발행 취소')
  return { code: 1, message: '취소되었습니다.', data: { mgtKey } }
}

/**
 * Makes a handler that replies with a page address. Without a kind it looks up no documents, so it
 * serves the general links, and a request that does name a key gets 404.
 */
const documentUrl =
  (kind?: Kind) =>
  (call: Call): Row => {
    const keys = [call.sent.mgtKey, ...(call.sent.mgtKeyList ?? [])].filter(Boolean)
    // Keys without an issued document are dropped. With two keys of which one is found, the page
    // shows that one; only when none is found is the request refused.
    const ids = kind ? keys.flatMap((key) => findDocument(call, kind, key)?.id ?? []) : []
    if (keys.length && !ids.length) refuse(404, '문서를 찾을 수 없습니다.')
    const url = pageUrl(call, 'documents', ids)
    return { code: 1, url, data: { url } }
  }

/** A management key that is already used fails only its own document. */
const submitBulk = (kind: 'taxinvoice' | 'cashbill', field: string) => (call: Call) => {
  const { records, sent } = call
  const { submitID } = sent
  if (!submitID) refuse(400, '제출 번호가 없습니다.')
  // Checked before any document is issued, so repeating a submission cannot issue its documents
  // twice.
  if (records.first('bulk_submissions', { submit_id: submitID })) refuse(409, '이미 사용된 제출 번호입니다.')
  const results = ((sent[field] ?? []) as Row[]).map((document) => {
    const mgtKey = document.invoicerMgtKey ?? document.mgtKey
    // Must come before issueDocument, which refuses a used key and would thereby end the whole
    // batch.
    if (records.first('e_documents', { kind, mgt_key: mgtKey })) {
      return { ...document, mgtKey, code: -11000005, message: '이미 사용된 문서번호입니다.' }
    }
    const record = issueDocument(call, kind, document)
    notifyReceiver(call, kind, record, '발행')
    // The sent document stays part of its result, because bulkResult later needs its claim number
    // and claim type.
    return { ...document, ...record, code: 1, message: '성공' }
  })
  records.save('bulk_submissions', { submit_id: submitID }, { results })
  return { message: '접수되었습니다.', data: { submitID } }
}

/** Reading the result also writes the numbers to the claim records. */
const bulkResult = (kind: 'taxinvoice' | 'cashbill') => (call: Call) => {
  const submission = call.records.first('bulk_submissions', { submit_id: call.sent.submitID ?? '' })
  if (!submission) refuse(404, '제출 내역을 찾을 수 없습니다.')
  const results: Row[] = submission.results ?? []
  // Code 1 marks an issued document; every other code is a failure.
  const [issued, failed] = [
    results.filter(({ code }) => code === 1),
    results.filter(({ code }) => code !== 1),
  ]
  // Everything written comes from the stored results, so processing the same submission again
  // writes the same values.
  for (const record of issued) writeToClaim(call, kind, record, record)
  return {
    processing: false,
    message: `${issued.length}건이 발행되었습니다.`,
    data: { results },
    savedCount: issued.length,
    failedCount: failed.length,
    failedResults: failed.map(({ message }) => ({ message })),
  }
}

const claimTables: Record<string, string> = {
  oxygen: 'oxygen_claims',
  diabetes: 'diabetes_claims',
  assistance: 'assistance_claims',
}

function writeToClaim(call: Call, kind: Kind, document: Row, record: Row): void {
  // The document's own claim type comes first, then the one for the whole request. A missing or
  // unknown type leads to the oxygen claims.
  const table = claimTables[document._claimType ?? call.sent.claimType] ?? 'oxygen_claims'
  // Turns 20260105 into 2026-01-05; a date that already has hyphens passes unchanged.
  const date = String(record.writeDate).replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')
  const amount = String(record.totalAmount ?? '')
  const second = document._taxInvoiceTarget === 'taxinvoice2'
  // A claim has separate columns for a cash receipt and two tax invoices, so writing one leaves
  // the others in place. The management keys follow the same split: mgt_key for the first invoice,
  // mgt_key2 for the receipt and mgt_key3 for the second invoice.
  const fields =
    kind === 'cashbill'
      ? {
          cash_receipt: record.confirmNum,
          cash_receipt_date: date,
          cash_receipt_amount: amount,
          mgt_key2: record.mgtKey,
        }
      : second
        ? {
            tax_invoice2: record.ntsConfirmNum,
            tax_invoice_date2: date,
            tax_invoice_amount2: amount,
            mgt_key3: record.mgtKey,
          }
        : {
            tax_invoice: record.ntsConfirmNum,
            tax_invoice_date: date,
            tax_invoice_amount: amount,
            mgt_key: record.mgtKey,
          }
  call.records.change(table, document._oxygenDataId, fields)
}

/**
 * Only reads the stored submission; unlike bulkResult it writes nothing to the claims.
 */
function bulkStatus({ records, sent }: Call): Row {
  const submission = records.first('bulk_submissions', { submit_id: sent.submitID ?? '' })
  if (!submission) refuse(404, '제출 내역을 찾을 수 없습니다.')
  const { created_at, updated_at, results = [] } = submission
  return { data: { txState: 2, regDT: created_at, completeDT: updated_at, results } }
}

/**
 * These entries do not check the issuer themselves. The exported list below adds that check to
 * each of them, so a new document route belongs here.
 */
const plainRoutes: Route[] = [
  { on: 'POST /popbill/taxinvoice/registIssueTaxInvoice', run: issue('taxinvoice', 'taxInvoiceData') },
  { on: 'GET /popbill/taxinvoice/getDetailInfo', run: detail('taxinvoice') },
  { on: 'POST /popbill/taxinvoice/getInfos', required: ['mgtKeyList[]'], run: infos('taxinvoice') },
  {
    on: 'POST /popbill/taxinvoice/sendToNTS',
    required: ['mgtKey'],
    run: sendToTaxOffice,
  },
  { on: 'POST /popbill/taxinvoice/cancelIssue', run: cancelTaxInvoice },
  { on: 'GET /popbill/taxinvoice/getPopUpURL', run: documentUrl('taxinvoice') },
  {
    on: 'POST /popbill/taxinvoice/getMassPrintURL',
    required: ['mgtKeyList[]'],
    run: documentUrl('taxinvoice'),
  },
  { on: 'GET /popbill/taxinvoice/getURL', run: documentUrl() },
  { on: 'POST /popbill/taxinvoice/bulkSubmit', run: submitBulk('taxinvoice', 'invoices') },
  {
    on: 'POST /popbill/taxinvoice/processBulkResult',
    required: ['submitID', 'documents[]'],
    run: bulkResult('taxinvoice'),
  },
  { on: 'GET /popbill/taxinvoice/getBulkResult', run: bulkStatus },
  { on: 'POST /popbill/cashbill/registIssueCashReceipt', run: issue('cashbill', 'cashReceiptData') },
  { on: 'GET /popbill/cashbill/getDetailInfo', run: detail('cashbill') },
  { on: 'POST /popbill/cashbill/getInfos', required: ['mgtKeyList[]'], run: infos('cashbill') },
  { on: 'POST /popbill/cashbill/cancelIssue', run: cancelCashReceipt },
  { on: 'GET /popbill/cashbill/getPopUpURL', run: documentUrl('cashbill') },
  { on: 'GET /popbill/cashbill/getPrintURL', run: documentUrl('cashbill') },
  { on: 'GET /popbill/cashbill/getURL', run: documentUrl() },
  { on: 'POST /popbill/cashbill/bulkSubmit', run: submitBulk('cashbill', 'cashReceipts') },
  {
    on: 'POST /popbill/cashbill/processBulkResult',
    required: ['submitID', 'documents[]'],
    run: bulkResult('cashbill'),
  },
  { on: 'POST /popbill/statement/registIssueStatement', run: issue('statement', 'statementData') },
  { on: 'POST /popbill/statement/getInfos', required: ['mgtKeyList[]'], run: infos('statement') },
  { on: 'GET /popbill/statement/getPopUpURL', run: documentUrl('statement') },
  {
    on: 'POST /popbill/statement/getMassPrintURL',
    required: ['mgtKeyList[]'],
    run: documentUrl('statement'),
  },
  { on: 'GET /popbill/statement/getURL', run: documentUrl() },
  { on: 'GET /popbill/point/info', answer: { data: { remainPoint: 1_000_000, unitCost: 100 } } },
  { on: 'GET /popbill/point/chargeURL', run: documentUrl() },
  { on: 'GET /popbill/getAccessURL', run: documentUrl() },
]

export const eDocumentRoutes: Route[] = [
  ...plainRoutes.map((route) => ({ ...route, before: checkIssuer })),
  {
    on: 'POST /popbill/checkConnection',
    // Stays outside the shared check on purpose: a foreign number must give success false here,
    // where checkIssuer would answer 403.
    run: (call) => {
      const own = digitsOf(call.allRecords.get('companies', call.company)?.bnum)
      const success = digitsOf(call.sent.corpNum) === own
      return { success, message: success ? '연결되어 있습니다.' : '등록되지 않은 사업자번호입니다.' }
    },
  },
]
