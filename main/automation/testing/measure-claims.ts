import type { CrawlTask } from '@bridge'
import { diabetesClaim } from '../diabetes/claim'
import { runTask, startTestPortal } from './test-portal'

const ANSWER_TIME = 200

export interface ClaimTime {
  /** Milliseconds from the task to its result. */
  took: number
  /** Milliseconds spent waiting for the portal. */
  waited: number
  signIns: number
}

/** Measures complete diabetes claims with two documents, on a portal with 200 ms response time. */
export async function measureClaims(count: number): Promise<ClaimTime[]> {
  const { portal, file, close } = await startTestPortal()
  try {
    portal.answerTime = ANSWER_TIME
    const files = [file('처방전.pdf'), file('구입영수증.pdf')]
    const times: ClaimTime[] = []
    for (let index = 0; index < count; index++) {
      const before = { start: performance.now(), waited: portal.waited(), signIns: portal.signIns.length }
      const result = await runTask(diabetesClaim, claimOf(index, files))
      if (!result.success) throw new Error(result.error)
      times.push({
        took: performance.now() - before.start,
        waited: portal.waited() - before.waited,
        signIns: portal.signIns.length - before.signIns,
      })
    }
    return times
  } finally {
    await close()
  }
}

const claimOf = (index: number, files: string[]): CrawlTask => ({
  type: 'diabetes-claim',
  claimId: `bench-${index}`,
  rental_info: { company_key: 32, order_id: index + 1 },
  client_info: {
    name: '홍길동',
    resident_num1: '600101',
    resident_num2: `123456${index}`,
    diabetesDate: '2026-03-05',
    diabetesType: '제2형 당뇨',
    insulinType: '투여',
    doctorNumber: '54321',
    specialistNumber: '9876',
    diseaseCode: 'E11',
    bloodCount: 2,
    insulinCount: 1,
    purchase_date: '20260306',
    use_start_date: '20260307',
    payment_days: 90,
    taxInvoice: '20260306-10000000-00000001',
    taxInvoiceDate: '20260306',
    taxInvoiceAmount: 100_000,
  },
  products: [{ name: '검사지', product_name: '검사지', quantity: 4, barcode: '(10002-007)', price: 25_000 }],
  files,
})
