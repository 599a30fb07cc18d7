// The rental page in a company with 20,000 orders, over 5,000 of them rentals: its first rows, and a changed month, state
// and search, each against the bare cost: the server's answers to the same questions and the rows as plain HTML.
import { bareTime, median, signInAnew, startProgram, timeOfRows } from './program.mjs'

const ROUNDS = 7
const OPENING = { to: '/rental', rows: '.RentalCard:has(tbody tr)', count: 4 }

/** Runs in the page: does something to the first list and waits until its new rows are painted; answers the milliseconds. */
async function timeOfChange({ press, option }) {
  const card = document.querySelector('.RentalCard')
  // The newest rentals may be the same; their number is not.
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

/** The questions that the four lists ask for the days in sight. */
async function bareOf(page) {
  const [startDate, endDate] = await page
    .locator('.GridContainer .DateRange input')
    .evaluateAll((fields) => fields.map(({ value }) => value))
  const asked = ['basic', 'oxygen', 'assistance', 'diabetes'].map((type) => {
    const params = { type, rentalSearch: '', startDate, endDate, page: 1, contentsSize: 10 }
    return ['post', '/getRentalList', { params }]
  })
  return { asked, atOnce: true, content: '.GridContainer' }
}

/** Answers a row for each way of looking: what was measured, the milliseconds it took, and the most it may take. */
export async function benchRentals() {
  const program = await startProgram({ records: 'large' })
  try {
    const { page } = program
    const times = { first: [], bare: [], month: [], state: [] }
    for (let round = 0; round < ROUNDS; round++) {
      await signInAnew(program)
      times.first.push(await page.evaluate(timeOfRows, OPENING))
      await page.waitForTimeout(400)
      times.bare.push(await page.evaluate(bareTime, await bareOf(page)))
      await page.waitForTimeout(400)
      times.month.push(await page.evaluate(timeOfChange, { press: '전월' }))
      await page.waitForTimeout(400)
      times.state.push(await page.evaluate(timeOfChange, { option: '회수완료' }))
    }
    const bare = median(times.bare)
    return [
      {
        name: `대여 목록 넷: 첫 화면, 서버 응답과 HTML만 ${Math.round(bare)}ms`,
        took: median(times.first),
        limit: 1.5 * bare,
      },
      { name: '대여 목록: 다른 기간', took: median(times.month), limit: 100 },
      { name: '대여 목록: 다른 상태', took: median(times.state), limit: 100 },
    ]
  } finally {
    await program.close()
  }
}
