// Virtual accounts, 10,000 in this month: time until the first rows are painted, and after a change of the status filter.
import { baselineTime, median, signInAgain, startProgram, timeOfRows } from './program.mjs'

const ROUNDS = 7
const ACCOUNTS = 10_000

async function sendAccounts(program) {
  // The index makes each account distinct: 7 gives the mobile number `01000000007` and the amount
  // 1007.
  const send = (index) =>
    program.ask('POST /virtualaccount/create', {
      cusnm: `고객${index}`,
      mobile: `010${String(index).padStart(8, '0')}`,
      vano: `7900${index}`,
      payitemnm: '기타',
      payamt: 1000 + index,
    })
  // Sends 200 groups of 50, each after the one before is answered, so at most 50 requests are open
  // at once.
  for (let from = 0; from < ACCOUNTS; from += 50)
    await Promise.all(Array.from({ length: 50 }, (_, index) => send(from + index)))
}

/** Runs in the page. Milliseconds from choosing a status until its rows are painted. */
async function timeOfState(name) {
  const table = document.querySelector('.AccountTable')
  const before = table.textContent
  const start = performance.now()
  ;[...table.querySelectorAll('button')].find((button) => button.textContent.trim() === name).click()
  // A timer set inside an animation frame fires after that frame is painted, so the time includes
  // painting. The text must differ from before; a status that shows the same rows would end in the
  // error.
  while (table.textContent === before) {
    if (performance.now() - start > 5000) throw new Error('The rows stay as they were')
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  }
  return performance.now() - start
}

export async function benchAccounts() {
  const program = await startProgram({ records: 'year' })
  try {
    const { page } = program
    await sendAccounts(program)
    const times = { first: [], baseline: [], state: [] }
    for (let round = 0; round < ROUNDS; round++) {
      await signInAgain(program)
      times.first.push(
        await page.evaluate(timeOfRows, { to: '/account', rows: '.AccountTable tr[data-row]' }),
      )
      await page.waitForTimeout(1000)
      // Takes the dates that the page itself shows, so the baseline asks for the same period as
      // the measured list.
      const [sdate, edate] = await page
        .locator('.DateRange input')
        .evaluateAll((fields) => fields.map(({ value }) => value))
      const wanted = { search: '', sdate, edate, status: '전체' }
      times.baseline.push(
        await page.evaluate(baselineTime, { asked: [['post', '/virtualaccount/getlist', wanted]] }),
      )
      await page.waitForTimeout(500)
      times.state.push(await page.evaluate(timeOfState, '등록실패'))
    }
    const baseline = median(times.baseline)
    // The first limit follows the baseline: a median of 200 ms allows 300 ms. The fixed 100 ms of
    // the second is just outside the range to which `bench.mjs` adds a frame.
    return [
      {
        name: `가상계좌 ${ACCOUNTS.toLocaleString()}개: 첫 화면, 서버 응답과 HTML만 ${Math.round(baseline)}ms`,
        took: median(times.first),
        limit: 1.5 * baseline,
      },
      { name: '가상계좌: 다른 입금여부', took: median(times.state), limit: 100 },
    ]
  } finally {
    await program.close()
  }
}
