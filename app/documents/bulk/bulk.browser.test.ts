import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startForTest, type TestServer } from '../../../server/testing/server'
import { startDevPage, type DevPage } from '../../testing/dev-page'
import { signedInPage } from '../../testing/signed-in-page'

let dev: DevPage, server: TestServer, page: Page
const NONE =
  'phone taxInvoice taxInvoiceAmount taxInvoiceDate taxInvoice2 taxInvoiceAmount2 taxInvoiceDate2 cashReceipt cashReceipt2 cashReceiptAmount cashReceiptDate homeCount mobileCount mobileStartDate mobileEndDate homeOxygenNumber mobileOxygenNumber'
let rows: object[]
beforeAll(async () => {
  ;[dev, server] = await Promise.all([startDevPage(), startForTest()])
  const { records } = server.as()
  rows = ['김하늘', '이바다'].map((name) => {
    const order = records.add('orders', { name })
    const { num } = records.add('oxygen_claims', { order_id: order.num, name })
    return {
      ...Object.fromEntries(NONE.split(' ').map((field) => [field, ''])),
      claimType: 'oxygen',
      orderId: order.num,
      num,
      name,
      residentNumber: '5201011234567',
      customerType: '일반',
      receiptType: '가정용',
      homeStartDate: '2026-01-01',
      homeEndDate: '2026-01-31',
    }
  })
  page = await signedInPage(dev, server.url)
  const notices = page.getByRole('dialog', { name: /로그인 성공|시연용 서버/ })
  await page.addLocatorHandler(notices, () => page.keyboard.press('Escape'))
})
afterAll(() => Promise.all([dev?.close(), server?.close()]))

const open = () =>
  page.evaluate(
    `import('/core/index.ts').then(({ openScreen }) => void openScreen('bulk-issuance', { rows: ${JSON.stringify(rows)} }))`,
  )

test('what was typed goes out once, also when the window is opened anew with old rows', async () => {
  await open()
  await page.getByLabel('금액').first().fill('100001')
  await page.keyboard.press('Tab')
  await page.getByText('총 합계 100,001원').waitFor()
  await page.getByRole('button', { name: '전체 선택' }).click()
  await page.getByRole('button', { name: '2건 발행' }).dblclick()
  await page.getByText('2건의 전자세금계산서가 발행되었습니다.').waitFor()
  await page.getByRole('button', { name: '확인' }).click()
  await page.getByRole('button', { name: '닫기' }).last().click()

  await open()
  await page.getByRole('button', { name: '전체 선택' }).click()
  await page.getByRole('button', { name: '2건 발행' }).click()
  await page.getByText('이미 발행되어 있던 2건은').waitFor()
  const sent = server.as().records.list('journal', { kind: 'taxinvoice' }, { sort: 'id' })
  expect(sent.filter(({ text }) => text === '발행').map(({ content }) => content.totalAmount)).toEqual([
    100_001, 108_000,
  ])
})
