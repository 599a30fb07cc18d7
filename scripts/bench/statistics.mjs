// Statistics of a company with 20,000 orders: time until the figures are shown, and then until the charts are drawn.
import { median, startProgram } from './program.mjs'

const ROUNDS = 7

/** Runs in the page before its own scripts. Sets the clock to the end of last year, because January has few records. */
function liveLastYear() {
  const ago = Date.now() - Date.UTC(new Date().getFullYear() - 1, 11, 31)
  window.Date = class extends Date {
    constructor(...given) {
      super(...(given.length ? given : [Date.now()]))
    }
    static now = () => super.now() - ago
  }
}

/** Runs in the page. Milliseconds until the figures are shown, and from then until the last chart is drawn. */
async function timesOfPage() {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const isDrawn = (canvas) => {
    const { data } = canvas.getContext('2d').getImageData(0, 0, canvas.width, canvas.height)
    return canvas.width > 0 && data.some((value) => value)
  }
  const start = performance.now()
  openPage('/manage/data')
  while (!/\d/.test(document.querySelector('.StatCard .value')?.textContent ?? '')) await painted()
  const figures = performance.now()
  const canvases = () => [...document.querySelectorAll('.ChartCard canvas')]
  while (canvases().length < 5 || !canvases().every(isDrawn)) await painted()
  return { figures: figures - start, charts: performance.now() - figures }
}

/** Runs in the page. The baseline: only the request. */
async function baselineTime() {
  const year = new Date().getFullYear()
  const query = new URLSearchParams({
    year,
    startDate: `${year}-01-01`,
    endDate: `${year}-12-31`,
    revenuePeriod: 'monthly',
  })
  const address = `${window.corvantaSettings.serverOrigin}/api/statistics/dashboard?${query}`
  const headers = { Authorization: `Bearer ${localStorage.getItem('token')}` }
  const start = performance.now()
  await window.DesktopBridge.apiRequest('get', address, undefined, headers, 30_000)
  return performance.now() - start
}

export async function benchStatistics() {
  const program = await startProgram({ records: 'large' })
  try {
    await program.signIn()
    const { page } = program
    await page.addInitScript(liveLastYear)
    const times = { figures: [], charts: [], baseline: [] }
    for (let round = 0; round < ROUNDS; round++) {
      await program.open('/manage/system')
      await page.evaluate(() => void setTimeout(() => location.reload()))
      await page.waitForTimeout(1500)
      await page.locator('.Card').first().waitFor()
      await page.waitForTimeout(1500)
      times.baseline.push(await page.evaluate(baselineTime))
      const { figures, charts } = await page.evaluate(timesOfPage)
      times.figures.push(figures)
      times.charts.push(charts)
    }
    const baseline = median(times.baseline)
    return [
      {
        name: `통계: 오늘 수치, 서버 응답만 ${Math.round(baseline)}ms`,
        took: median(times.figures),
        limit: 1.5 * baseline,
      },
      { name: '통계: 수치 뒤 차트 6개', took: median(times.charts), limit: 300 },
    ]
  } finally {
    await program.close()
  }
}
