// The board of diabetes claims in a large company. The server tells the claims of one order at a time: the first rows,
// with their stages, are held against the list's first page, the claims of these rows and the same rows as plain HTML.
// Then how soon another stage, search or month shows, while the claims of thousands of other orders still arrive.
import { median, startProgram } from './program.mjs'

const ROUNDS = 3
const QUICK_MS = 100

/** Runs in the page: opens the board and waits until its rows are painted with their stages; answers the milliseconds. */
async function timeOfBoard() {
  const rows = () => [...document.querySelectorAll('.BoardCard tbody tr')]
  const start = performance.now()
  location.hash = '/claim/diabetes'
  while (!rows().length || rows().some((row) => !row.querySelector('.badges .Badge')))
    await new Promise((next) => requestAnimationFrame(next))
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return performance.now() - start
}

/** Runs in the page: asks the same once more, and writes the rows in sight as text. */
async function bareTime() {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const { companykey } = JSON.parse(localStorage.getItem('userInfo'))
  const headers = { Authorization: `Bearer ${localStorage.getItem('token')}` }
  const ask = (method, path, body) =>
    window.DesktopBridge.apiRequest(
      method,
      `${window.corvantaSettings.serverOrigin}/api/${path}`,
      body,
      headers,
      30_000,
    )
  const table = document.querySelector('.BoardCard table').cloneNode(true)
  const markup = table.innerHTML
  table.innerHTML = ''
  document.querySelector('.BoardCard .TableArea').after(table)
  await painted()
  const start = performance.now()
  const params = { type: 'diabetes', page: 1, contentsSize: 100, companykey }
  const { data } = await ask('post', 'getRentalList', { params })
  await Promise.all(data.rentals.slice(0, 10).map(({ num }) => ask('get', `diabetesClaimData/${num}`)))
  table.innerHTML = markup
  await painted()
  const took = performance.now() - start
  table.remove()
  return took
}

/** Runs in the page: presses a button and waits until what stands at `where` has changed and is painted. */
async function timeOfChange({ press, where }) {
  const place = document.querySelector(where)
  const before = place.textContent
  const changed = new Promise((done) => {
    const observer = new MutationObserver(() => place.textContent !== before && done(observer.disconnect()))
    observer.observe(place, { childList: true, characterData: true, subtree: true })
  })
  const start = performance.now()
  document.querySelector(press).click()
  await changed
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return performance.now() - start
}

export async function benchDiabetesBoard() {
  const program = await startProgram({ records: 'large' })
  try {
    await program.signIn()
    const { page } = program
    const times = { first: [], bare: [], tab: [], month: [] }
    for (let round = 0; round < ROUNDS; round++) {
      await program.open('/order')
      await page.evaluate(() => void setTimeout(() => location.reload()))
      await page.waitForTimeout(500)
      await page.locator('.OrderTableArea tbody tr').first().waitFor()
      await page.waitForTimeout(500)
      times.first.push(await page.evaluate(timeOfBoard))
      await page.locator('.EventCalendar').waitFor()
      const change = (press, where) => page.evaluate(timeOfChange, { press, where })
      const tab = (place) => change(`.StageTab:nth-child(${place})`, '.BoardCard table')
      times.tab.push(await tab(5), await tab(1))
      for (const title of ['이전 달', '다음 달'])
        times.month.push(await change(`.EventCalendar [title="${title}"]`, '.EventCalendar .CalendarGrid'))
      // Away from the page it asks nothing more.
      await program.open('/order')
      await page.waitForTimeout(500)
      await program.open('/claim/diabetes')
      await page.locator('.BoardCard tbody tr').first().waitFor()
      await page.waitForFunction(
        () => !document.querySelector('.GuideLine')?.textContent.includes('확인하고 있습니다'),
        null,
        {
          timeout: 120_000,
        },
      )
      times.bare.push(await page.evaluate(bareTime))
    }
    const bare = median(times.bare)
    const quick = (name, took) => ({ name: `당뇨 청구: ${name}`, took: median(took), limit: QUICK_MS })
    return [
      {
        name: `당뇨 청구: 첫 화면, 서버 응답과 HTML만 ${Math.round(bare)}ms`,
        took: median(times.first),
        limit: 1.5 * bare,
      },
      quick('다른 단계', times.tab),
      quick('다른 달', times.month),
    ]
  } finally {
    await program.close()
  }
}
