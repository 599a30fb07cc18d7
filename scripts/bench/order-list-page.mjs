// Order list with 20,000 orders: time until the first page and another tab are painted.
import { median, startProgram } from './program.mjs'

/**
 * An odd number, so the median is a measured value: the eighth of 15 in order.
 */
const ROUNDS = 15

/** Runs in the page. Milliseconds from pressing a tab until its rows are painted. */
async function timeOfTab(label) {
  const tabs = [...document.querySelectorAll('.OrderTableButtonArea button')]
  const table = document.querySelector('.OrderTableArea table')
  const before = table.textContent
  const start = performance.now()
  const changed = new Promise((done) => {
    const observer = new MutationObserver(() => {
      // Changes that leave the text as it was do not end the wait. The tab must therefore show
      // other text than the one before it, which is why the benchmark switches between two tabs.
      if (table.textContent !== before) done(observer.disconnect())
    })
    observer.observe(table, { childList: true, characterData: true, subtree: true })
  })
  // Compares only the beginning, so a tab is found even if more text follows its label.
  tabs.find((tab) => tab.textContent.trim().startsWith(label)).click()
  await changed
  // Mutation observers report before the browser paints, so the new rows still need this frame to
  // become visible.
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return performance.now() - start
}

/** Runs in the page. The baseline: requests the same rows and shows them as plain HTML. */
async function baselineTime(orderType) {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const query = new URLSearchParams({ page: 1, sdate: '19990101', edate: '20990101', contentsSize: 100 })
  // An empty type leaves the parameter out, which is the request for the tab with all orders.
  if (orderType) query.set('orderType', orderType)
  const address = `${window.corvantaSettings.serverOrigin}/api/orders?${query}`
  const headers = { Authorization: `Bearer ${localStorage.getItem('token')}` }
  const area = document.querySelector('.OrderTableArea .TableArea')
  const copy = area.cloneNode(true)
  const body = copy.querySelector('table')
  // Copies the rows that are shown now, so this must run while the tab that was just measured is
  // still open.
  const markup = body.innerHTML
  area.after(copy)
  // The copy takes the place of the real list, so the browser lays out only one of them. The frame
  // after it keeps this swap out of the time.
  area.style.display = 'none'
  await painted()
  const start = performance.now()
  // The answer is not used. The rows come from `markup`, so only the wait for the server counts.
  await window.DesktopBridge.apiRequest('get', address, undefined, headers, 30_000)
  body.innerHTML = markup
  await painted()
  const took = performance.now() - start
  copy.remove()
  area.style.display = ''
  return took
}

export async function benchOrderListPage() {
  const program = await startProgram({ records: 'large' })
  try {
    await program.signIn()
    const { page } = program
    await page.locator('.OrderTableArea').waitFor()
    // Starts on the tab with all orders, so that the first measured tab changes the rows.
    await page.getByRole('button', { name: '전체', exact: true }).click()
    await page.locator('.PageSize select').selectOption({ label: '100' })
    await page.waitForFunction(() => document.querySelectorAll('.OrderTableArea tbody tr').length > 20)

    const times = { first: [], firstBaseline: [], tab: [], tabBaseline: [] }
    // Each round ends on the tab where the next one begins. Taking turns with the baseline spreads
    // slow moments of the machine over both.
    for (let round = 0; round < ROUNDS; round++) {
      const pause = () => page.waitForTimeout(400)
      times.tab.push(await page.evaluate(timeOfTab, '산소'))
      await pause()
      times.tabBaseline.push(await page.evaluate(baselineTime, 'oxygen'))
      await pause()
      times.first.push(await page.evaluate(timeOfTab, '전체'))
      await pause()
      times.firstBaseline.push(await page.evaluate(baselineTime, ''))
      await pause()
    }
    // The limit follows the machine: a baseline of 40 ms allows 60 ms.
    const row = (name, took, baseline) => ({
      name: `${name}, 서버 응답과 HTML만 ${Math.round(median(baseline))}ms`,
      took: Math.round(median(took)),
      limit: Math.round(1.5 * median(baseline)),
    })
    return [
      row('주문 목록: 첫 페이지 100건', times.first, times.firstBaseline),
      row('주문 목록: 산소 탭 100건', times.tab, times.tabBaseline),
    ]
  } finally {
    await program.close()
  }
}
