/*
 * Starts the program once for the whole file and drives it through its page. The tests share that
 * process and run in order: the first waits for the automatic crawl to finish, the second submits
 * a claim over the page's bridge.
 */
import { expect, test } from 'vitest'
import { startProgram } from '../e2e/start-program'

const { program, page } = await startProgram({ env: { CORVANTA_CRAWLERS_PAUSE: '50' } })

test('the queries after sign-in succeed without errors', async () => {
  await page.getByText('자동 크롤링 완료!').waitFor()
  // Covers what was printed up to this moment; the words mean damaged, error and failure.
  expect(program.output).not.toMatch(/손상|오류|실패/)
})

test('a claim can be sent without any settings', async () => {
  // The callback runs inside the page and can't see variables of this file, so the claim is
  // written out in it.
  const result = await page.evaluate(() =>
    window.DesktopBridge!.startCrawling({
      type: 'diabetes-claim',
      claimId: 'demonstration',
      rental_info: { company_key: 43, order_id: 1 },
      certificateName: '한빛메디케어',
      cert_password: 'demo-only',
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
      },
      products: [
        { name: '검사지', product_name: '검사지', quantity: 4, barcode: 'ABC-1 (10002007)', price: 25_000 },
      ],
    }),
  )
  expect(result).toMatchObject({ outcome: 'done' })
})
