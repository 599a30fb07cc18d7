// Care dashboard of a large company: time until all lists are painted, and to sort, search and page a list.
import { baselineTime, median, signInAgain, startProgram, timeOfRows } from './program.mjs'

const ROUNDS = 7
const QUICK_MS = 100

/** Runs in the page. Milliseconds from a click or search until the list's new rows are painted. */
async function timeOfChange({ card: title, press, type }) {
  const card = [...document.querySelectorAll('.CareCard')].find((one) =>
    one.querySelector('h2').textContent.includes(title),
  )
  const rows = card.querySelector('table')
  const before = rows.textContent
  // Watches before anything is changed, so no update is missed. Mutations that leave the text as
  // it was don't count, and after 5 seconds the wait fails; once `done` has run, that late `fail`
  // has no effect.
  const changed = new Promise((done, fail) => {
    const observer = new MutationObserver(() => rows.textContent !== before && done(observer.disconnect()))
    observer.observe(rows, { childList: true, characterData: true, subtree: true })
    setTimeout(fail, 5000, new Error('The rows stay as they were'))
  })
  const field = card.querySelector('input[role=searchbox]')
  if (type !== undefined) {
    // Typed before the clock starts, with an `input` event so that the page notices the value.
    // Only the search started by Enter is timed.
    field.value = type
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  const start = performance.now()
  if (press) card.querySelector(press).click()
  else field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
  await changed
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return performance.now() - start
}

/**
 * The selector matches only cards that already contain a row, and eight of them are asked for, so
 * an empty card can't end the measurement early.
 */
const OPENING = { to: '/claim/dashboard', rows: '.CareCard:has([data-row])', count: 8 }
const LISTS = [
  'getOxygenList',
  'getTerminatedOxygenList',
  'getInspectionList',
  'getRetrievalInspections',
  'getElectricDiscounts',
  'getBasicRecipients',
]
/**
 * The raw cost of the same view: the lists are requested together, without the page's own work on
 * them.
 */
const BASELINE = {
  asked: LISTS.map((list) => ['get', `/${list}?search=`]),
  atOnce: true,
  content: '.CardGrid',
}
const CHANGES = [
  { name: '검색', card: '고객명단', type: '김' },
  { name: '다음 페이지', card: '제품현황', press: '[aria-label="다음 페이지"]' },
  { name: '정렬', card: '점검대상', press: '[title="클릭하여 성명 정렬"]' },
]

export async function benchCareDashboard() {
  const program = await startProgram({ records: 'large' })
  try {
    const { page } = program
    const [opened, baseline] = [[], []]
    const times = CHANGES.map(() => [])
    for (let round = 0; round < ROUNDS; round++) {
      await signInAgain(program)
      await page.waitForTimeout(1500)
      opened.push(await page.evaluate(timeOfRows, OPENING))
      await page.waitForTimeout(400)
      baseline.push(await page.evaluate(baselineTime, BASELINE))
      // The changes run one after another in the same page. Each uses a different card, so a
      // search in one doesn't alter the rows from which the next starts.
      for (const [index, change] of CHANGES.entries()) {
        await page.waitForTimeout(300)
        times[index].push(await page.evaluate(timeOfChange, change))
      }
    }
    // A median of 300 ms allows 450 ms for the first view, so the limit moves with the speed of
    // the machine and server. The three changes have a fixed limit instead.
    const least = median(baseline)
    return [
      {
        name: `산소 일정 여덟 목록: 첫 화면, 서버 응답과 HTML만 ${Math.round(least)}ms`,
        took: median(opened),
        limit: 1.5 * least,
      },
      ...CHANGES.map(({ name }, index) => ({
        name: `산소 일정 목록: ${name}`,
        took: median(times[index]),
        limit: QUICK_MS,
      })),
    ]
  } finally {
    await program.close()
  }
}
