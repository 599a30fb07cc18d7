// The care dashboard of a large company: the first rows of all its lists against the bare cost, which is the server's
// answers and the same rows as plain HTML, and how soon a list is sorted, searched and turned to its next page.
import { median, startProgram } from './program.mjs'

const ROUNDS = 7
const QUICK_MS = 100

/** Runs in the page: leads to the dashboard and waits until every list has its rows. */
async function timeOfOpening() {
  const start = performance.now()
  location.hash = '/claim/dashboard'
  const isThere = () => {
    const cards = [...document.querySelectorAll('.CareCard')]
    return cards.length === 8 && cards.every((card) => card.querySelector('[data-row]'))
  }
  while (!isThere() && performance.now() - start < 20_000)
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return performance.now() - start
}

/** Runs in the page: asks for all lists once more, and writes the rows in sight into a page of the same look. */
async function bareTime(paths) {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const { companykey } = JSON.parse(localStorage.getItem('userInfo'))
  const headers = { Authorization: `Bearer ${localStorage.getItem('token')}` }
  const ask = (path) => {
    const address = `${window.corvantaSettings.serverOrigin}/api/${path}?search=&companykey=${companykey}`
    return window.DesktopBridge.apiRequest('get', address, undefined, headers, 30_000)
  }
  const grid = document.querySelector('.CardGrid')
  const markup = grid.outerHTML
  grid.style.display = 'none'
  await painted()
  const start = performance.now()
  await Promise.all(paths.map(ask))
  const copy = document.createElement('div')
  grid.after(copy)
  copy.outerHTML = markup
  await painted()
  const took = performance.now() - start
  grid.nextElementSibling.remove()
  grid.style.display = ''
  return took
}

/** Runs in the page: does something to a list and waits until its new rows are painted. */
async function timeOfChange({ card: title, press, type }) {
  const card = [...document.querySelectorAll('.CareCard')].find((one) =>
    one.querySelector('h2').textContent.includes(title),
  )
  const rows = card.querySelector('table')
  const before = rows.textContent
  const changed = new Promise((done, fail) => {
    const observer = new MutationObserver(() => rows.textContent !== before && done(observer.disconnect()))
    observer.observe(rows, { childList: true, characterData: true, subtree: true })
    setTimeout(fail, 5000, new Error('The rows stay as they were'))
  })
  const field = card.querySelector('input[role=searchbox]')
  if (type !== undefined) {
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

const PATHS = [
  'getOxygenList',
  'getTerminatedOxygenList',
  'getInspectionList',
  'getRetrievalInspections',
  'getElectricDiscounts',
  'getBasicRecipients',
]
const CHANGES = [
  { name: '검색', card: '고객명단', type: '김' },
  { name: '다음 페이지', card: '제품현황', press: '[aria-label="다음 페이지"]' },
  { name: '정렬', card: '점검대상', press: '[title="클릭하여 성명 정렬"]' },
]

export async function benchCareDashboard() {
  const program = await startProgram({ records: 'large' })
  try {
    const { page } = program
    const [opened, bare] = [[], []]
    const times = CHANGES.map(() => [])
    for (let round = 0; round < ROUNDS; round++) {
      // Whoever signs in begins with new pages.
      if (round) await page.getByRole('button', { name: '로그아웃' }).click()
      await program.signIn()
      await page.locator('.OrderTableArea tbody tr').first().waitFor()
      await page.waitForTimeout(2500)
      opened.push(await page.evaluate(timeOfOpening))
      await page.waitForTimeout(400)
      bare.push(await page.evaluate(bareTime, PATHS))
      for (const [index, change] of CHANGES.entries()) {
        await page.waitForTimeout(300)
        times[index].push(await page.evaluate(timeOfChange, change))
      }
    }
    const least = median(bare)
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
