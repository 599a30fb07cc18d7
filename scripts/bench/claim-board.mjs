// Claim board of a large company: time until the first rows are painted, and after a change of tab, order or search.
import { median, startProgram } from './program.mjs'

const ROUNDS = 5
const QUICK_MS = 100

/** Runs in the page. Milliseconds until the board's first rows are painted, and until they show the state of their claims. */
async function timesOfBoard(route) {
  const frame = () => new Promise((next) => requestAnimationFrame(next))
  const painted = () => new Promise((done) => setTimeout(done))
  const rows = () => [...document.querySelectorAll('.BoardCard tbody tr')]
  const start = performance.now()
  openPage(route)
  while (!rows().length) await frame()
  await painted()
  const first = performance.now() - start
  while (rows().some((row) => row.textContent.includes('확인 중'))) await frame()
  await painted()
  return { first, whole: performance.now() - start }
}

/** Runs in the page. The baseline: requests the same records and shows the same rows as plain HTML. */
async function baselineTime({ method, path, params, claims }) {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const { companykey } = JSON.parse(localStorage.getItem('userInfo'))
  const headers = { Authorization: `Bearer ${localStorage.getItem('token')}` }
  const ask = (method, path, body) => {
    const address = `${window.corvantaSettings.serverOrigin}/api/${path}?companykey=${companykey}`
    return window.DesktopBridge.apiRequest(method, address, body, headers, 30_000)
  }
  const table = document.querySelector('.BoardCard table').cloneNode(true)
  const markup = table.innerHTML
  table.innerHTML = ''
  document.querySelector('.BoardCard .TableArea').after(table)
  await painted()
  const start = performance.now()
  const { data } = await ask(method, path, params && { params: { ...params, companykey } })
  const answered = performance.now() - start
  if (claims) await Promise.all(data.rentals.slice(0, 10).map(({ num }) => ask('get', `${claims}/${num}`)))
  const drawing = performance.now()
  table.innerHTML = markup
  await painted()
  const end = performance.now()
  table.remove()
  return { first: answered + end - drawing, whole: end - start }
}

/** Runs in the page. Milliseconds from pressing a button (by text or title) or searching until the change is painted. */
async function timeOfChange({ press, title, type, where = '.BoardCard table' }) {
  const place = document.querySelector(where)
  const before = place.textContent
  const changed = new Promise((done) => {
    const observer = new MutationObserver(() => place.textContent !== before && done(observer.disconnect()))
    observer.observe(place, { childList: true, characterData: true, subtree: true })
  })
  const field = document.querySelector('.BoardCard input[role=searchbox]')
  if (type !== undefined) {
    field.value = type
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  const start = performance.now()
  if (title) document.querySelector(`[title="${title}"]`).click()
  else if (press) {
    const buttons = [...document.querySelectorAll('.BoardCard button')]
    buttons.find((button) => button.textContent.includes(press)).click()
  } else field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
  await changed
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return performance.now() - start
}

/** Baseline requests of boards that load the claims of each order separately. */
export const firstOrders = (type, claims) => ({
  method: 'post',
  path: 'getRentalList',
  claims,
  params: { type, page: 1, contentsSize: 100, startDate: '2000-01-01', endDate: '2099-12-31' },
})

/**
 * Each of `changes` is measured in both directions, `there` and `back`. `needsClaims`: the board lists an order only when its
 * claims are known, so there is no earlier first page.
 */
export async function measureBoard({ name, route, baseline: asked, needsClaims = false, changes }) {
  const program = await startProgram({ records: 'large' })
  try {
    await program.signIn()
    const { page } = program
    const [opened, baseline] = [[], []]
    const times = changes.map(({ name }) => ({ name, took: [] }))
    for (let round = 0; round < ROUNDS; round++) {
      await program.open('/order')
      await page.evaluate(() => void setTimeout(() => location.reload()))
      await page.waitForTimeout(500)
      await page.locator('.OrderTableArea tbody tr').first().waitFor()
      // Time a user needs to open the menu.
      await page.waitForTimeout(2500)
      opened.push(await page.evaluate(timesOfBoard, route))
      await page.waitForTimeout(500)
      for (const [index, { there, back }] of changes.entries())
        for (const what of [there, back]) times[index].took.push(await page.evaluate(timeOfChange, what))
      // The baseline must not include the board's own requests.
      await page.waitForFunction(
        () => !document.querySelector('.GuideLine')?.textContent.includes('확인하고 있습니다'),
        null,
        { timeout: 60_000 },
      )
      // The same pause as before the board, because an idle server responds more slowly.
      await page.waitForTimeout(2500)
      baseline.push(await page.evaluate(baselineTime, asked))
    }
    const first = (what, key) => {
      const least = median(baseline.map((time) => time[key]))
      return {
        name: `${name}: ${what}, 서버 응답과 HTML만 ${Math.round(least)}ms`,
        took: median(opened.map((time) => time[key])),
        limit: 1.5 * least,
      }
    }
    return [
      ...(needsClaims ? [] : [first('첫 화면', 'first')]),
      ...(asked.claims ? [first('청구 상태까지', 'whole')] : []),
      ...times.map((time) => ({ name: `${name}: ${time.name}`, took: median(time.took), limit: QUICK_MS })),
    ]
  } finally {
    await program.close()
  }
}

export const benchClaimBoard = () =>
  measureBoard({
    name: '산소 청구',
    route: '/claim',
    baseline: { method: 'get', path: 'getAllOxygenPatients' },
    changes: [
      { name: '다른 탭', there: { press: '청구 완료' }, back: { press: '환자 수' } },
      { name: '다른 정렬', there: { press: '환자명' }, back: { press: '사용기간' } },
      { name: '검색', there: { type: '김' }, back: { type: '' } },
    ],
  })
