// The inventory page of a company with 10,000 items: its first rows against the bare cost, which is the server's answer and
// the same page as plain HTML; and another tab and another chip.
import { median, startProgram } from './program.mjs'

const ROUNDS = 7
const ITEMS = 10_000

/** Fills the store with diabetes consumables, a hundred models of each name. */
async function addItems(program) {
  for (let from = 0; from < ITEMS; from += 1000) {
    const products = Array.from({ length: 1000 }, (_, index) => ({
      productName: `품목 ${String(Math.floor((from + index) / 100)).padStart(3, '0')}`,
      productCode: `P${from + index}`,
      modelName: `M-${from + index}`,
      categoryName: '소모품',
      quantity: 5,
      price: '1000',
    }))
    await program.ask('POST /registerDiabetesNhisProducts', { products })
  }
}

/** Runs in the page: leads to the stock and waits until its rows are painted; answers the milliseconds. */
async function timeOfOpening() {
  const start = performance.now()
  location.hash = '/productlist'
  while (!document.querySelector('.StockTable tbody tr[data-row]') && performance.now() - start < 10_000)
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return performance.now() - start
}

/** Runs in the page: asks for the rows in sight once more, and writes the page as text into its place. */
async function bareTime() {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const address = `${window.corvantaSettings.serverOrigin}/api/getProducts`
  const headers = { Authorization: `Bearer ${localStorage.getItem('token')}` }
  const content = document.querySelector('.MainContent')
  const markup = content.outerHTML
  content.style.display = 'none'
  await painted()
  const start = performance.now()
  const wanted = { page: 1, search: '', stockSt: 0, status: '', category: '', subcategory: '' }
  await window.DesktopBridge.apiRequest('post', address, wanted, headers, 30_000)
  const copy = document.createElement('div')
  content.after(copy)
  copy.outerHTML = markup
  await painted()
  const took = performance.now() - start
  content.nextElementSibling.remove()
  content.style.display = ''
  return took
}

/** Runs in the page: presses a tab or a chip and waits until other rows are painted; answers the milliseconds. */
async function timeOfPress(name) {
  const table = document.querySelector('.StockTable')
  const before = table.textContent
  const start = performance.now()
  const buttons = [...document.querySelectorAll('.FilterBlock button')]
  buttons.find((button) => button.textContent.trim() === name).click()
  while (table.textContent === before || table.querySelector('[aria-busy="true"]')) {
    if (performance.now() - start > 5000) throw new Error('The rows stay as they were')
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  }
  return performance.now() - start
}

/** Answers a row for each way of looking: what was measured, the milliseconds it took, and the most it may take. */
export async function benchStock() {
  const program = await startProgram({ records: 'year' })
  try {
    const { page } = program
    await addItems(program)
    const times = { first: [], bare: [], tab: [], chip: [] }
    for (let round = 0; round < ROUNDS; round++) {
      // Whoever signs in begins with new pages.
      if (round) await page.getByRole('button', { name: '로그아웃' }).click()
      await program.signIn()
      await page.locator('.OrderTableArea tbody tr').first().waitFor()
      await page.waitForTimeout(1000)
      times.first.push(await page.evaluate(timeOfOpening))
      await page.waitForTimeout(500)
      times.bare.push(await page.evaluate(bareTime))
      await page.waitForTimeout(500)
      times.chip.push(await page.evaluate(timeOfPress, '위생용품'))
      await page.waitForTimeout(500)
      times.tab.push(await page.evaluate(timeOfPress, '당뇨용품'))
      await page.waitForTimeout(500)
    }
    const bare = median(times.bare)
    return [
      {
        name: `재고 ${ITEMS.toLocaleString()}개: 첫 화면, 서버 응답과 HTML만 ${Math.round(bare)}ms`,
        took: median(times.first),
        limit: 1.5 * bare,
      },
      { name: '재고: 다른 탭', took: median(times.tab), limit: 100 },
      { name: '재고: 다른 카테고리', took: median(times.chip), limit: 100 },
    ]
  } finally {
    await program.close()
  }
}
