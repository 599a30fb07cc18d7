// The statistics of a company with 20,000 orders: today's figures against the server's bare answer, and how long the six
// charts take once their data are there.
import { median, startProgram } from './program.mjs'

const ROUNDS = 7

/** Runs in the page before its own scripts: in January the current year holds next to nothing, so it is the last one's end. */
function liveLastYear() {
  const ago = Date.now() - Date.UTC(new Date().getFullYear() - 1, 11, 31)
  window.Date = class extends Date {
    constructor(...given) {
      super(...(given.length ? given : [Date.now()]))
    }
    static now = () => super.now() - ago
  }
}

/** Runs in the page: opens the statistics; answers when the figures stood there and when the last chart was drawn. */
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

/** Runs in the page: the same question, and nothing made of its answer. */
async function bareTime() {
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
    const times = { figures: [], charts: [], bare: [] }
    for (let round = 0; round < ROUNDS; round++) {
      await program.open('/manage/system')
      await page.evaluate(() => void setTimeout(() => location.reload()))
      await page.waitForTimeout(1500)
      await page.locator('.Card').first().waitFor()
      await page.waitForTimeout(1500)
      times.bare.push(await page.evaluate(bareTime))
      const { figures, charts } = await page.evaluate(timesOfPage)
      times.figures.push(figures)
      times.charts.push(charts)
    }
    const bare = median(times.bare)
    return [
      {
        name: `통계: 오늘 수치, 서버 응답만 ${Math.round(bare)}ms`,
        took: median(times.figures),
        limit: 1.5 * bare,
      },
      { name: '통계: 수치 뒤 차트 6개', took: median(times.charts), limit: 300 },
    ]
  } finally {
    await program.close()
  }
}
