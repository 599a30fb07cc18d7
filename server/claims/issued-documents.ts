import { inSnakeCase, refuse, type Call, type Route, type Row } from '../engine'

const tables: Record<string, string> = {
  oxygen: 'oxygen_claims',
  diabetes: 'diabetes_claims',
  assistance: 'assistance_claims',
  assistive: 'assistance_claims',
}

/** Documents of a claim: name and slot in the response, columns of number, date, amount and management key, label. */
const documents = [
  ['taxInvoice', '', 'tax_invoice', 'tax_invoice_date', 'tax_invoice_amount', 'mgt_key', '세금계산서'],
  ['taxInvoice', '2', 'tax_invoice2', 'tax_invoice_date2', 'tax_invoice_amount2', 'mgt_key3', '세금계산서 2'],
  ['cashReceipt', '', 'cash_receipt', 'cash_receipt_date', 'cash_receipt_amount', 'mgt_key2', '현금영수증'],
] as const

/** The second cash receipt has only a number. */
const secondReceipt = ['cash_receipt2', '', '현금영수증 2']

/** Columns of the numbers and management keys. */
const identifiers = [
  ...documents.flatMap(([, , number, , , key]) => [number, key]),
  ...['cash_receipt2', 'statement_mgt_key', 'statement_document_num'],
]
/** Also true for a key that is only reserved: its document may exist. */
export const hasDocuments = (row: Row): boolean => identifiers.some((name) => String(row[name] ?? '').trim())

/** All columns of an order or claim that describe its documents. */
export const documentColumns = [
  ...identifiers,
  ...documents.flatMap(([, , , date, amount]) => [date, amount]),
  ...['statement_date', 'statement_amount'],
]

/** The given claim, or else the order: documents issued without a claim never belong to one. */
function recordOf({ records, input }: Call, named: unknown): { table: string; row: Row } {
  const table = named ? (tables[input.claim_type] ?? 'oxygen_claims') : 'orders'
  const row = records.get(table, named || input.order_id)
  return row ? { table, row } : refuse(404, '주문 또는 청구 정보를 찾을 수 없습니다.')
}

function documentInfo(call: Call): Row {
  const { row } = recordOf(call, call.input.claim_id || call.input.diabetes_data_id)
  const reply: Row = {}
  for (const [name, slot, number, date, amount, key] of documents) {
    reply[`has${name[0].toUpperCase()}${name.slice(1)}${slot}`] = Boolean(row[number] || row[key])
    reply[`${name}${slot}`] = row[number] ?? ''
    reply[`${name}Date${slot}`] = row[date] ?? ''
    reply[`${name}Amount${slot}`] = row[amount] ?? ''
    reply[`${name}MgtKey${slot}`] = row[key] ?? ''
  }
  return {
    ...reply,
    hasStatement: Boolean(row.statement_mgt_key),
    statementMgtKey: row.statement_mgt_key ?? '',
    statementDocumentNum: row.statement_document_num ?? '',
    statementDate: row.statement_date ?? '',
    statementAmount: row.statement_amount ?? '',
  }
}

const keyColumns: Record<string, string> = {
  tax_invoice_mgt_key: 'mgt_key',
  tax_invoice_mgt_key2: 'mgt_key3',
  cash_receipt_mgt_key: 'mgt_key2',
}

/** Changes only the fields sent. An empty text clears a field. */
function saveDocumentInfo(call: Call): Row {
  const { oxygen_data_id, assistance_data_id, diabetes_data_id, ...info } = inSnakeCase(
    call.sent.documentInfo ?? {},
  )
  const { table, row } = recordOf(call, oxygen_data_id || assistance_data_id || diabetes_data_id)
  const fields = Object.entries(info).map(([name, value]) => [keyColumns[name] ?? name, value])
  call.records.change(table, row.num, Object.fromEntries(fields))
  return { message: '문서 정보가 저장되었습니다.' }
}

/** Deleting a claim with issued documents needs `force`. */
export const refuseWithDocuments = (table: string) => (call: Call) => {
  const row = call.records.get(table, call.input.num)
  if (!row || String(call.input.force) === 'true') return
  const slots = [...documents.map(([, , number, , , key, label]) => [number, key, label]), secondReceipt]
  const issuedDocuments = slots
    .filter(([number]) => String(row[number] ?? '').trim())
    .map(([, key, label]) => ({ label, mgtKey: row[key] ?? '' }))
  if (issuedDocuments.length) {
    refuse(409, '발행된 문서가 있어 삭제할 수 없습니다.', { issuedDocuments })
  }
}

export const issuedDocumentRoutes: Route[] = [
  { on: 'GET /checkDocumentIssuance', run: documentInfo },
  { on: 'PUT /updateClaimDocumentInfo', run: saveDocumentInfo },
]
