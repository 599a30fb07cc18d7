// The oxygen claim board in a large company: its first rows against the bare cost, which is the server's answer and the
// same rows as plain HTML, and how soon another tab, order or search shows.
import { median, startProgram } from './program.mjs'

const ROUNDS = 7
const ROWS = '.BoardCard tbody tr'
const QUICK_MS = 100

/** Runs in the page: opens the board and waits until its rows are painted; answers the milliseconds. */
async function timeOfBoard(rows) {
  const start = performance.now()
  location.hash = '/claim'
  while (!document.querySelector(rows)) await new Promise((next) => requestAnimationFrame(next))
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return performance.now() - start
}

/** Runs in the page: asks for the same claims once more, and writes the rows in sight as text. */
async function bareTime() {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const { companykey } = JSON.parse(localStorage.getItem('userInfo'))
  const address = `${window.corvantaSettings.serverOrigin}/api/getAllOxygenPatients?companykey=${companykey}`
  const headers = { Authorization: `Bearer ${localStorage.getItem('token')}` }
  const table = document.querySelector('.BoardCard table').cloneNode(true)
  const markup = table.innerHTML
  table.innerHTML = ''
  document.querySelector('.BoardCard .TableArea').after(table)
  await painted()
  const start = performance.now()
  await window.DesktopBridge.apiRequest('get', address, undefined, headers, 30_000)
  table.innerHTML = markup
  await painted()
  const took = performance.now() - start
  table.remove()
  return took
}

/** Runs in the page: does something to the board and waits until other rows are painted. */
async function timeOfChange({ press, type }) {
  const table = document.querySelector('.BoardCard table')
  const before = table.textContent
  const changed = new Promise((done) => {
    const observer = new MutationObserver(() => table.textContent !== before && done(observer.disconnect()))
    observer.observe(table, { childList: true, characterData: true, subtree: true })
  })
  const field = document.querySelector('.BoardCard input[role=searchbox]')
  if (type !== undefined) {
    field.value = type
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  const start = performance.now()
  if (press) {
    const buttons = [...document.querySelectorAll('.BoardCard button')]
    buttons.find((button) => button.textContent.includes(press)).click()
  } else field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
  await changed
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return performance.now() - start
}

export async function benchClaimBoard() {
  const program = await startProgram({ records: 'large' })
  try {
    await program.signIn()
    const { page } = program
    const times = { first: [], bare: [], tab: [], sort: [], search: [] }
    for (let round = 0; round < ROUNDS; round++) {
      await program.open('/order')
      await page.evaluate(() => void setTimeout(() => location.reload()))
      await page.waitForTimeout(500)
      await page.locator('.OrderTableArea tbody tr').first().waitFor()
      await page.waitForTimeout(500)
      times.first.push(await page.evaluate(timeOfBoard, ROWS))
      await page.waitForTimeout(500)
      times.bare.push(await page.evaluate(bareTime))
      const change = (what) => page.evaluate(timeOfChange, what)
      times.tab.push(await change({ press: '청구 완료' }), await change({ press: '환자 수' }))
      times.sort.push(await change({ press: '환자명' }), await change({ press: '사용기간' }))
      times.search.push(await change({ type: '김' }), await change({ type: '' }))
    }
    const bare = median(times.bare)
    const quick = (name, took) => ({ name: `산소 청구: ${name}`, took: median(took), limit: QUICK_MS })
    return [
      {
        name: `산소 청구: 첫 화면, 서버 응답과 HTML만 ${Math.round(bare)}ms`,
        took: median(times.first),
        limit: 1.5 * bare,
      },
      quick('다른 탭', times.tab),
      quick('다른 정렬', times.sort),
      quick('검색', times.search),
    ]
  } finally {
    await program.close()
  }
}
