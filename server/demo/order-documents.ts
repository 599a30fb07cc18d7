/*
 * Issues tax invoices, receipts and statements for orders that are paid without an insurer.
 * `scheduleOrderDocuments` decides by chance whether an order gets a document and which kind, then
 * leaves the work to a timeline event. That event reads the order again and calls
 * `issueOrderDocument`, which issues the document, saves its fields on the order and returns them.
 * The returned key lets the event cancel an invoice right away.
 */
import { timeText, type Row } from '../engine'
import { orderKind } from '../effects'
import { issueDocument } from '../relays/e-documents'
import { ask, type Company } from './company'
import { dayAfter } from './days'
import { documentKey, issueInvoice, issueReceipt } from './tax-documents'

/** Issues a statement as the order's document dialog does. */
function issueStatement(company: Company, order: Row, lines: Row[]): Row {
  const { scope } = company
  const firm = scope.allRecords.get('companies', scope.company)!
  const day = timeText().slice(0, 10).replaceAll('-', '')
  const total = lines.reduce((sum, { amount }) => sum + amount, 0)
  // The tax is the remainder, not a rounded value of its own, so both parts add up to the total:
  // 10,000 gives 9,091 and 909.
  const [supply, tax] = [Math.round(total / 1.1), total - Math.round(total / 1.1)].map(String)
  // The unit cost is the net price of one piece: a line of 33,000 for 3 pieces gives 10,000.
  // Supply cost and tax appear only as totals.
  const issued = issueDocument(scope, 'statement', {
    itemCode: '121',
    mgtKey: documentKey(company, 'ST'),
    writeDate: day,
    taxType: '과세',
    purposeType: '영수',
    supplyCostTotal: supply,
    taxTotal: tax,
    totalAmount: String(total),
    senderCorpNum: firm.bnum,
    senderCorpName: firm.name,
    senderCEOName: firm.ceo_name,
    senderAddr: firm.address,
    senderTEL: firm.phone,
    senderEmail: firm.company_email,
    receiverHP: order.phone1,
    receiverCorpName: order.name,
    receiverTEL: order.phone1,
    detailList: lines.map((line, index) => ({
      serialNum: index + 1,
      purchaseDT: day,
      itemName: line.name3 ?? line.name2,
      qty: String(line.quantity),
      unitCost: String(Math.round(line.amount / line.quantity / 1.1)),
      supplyCost: '',
      tax: '',
      remark: '',
    })),
  })
  return {
    statementMgtKey: issued.mgtKey,
    statementDocumentNum: issued.documentNum,
    statementDate: timeText().slice(0, 10),
    statementAmount: String(total),
  }
}

/** Issues a document for an order that no insurer pays, and returns the fields for the order. */
export function issueOrderDocument(
  company: Company,
  order: Row,
  wanted: 'invoice' | 'receipt' | 'statement',
): Row {
  // Lines without quantity must stay out, because the statement divides by the quantity. At least
  // one line must remain, as the receipt takes its name from the first.
  const lines = company.scope.records.list('order_lines', { order_id: order.num, quantity: { from: 1 } })
  const items = lines.map((line) => ({ name: line.name3 ?? line.name2, amount: line.amount }))
  // Orders contain the fields of their customer.
  const client = { ...order, address_detail: order.addressdetail ?? '' }
  // These are functions so that only the wanted document is issued.
  const issue = {
    invoice: () => issueInvoice(company, { client }, timeText().slice(0, 10), items),
    receipt: () => issueReceipt(company, { client }, order.total_amount, items[0].name),
    statement: () => issueStatement(company, order, lines),
  }
  const documentInfo = issue[wanted]()
  ask(company, 'PUT /updateClaimDocumentInfo', { orderId: order.num, claimType: 'oxygen', documentInfo })
  return documentInfo
}

/** Schedules documents of orders that no insurer pays. Some invoices are cancelled on the same day. */
export function scheduleOrderDocuments(company: Company, order: Row): void {
  const { scope, random, timeline } = company
  const kind = orderKind(order)
  // The chance is drawn last, so only orders that qualify use up a random value.
  if ((kind !== 'normal' && kind !== 'rental') || order.total_amount < 10_000 || !random.isTrue(0.3)) return
  const wanted = random.weighted({ invoice: 40, receipt: 35, statement: 25 })
  timeline.schedule(`${dayAfter(order.orderdate, random.between(0, 3))} 08:45:00`, () => {
    // The order may have changed since it was scheduled, so its current state decides.
    const now = scope.records.get('orders', order.num)!
    if (now.is_canceled || now.deleted_at || now.return_date) return
    const { taxInvoiceMgtKey: mgtKey } = issueOrderDocument(company, now, wanted)
    // A statement returns no `taxInvoiceMgtKey`, so it never gets as far as the 15% chance.
    if (mgtKey && random.isTrue(0.15)) ask(company, 'POST /popbill/taxinvoice/cancelIssue', { mgtKey })
  })
}
