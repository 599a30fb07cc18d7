/*
 * Runs the document routes against a test server, from issuing through viewing and cancelling to
 * the numbers in a claim.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startForTest, type TestServer } from '../testing/server'

/**
 * The tests share one server and its records, so each uses management keys of its own.
 */
let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

const account = { CorpNum: '214-87-00115', company_bnum: '2148700115', UserID: 'hanbit' }
/**
 * Derives the HTTP method from the name: paths beginning with "get" are read with GET, except
 * getInfos, which is a POST because it sends a list.
 */
const tax = (path: string, fields: object) =>
  server.ask(
    `${path === 'getInfos' || !path.startsWith('get') ? 'POST' : 'GET'} /popbill/taxinvoice/${path}`,
    { ...account, ...fields },
    'admin',
  )

test('a tax invoice is confirmed at once, can be viewed, and can be cancelled on the same day', async () => {
  const taxInvoiceData = {
    invoicerMgtKey: 'TI100',
    totalAmount: 120000,
    detailList: [{ itemName: '<b>산소</b>', qty: '1' }],
  }
  const { body } = await tax('registIssueTaxInvoice', { taxInvoiceData })
  // The number has 24 digits: eight for the day and sixteen random ones.
  expect(body).toMatchObject({ code: 1, data: { ntsConfirmNum: expect.stringMatching(/^20\d{22}$/) } })
  expect((await tax('registIssueTaxInvoice', { taxInvoiceData })).status).toBe(409)
  expect((await tax('getDetailInfo', { mgtKey: 'TI100' })).body).toMatchObject({ totalAmount: 120000 })

  const page = await fetch((await tax('getPopUpURL', { mgtKey: 'TI100' })).body.url)
  // The item name contains markup, which must reach the page escaped.
  expect(await page.text()).toContain('&#60;b&#62;산소')

  expect((await tax('cancelIssue', { mgtKey: 'TI100' })).body.code).toBe(1)
  // Cancelling hides the document from the single lookup, while the list below still returns it
  // with its new state code.
  expect((await tax('getDetailInfo', { mgtKey: 'TI100' })).status).toBe(404)
  expect((await tax('getInfos', { mgtKeyList: ['TI100'] })).body).toMatchObject([{ stateCode: '400' }])
})

test('an invoice that the tax office has cannot be cancelled, and other companies cannot be named', async () => {
  const { records } = server.as()
  await tax('registIssueTaxInvoice', { taxInvoiceData: { invoicerMgtKey: 'SENT' } })
  await tax('sendToNTS', { mgtKey: 'SENT' })
  expect((await tax('cancelIssue', { mgtKey: 'SENT' })).body.popbillError.code).toBe(-11002030)
  // Added directly to the records, because issuing would give it today's date. It was never sent,
  // so its age alone must block the cancellation.
  records.add('e_documents', {
    kind: 'taxinvoice',
    mgt_key: 'OLD',
    state: 'issued',
    day: '2020-01-01',
    record: {},
  })
  expect((await tax('cancelIssue', { mgtKey: 'OLD' })).body.popbillError.code).toBe(-11002030)
  // The foreign number replaces the one in account and is refused before any document is looked
  // up.
  expect((await tax('getDetailInfo', { mgtKey: 'OLD', CorpNum: '3058600226' })).status).toBe(403)
})

test('issuing in bulk writes the numbers into the claim records', async () => {
  const { records } = server.as()
  const { num } = records.add('oxygen_claims', { name: '홍길동' })
  const document = { invoicerMgtKey: 'TI200', totalAmount: '5000', writeDate: '20260105', _oxygenDataId: num }
  await tax('bulkSubmit', { submitID: 'S1', invoices: [document] })
  const { body } = await tax('processBulkResult', {
    submitID: 'S1',
    documents: [document],
    claimType: 'oxygen',
  })
  expect(body).toMatchObject({ processing: false, savedCount: 1 })
  // The date arrives as 20260105 and is stored in the claim with hyphens.
  expect(records.get('oxygen_claims', num)).toMatchObject({
    tax_invoice: body.data.results[0].ntsConfirmNum,
    tax_invoice_date: '2026-01-05',
    mgt_key: 'TI200',
  })
  // A claim with an issued invoice cannot be deleted, and the reply names the document that
  // prevents it.
  const force = await server.ask(`DELETE /oxygenClaimData/${num}`, {}, 'admin')
  expect([force.status, force.body.issuedDocuments]).toEqual([
    409,
    [{ label: '세금계산서', mgtKey: 'TI200' }],
  ])
})
