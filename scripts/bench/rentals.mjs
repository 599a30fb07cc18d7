// Rental page with 20,000 orders, over 5,000 of them rentals: time until the first rows are painted, and after a change of
// month or status.
import { baselineTime, median, signInAgain, startProgram, timeOfRows } from './program.mjs'

const ROUNDS = 7
const OPENING = { to: '/rental', rows: '.RentalCard:has(tbody tr)', count: 4 }

/** Runs in the page. Milliseconds from a change of month or status until the first list's new rows are painted. */
async function timeOfChange({ press, option }) {
  const card = document.querySelector('.RentalCard')
  // The first rows may stay the same, but the total changes.
  const before = card.textContent
  const changed = new Promise((done) => {
    const observer = new MutationObserver(() => {
      if (card.textContent !== before && !card.querySelector('[aria-busy="true"]'))
        done(observer.disconnect())
    })
    observer.observe(card, { childList: true, characterData: true, subtree: true, attributes: true })
  })
  const start = performance.now()
  if (press) [...card.querySelectorAll('button')].find((one) => one.textContent.trim() === press).click()
  else {
    const select = card.querySelector('select')
    select.value = [...select.options].find((one) => one.text === option).value
    select.dispatchEvent(new Event('change', { bubbles: true }))
  }
  const late = new Promise((_, fail) => setTimeout(fail, 5000, new Error('The rows stay as they were')))
  await Promise.race([changed, late])
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return performance.now() - start
}

/** The requests of the four lists for the selected period. */
async function baselineRequests(page) {
  const [startDate, endDate] = await page
    .locator('.GridContainer .DateRange input')
    .evaluateAll((fields) => fields.map(({ value }) => value))
  const asked = ['basic', 'oxygen', 'assistance', 'diabetes'].map((type) => {
    const params = { type, rentalSearch: '', startDate, endDate, page: 1, contentsSize: 10 }
    return ['post', '/getRentalList', { params }]
  })
  return { asked, atOnce: true, content: '.GridContainer' }
}

export async function benchRentals() {
  const program = await startProgram({ records: 'large' })
  try {
    const { page } = program
    const times = { first: [], baseline: [], month: [], state: [] }
    for (let round = 0; round < ROUNDS; round++) {
      await signInAgain(program)
      times.first.push(await page.evaluate(timeOfRows, OPENING))
      await page.waitForTimeout(400)
      times.baseline.push(await page.evaluate(baselineTime, await baselineRequests(page)))
      await page.waitForTimeout(400)
      times.month.push(await page.evaluate(timeOfChange, { press: '전월' }))
      await page.waitForTimeout(400)
      times.state.push(await page.evaluate(timeOfChange, { option: '회수완료' }))
    }
    const baseline = median(times.baseline)
    return [
      {
        name: `대여 목록 넷: 첫 화면, 서버 응답과 HTML만 ${Math.round(baseline)}ms`,
        took: median(times.first),
        limit: 1.5 * baseline,
      },
      { name: '대여 목록: 다른 기간', took: median(times.month), limit: 100 },
      { name: '대여 목록: 다른 상태', took: median(times.state), limit: 100 },
    ]
  } finally {
    await program.close()
  }
}
