// @vitest-environment happy-dom
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { startForTest, type TestServer } from '../../../server/testing/server'
import { $dialog, $globalState } from '@/core'
import { issueDocument, type Papers } from '../issuing'
import type { BulkIssuanceRow } from '../screens'
import { clearCancelled } from './clear-cancelled'
import { bulkClaims, isIssued, rowOf, splitRow, type BulkKind, type BulkRow } from './bulk-rows'
import { blankSettings } from './bulk-paper'
import { issueRows } from './issue-rows'
import { useBulkIssuance } from './useBulkIssuance'

declare const window: Window & { happyDOM: { setURL(url: string): void } }
let server: TestServer
// The client code runs against a server started here: the page URL and `serverOrigin` point to it,
// and the token makes the requests those of an admin. `console.error` is silenced because
// `issueRows` logs the failures that these tests provoke.
beforeAll(async () => {
  server = await startForTest()
  window.happyDOM.setURL(server.url)
  window.corvantaSettings = { serverOrigin: server.url, brandSite: '', imageStorage: '' }
  localStorage.setItem('token', await server.token('admin'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
// `server` is still undefined if the start failed.
afterAll(() => server?.close())
beforeEach(() => {
  Object.assign($globalState, {
    id: 'admin',
    company_key: 43,
    company_bnum: '2148700115',
    popbill_id: 'hanbit',
  })
  // Marks the entries of earlier tests as seen, so that each test counts only its own.
  journal()
})

/** New journal entries since the last call. */
const seen = new Set<number>()
/**
 * Entries with another text are marked as seen too, although they are not returned. A second call
 * with that text would not find them.
 */
function journal(text = '발행') {
  const entries = server.as().records.list('journal', {}, { sort: 'id' })
  const fresh = entries.filter(({ id }) => !seen.has(id))
  fresh.forEach(({ id }) => seen.add(id))
  return fresh.filter((entry) => entry.text === text).map(({ content }) => content)
}

/** Claims for two devices, each with its own order. */
function claims(count: number): BulkIssuanceRow[] {
  const { records } = server.as()
  return Array.from({ length: count }, (_, at) => {
    const name = `환자${at + 1}`
    const order = records.add('orders', { name })
    const claim = records.add('oxygen_claims', { order_id: order.num, name })
    const none = ['taxInvoice', 'taxInvoice2', 'cashReceipt', 'cashReceipt2', 'homeCount', 'mobileCount']
    // The devices have different end dates, 31 and 30 January, so that the invoices of a split
    // claim can be told apart by their date.
    return {
      ...Object.fromEntries(none.map((field) => [field, ''])),
      claimType: 'oxygen',
      orderId: order.num,
      num: claim.num,
      name,
      phone: '010-1234-5678',
      residentNumber: '5201011234567',
      customerType: '일반',
      receiptType: '동시접수',
      homeStartDate: '2026-01-01',
      homeEndDate: '2026-01-31',
      mobileStartDate: '2026-01-01',
      mobileEndDate: '2026-01-30',
    } as BulkIssuanceRow
  })
}
/**
 * Builds new rows on each call, as if the dialog were opened again on the same list.
 */
const rowsOf = (of: BulkIssuanceRow[], kind: BulkKind = 'taxInvoice') =>
  bulkClaims(of).map((claim) => rowOf(claim, kind, '2026-02-05'))
/**
 * The wait ends at once. Otherwise each invoice would take a second before it is sent to the tax
 * office, and polling would add its own pauses.
 */
const issue = (rows: BulkRow[]) => issueRows(rows, blankSettings(), { wait: () => Promise.resolve() })
const stored = ({ claim }: BulkRow) => server.as().records.get('oxygen_claims', claim.num)!

const SUBMIT = 'POST /popbill/taxinvoice/bulkSubmit'
const RESULT = 'POST /popbill/taxinvoice/processBulkResult'

// The number is what the first run issues. The run overcomes a slow relay, lost responses and a
// taken id by itself, so it is 3 there. It is 0 where the relay rejects the submission or the
// status can't be read.
test.each<[string, () => void, number]>([
  ['a plain success', () => {}, 3],
  ['a slow relay', () => server.next(RESULT, { reply: { processing: true }, times: 4 }), 3],
  ['a lost response to the submission', () => server.next(SUBMIT, { lost: true }), 3],
  ['five lost results', () => server.next(RESULT, { lost: true, times: 5 }), 3],
  ['a submission id that is taken', () => server.next(SUBMIT, { refused: 409 }), 3],
  ['a rejected submission', () => server.next(SUBMIT, { refused: 400, times: 2 }), 0],
  [
    'an unreadable issuing status',
    () => server.next('GET /checkDocumentIssuance', { refused: 500, times: 3 }),
    0,
  ],
])('after %s and a retry, each claim has one invoice', async (_, provoke, atFirst) => {
  const offered = claims(3)
  provoke()
  expect((await issue(rowsOf(offered))).issued).toBe(atFirst)
  // The dialog is reopened with outdated rows.
  const again = rowsOf(offered)
  // The second run completes the first: after 3 issued it finds 3 existing and issues none, after
  // 0 it issues all 3.
  expect(await issue(again)).toMatchObject({ issued: 3 - atFirst, existing: atFirst, failures: [] })
  // Covers both runs, so a second invoice for a claim would show up as an extra entry. 288000 is
  // the sum for both devices, 108000 + 180000.
  expect(journal().map(({ invoiceeCorpName, totalAmount }) => [invoiceeCorpName, totalAmount])).toEqual(
    offered.map(({ name }) => [name, '288000']),
  )
  for (const row of again) {
    // Existing invoices must also reach the outdated rows, or the number in the row would differ
    // from the stored one.
    expect(stored(row).tax_invoice).toBe(row.issued.taxInvoice?.number)
    expect(stored(row).tax_invoice_date).toBe('2026-01-31')
  }
})

test('two bulk runs and the dialog of a claim issue one invoice for each claim', async () => {
  const offered = claims(2)
  const [{ of }] = rowsOf(offered)
  const paper = {
    writeDate: '20260131',
    totalAmount: 288_000,
    detailList: [],
  } as unknown as Papers['taxInvoice']
  // Three calls compete for the first claim and two for the second.
  await Promise.all([
    issue(rowsOf(offered)),
    issue(rowsOf(offered)),
    issueDocument('taxInvoice', paper, { of }),
  ])
  // A later run with new rows must not add a third entry either.
  await issue(rowsOf(offered))
  expect(journal()).toHaveLength(2)
})

test('if two users issue the same rows, each is issued once and exists for the other user', async () => {
  const offered = claims(4)
  const outcomes = await Promise.all([issue(rowsOf(offered)), issue(rowsOf(offered))])
  expect(journal()).toHaveLength(4)
  // Each user gets an answer for all 4 rows. How the rows are shared out is left open: 4 + 0
  // passes as well as 1 + 3.
  expect(outcomes.map(({ issued, existing }) => issued + existing)).toEqual([4, 4])
  expect(outcomes.reduce((sum, { issued }) => sum + issued, 0)).toBe(4)
})

test('only an invoice that was cancelled at the relay can be issued again', async () => {
  const offered = claims(3)
  await issue(rowsOf(offered))
  const { records } = server.as()
  // Rebuilds the rows as they are listed after issuing, with the stored number and key.
  const listed = offered.map((claim) => {
    const { mgt_key, tax_invoice } = records.get('oxygen_claims', claim.num)!
    return { ...claim, taxInvoice: tax_invoice, keys: { taxInvoice: mgt_key } }
  })
  const [{ keys }, unknown] = listed
  const cancelled = records.first('e_documents', { mgt_key: keys.taxInvoice })!
  // Cancels the document at the relay only. The claim still stores its number, which is the state
  // that `clearCancelled` has to resolve.
  records.change('e_documents', cancelled.id, {
    state: 'cancelled',
    record: { ...cancelled.record, stateCode: '400' },
  })
  // A key that the relay doesn't know is no proof of a cancellation, so this claim must stay
  // issued.
  unknown.keys.taxInvoice = 'TI-UNKNOWN'
  const open = bulkClaims(listed)
  await clearCancelled(open)
  // `clearCancelled` changes the `issued` objects of these claims in place, so the rows have to be
  // built after it.
  expect(open.map((claim) => isIssued(rowOf(claim, 'taxInvoice', '2026-02-05')))).toEqual([false, true, true])
  expect(records.get('oxygen_claims', offered[0].num)!.tax_invoice).toBe('')
})

test('more than 100 documents are sent in batches, with keys made of date and order', async () => {
  const rows = rowsOf(claims(101))
  expect((await issue(rows)).issued).toBe(101)
  const keys = journal().map(({ mgtKey }) => mgtKey as string)
  // With 101 keys and a highest ending of 99, the endings start over in the second batch. The
  // order number keeps such keys apart.
  expect(Math.max(...keys.map((key) => Number(key.slice(-3))))).toBe(99)
  expect(keys.sort()[0]).toMatch(/^TI20260131-\d+-\d{3}$/)
  // The submission id ends with the number of the batch. Only the last two count, because earlier
  // tests have submitted to the same server.
  expect(
    server
      .as()
      .records.list('bulk_submissions')
      .slice(-2)
      .map(({ submit_id }) => submit_id.slice(-2)),
  ).toEqual(['-1', '-2'])
}, 60_000)

test('a claim for two devices can have two invoices', async () => {
  const [whole] = rowsOf(claims(1))
  // Both halves refer to the same claim, so they need separate slots. The first covers the home
  // device with 108000, the second the mobile one with 180000.
  const halves = splitRow(whole)
  expect(await issue(halves)).toMatchObject({ issued: 2 })
  const { orderId } = whole.of
  expect(journal().map(({ totalAmount, writeDate, SubmitID }) => [totalAmount, writeDate, SubmitID])).toEqual(
    [
      ['108000', '20260131', `TI-20260131-${orderId}`],
      ['180000', '20260130', `T2-20260130-${orderId}`],
    ],
  )
  expect(stored(whole)).toMatchObject({ tax_invoice_amount: '108000', tax_invoice_amount2: '180000' })
})

test('cash receipts cover the patient’s share; an empty item name becomes the names of the devices', async () => {
  const rows = rowsOf(claims(1), 'cashReceipt')
  // A name of blanks only counts as empty.
  rows[0].itemName = ' '
  expect(await issue(rows)).toMatchObject({ issued: 1 })
  const itemName = '가정용 산소발생기 임대료, 휴대용 산소발생기 임대료'
  // The patient pays 10% of the whole: 288000 on the invoice and 32000 here make 320000.
  expect(journal()).toMatchObject([{ totalAmount: '32000', identityNum: '5201011234567', itemName }])
})

test('cash receipts without an identity number are named and not issued', async () => {
  // Answers the alert at once, since nobody is there to close it.
  const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
  const offered = claims(2)
  // Without a phone and a resident number, nothing is left to identify the second patient.
  Object.assign(offered[1], { phone: '', residentNumber: '' })
  // The composable runs outside a component, so an effect scope owns its reactive effects.
  const bulk = effectScope().run(() => useBulkIssuance(offered, () => {}))!
  bulk.setKind('cashReceipt')
  bulk.selectAll()
  await bulk.issue()
  expect(alert).toHaveBeenCalledExactlyOnceWith(
    'warning',
    '식별번호 없음',
    expect.stringMatching(/1건.*\n환자2$/),
  )
  // One row without a number stops the whole run, so 환자1 gets no receipt either.
  expect(journal()).toEqual([])
})
