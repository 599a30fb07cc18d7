/*
 * Drives the bulk issuance dialog in a real page, from typed amounts to the journal entries that
 * the server writes. Both tests share one page, one server and the two claims in `rows`, and they
 * run in order: the second starts by closing the dialogs that the first leaves open. A run is
 * judged twice, by the texts on the page and by the journal.
 */
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

/**
 * These fields are set to an empty string in each row, so a row has them without any document,
 * second device or product.
 */
const NONE =
  'phone taxInvoice taxInvoiceAmount taxInvoiceDate taxInvoice2 taxInvoiceAmount2 taxInvoiceDate2 cashReceipt cashReceipt2 cashReceiptAmount cashReceiptDate homeCount mobileCount mobileStartDate mobileEndDate homeOxygenNumber mobileOxygenNumber'
const { page, server, open } = await startPage()
const { records } = server.as()
const rows = ['김하늘', '이바다'].map((name) => {
  const order = records.add('orders', { name })
  const { num } = records.add('oxygen_claims', { order_id: order.num, name })
  return {
    ...Object.fromEntries(NONE.split(' ').map((field) => [field, ''])),
    claimType: 'oxygen',
    orderId: order.num,
    num,
    name,
    phone: '01012345678',
    residentNumber: '5201011234567',
    customerType: '일반',
    receiptType: '가정용',
    homeStartDate: '2026-01-01',
    homeEndDate: '2026-01-31',
  }
})

test('edited rows are issued once, even if the dialog is reopened with outdated rows', async () => {
  await open('bulk-issuance', { rows })
  await page.getByLabel('금액').first().fill('100001')
  await page.keyboard.press('Tab')
  await page.getByText('총 합계 100,001원').waitFor()
  expect(await page.getByLabel('연락처').inputValue()).toBe('010-1234-5678')
  await page.getByRole('button', { name: '전체 선택' }).click()
  // The refusals make the first run end with 0 of 2 confirmed, so the next click has to issue the
  // same rows again.
  server.next('POST /popbill/taxinvoice/bulkSubmit', { refused: 400, times: 2 })
  await page.getByRole('button', { name: '2건 발행' }).click()
  await page.getByText('전체 2건 중 0건의 발행이 확인되었습니다.').waitFor()
  await page.getByRole('button', { name: '확인' }).click()
  // The second click of the double click must not start another run. The journal check below would
  // then find more than two invoices.
  await page.getByRole('button', { name: '2건 발행' }).dblclick()
  await page.getByText('2건의 전자세금계산서가 발행되었습니다.').waitFor()
  await page.getByRole('button', { name: '확인' }).click()

  // The results are known here, even if the relay's list doesn't contain them.
  server.next('GET /popbill/taxinvoice/getBulkResult', { refused: 404 })
  await page.getByRole('button', { name: '결과 조회' }).click()
  await page.getByRole('dialog').last().getByRole('combobox').selectOption({ index: 1 })
  await page.getByRole('button', { name: '확인' }).click()
  // The relay answers 404 here, so both successes are derived from the invoice numbers in the
  // rows.
  await page.getByText('성공: 2건 / 실패: 0건').waitFor()
  await page.getByRole('button', { name: '확인' }).click()
  await page.getByRole('button', { name: '닫기' }).last().click()

  // `rows` still has empty invoice fields, so only a lookup can reveal that both claims already
  // have an invoice.
  await open('bulk-issuance', { rows })
  await page.getByRole('button', { name: '전체 선택' }).click()
  await page.getByRole('button', { name: '2건 발행' }).click()
  await page.getByText('이미 발행되어 있던 2건은').waitFor()
  const sent = records.list('journal', { kind: 'taxinvoice' }, { sort: 'id' })
  expect(sent.filter(({ text }) => text === '발행').map(({ content }) => content.totalAmount)).toEqual([
    '100001',
    '108000',
  ])
  // The dialog shows the number with hyphens, but the invoice carries digits only.
  expect(sent[0].content.invoiceeTEL).toBe('01012345678')
})

test('a rent from the order is marked and must be confirmed, and so must a future date', async () => {
  await page.getByRole('button', { name: '확인' }).click()
  await page.getByRole('button', { name: '닫기' }).last().click()
  const order = records.add('orders', { name: '박누리' })
  const { num } = records.add('oxygen_claims', { order_id: order.num, name: '박누리' })
  const products = [
    { name1: '산소발생기', name2: '가정용', quantity: 1, selected_target: '대여', rentprice: 150_000 },
  ]
  // The end date becomes the invoice date, and 2099-02-27 is what calls up the second
  // confirmation.
  const isLate = { homeStartDate: '2099-02-01', homeEndDate: '2099-02-27' }
  await open('bulk-issuance', {
    rows: [{ ...rows[0], ...isLate, orderId: order.num, num, name: '박누리', products }],
  })
  await page.getByText('대여료 150,000').waitFor()
  await page.getByRole('button', { name: '전체 선택' }).click()
  await page.getByRole('button', { name: '1건 발행' }).click()
  // The invoice covers 90% of the rent: 150,000 × 0.9 = 135,000.
  await page.getByText('박누리: 135,000원 (대여료 150,000원)').waitFor()
  // Without `exact`, the name would also match the button "1건 발행".
  await page.getByRole('button', { name: '발행', exact: true }).click()
  await page.getByText('작성일자가 2099-02-27입니다.').waitFor()
  await page.getByRole('button', { name: '오늘 날짜로 발행' }).click()
  await page.getByText('1건의 전자세금계산서가 발행되었습니다.').waitFor()
  // Newest first, because the invoices of the first test are in the same journal.
  const [{ content }] = records.list('journal', { kind: 'taxinvoice' }, { sort: 'id desc' })
  expect([content.totalAmount, content.writeDate < '2099']).toEqual(['135000', true])
  expect(content.detailList[0].purchaseDT).toBe(content.writeDate)
})
