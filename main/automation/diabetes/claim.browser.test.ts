import type { CrawlTask } from '@bridge'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { portalSurroundings, runTask } from '../testing/portal/surroundings'
import { diabetesClaim } from './claim'

let around: Awaited<ReturnType<typeof portalSurroundings>>
beforeAll(async () => void (around = await portalSurroundings()))
afterAll(() => around.close())

const strips = {
  name: '검사지',
  product_name: '검사지',
  quantity: 4,
  barcode: '8801-2 (10002-007)',
  price: 25_000,
}
const task = (changes: Partial<CrawlTask['client_info']> = {}): CrawlTask => ({
  type: 'diabetes-claim',
  claimId: 'run-1',
  client_info: {
    name: '홍길동',
    resident_num1: '600101',
    resident_num2: '1234567',
    diabetesDate: '2026-03-05',
    diabetesType: '제2형 당뇨',
    insulinType: '인슐린 미투여',
    doctorNumber: '11111',
    specialistNumber: '3333',
    diseaseCode: 'E11',
    bloodCount: 2,
    purchase_date: '20260306',
    use_start_date: '2026.03.07',
    payment_days: 90,
    taxInvoice: '20260306-10000000-00000001',
    taxInvoiceDate: '2026-03-06',
    taxInvoiceAmount: 100000,
    cashReceipt: 'C-77',
    cashReceiptDate: '20260306',
    cashReceiptAmount: '10000',
    ...changes,
  },
  products: [strips],
  files: [around.file('처방전.pdf'), around.file('구입영수증.pdf')],
})

test('a whole claim reaches the insurer field by field', async () => {
  const start = performance.now()
  const result = await runTask(diabetesClaim, task())
  console.log(result, performance.now() - start)
  console.log(JSON.stringify(around.portal.sent, null, 1))
  expect(result.success).toBe(true)
})
