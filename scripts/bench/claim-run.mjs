// A hundred claims on the mock portal: time per claim without the portal's response, and the longest task of the page. The
// real portal takes seconds to respond, so the page has less to do there.
import { startProgram } from './program.mjs'

const PATIENTS = 100
const PORTAL_MS = 50

export async function benchClaimRun() {
  const program = await startProgram({
    records: 'large',
    env: { CORVANTA_CRAWLERS_PAUSE: String(PORTAL_MS) },
  })
  try {
    await program.signIn()
    const { page } = program
    const press = (name) => page.getByRole('button', { name }).click()
    await program.open('/claim')
    await press('자동화 시작')
    const choice = page.getByRole('dialog', { name: '청구 자동화 대상 선택' })
    await choice.getByLabel('전체 선택').uncheck()
    await choice.locator('.row > input').evaluateAll((boxes, count) => {
      for (const box of boxes.slice(0, count)) box.click()
    }, PATIENTS)
    await press('청구 시작')
    // Leaves out the rest for the real portal between two patients.
    await page.evaluate(() => {
      const start = window.setTimeout.bind(window)
      window.setTimeout = (work, ms, ...more) => start(work, ms === 2000 ? 0 : ms, ...more)
    })
    await press(/전체 진행/)
    await page.getByText('청구 자동화 진행 중').waitFor({ timeout: 120_000 })
    await page.evaluate(() => {
      window.longest = 0
      new PerformanceObserver((list) => {
        for (const { duration } of list.getEntries()) window.longest = Math.max(window.longest, duration)
      }).observe({ type: 'longtask' })
    })
    const start = performance.now()
    await page.getByText('청구 자동화 완료').waitFor({ timeout: 120_000 })
    const took = (performance.now() - start) / PATIENTS - PORTAL_MS
    const longest = await page.evaluate(() => window.longest)
    return [
      { name: `${PATIENTS}명 청구 자동화: 공단 응답 외에 한 명마다`, took, limit: 1000 },
      { name: '그때 가장 긴 작업', took: longest, limit: 50 },
    ]
  } finally {
    await program.close()
  }
}
