// Inventory page with 10,000 items: time until the first rows are painted, and after a change of tab or category.
import { baselineTime, median, signInAgain, startProgram, timeOfRows } from './program.mjs'

const ROUNDS = 15
const ITEMS = 10_000
const FIRST_PAGE = { page: 1, search: '', stockSt: 0, status: '', category: '', subcategory: '' }

/** Adds diabetes supplies, a hundred models of each product name. */
async function addItems(program) {
  // Ten requests of 1000 products each, with codes from P0 to P9999.
  for (let from = 0; from < ITEMS; from += 1000) {
    // In the batch from 3000, index 250 is item 3250: 3250 / 100 rounds down to 32, so its name
    // ends in 032 and its code is P3250.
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

/** Runs in the page. Milliseconds from pressing a tab or category until its rows are painted. */
async function timeOfPress(name) {
  const table = document.querySelector('.StockTable')
  // The old text is how the loop recognises the old rows, so the press must change the table's
  // text. A press that leaves it the same ends in the error after five seconds.
  const before = table.textContent
  const start = performance.now()
  const buttons = [...document.querySelectorAll('.FilterBlock button')]
  buttons.find((button) => button.textContent.trim() === name).click()
  // Changed text alone doesn't end the wait, because the table may still have a part marked as
  // busy.
  while (table.textContent === before || table.querySelector('[aria-busy="true"]')) {
    if (performance.now() - start > 5000) throw new Error('The rows stay as they were')
    // The timer set in the frame callback fires after that frame, so the next check and the final
    // time come after painting.
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  }
  return performance.now() - start
}

export async function benchStock() {
  const program = await startProgram({ records: 'year' })
  try {
    const { page } = program
    await addItems(program)
    const times = { first: [], baseline: [], tab: [], chip: [] }
    for (let round = 0; round < ROUNDS; round++) {
      await signInAgain(program)
      times.first.push(
        await page.evaluate(timeOfRows, { to: '/productlist', rows: '.StockTable tr[data-row]' }),
      )
      // The pause keeps work left over from one measurement out of the next.
      await page.waitForTimeout(500)
      times.baseline.push(
        await page.evaluate(baselineTime, { asked: [['post', '/getProducts', FIRST_PAGE]] }),
      )
      await page.waitForTimeout(500)
      // Both presses start from the rows that the step before left, so their order matters.
      times.chip.push(await page.evaluate(timeOfPress, '위생용품'))
      await page.waitForTimeout(500)
      times.tab.push(await page.evaluate(timeOfPress, '당뇨용품'))
      await page.waitForTimeout(500)
    }
    const baseline = median(times.baseline)
    return [
      {
        name: `재고 ${ITEMS.toLocaleString()}개: 첫 화면, 서버 응답과 HTML만 ${Math.round(baseline)}ms`,
        took: median(times.first),
        limit: 1.5 * baseline,
      },
      { name: '재고: 다른 탭', took: median(times.tab), limit: 100 },
      { name: '재고: 다른 카테고리', took: median(times.chip), limit: 100 },
    ]
  } finally {
    await program.close()
  }
}
