// The oxygen claim board in a large company: its first rows against the bare cost, which is the server's answer and the
// same rows as plain HTML, and how soon another tab, order or search shows.
import { median, startProgram } from './program.mjs'

const ROUNDS = 7
const ROWS = '.BoardCard tbody tr'
const QUICK_MS = 100

/** Runs in the page: opens the board and waits until its rows are painted; answers the milliseconds. */
async function timeOfBoard({ route, rows }) {
  const start = performance.now()
  location.hash = route
  while (!document.querySelector(rows)) await new Promise((next) => requestAnimationFrame(next))
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  return performance.now() - start
}

/** Runs in the page: asks for the same records once more, and writes the rows in sight as text. */
async function bareTime({ method, path, params }) {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const { companykey } = JSON.parse(localStorage.getItem('userInfo'))
  const address = `${window.corvantaSettings.serverOrigin}/api/${path}?companykey=${companykey}`
  const body = params && { params: { ...params, companykey } }
  const headers = { Authorization: `Bearer ${localStorage.getItem('token')}` }
  const table = document.querySelector('.BoardCard table').cloneNode(true)
  const markup = table.innerHTML
  table.innerHTML = ''
  document.querySelector('.BoardCard .TableArea').after(table)
  await painted()
  const start = performance.now()
  await window.DesktopBridge.apiRequest(method, address, body, headers, 30_000)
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

/** `changes` names what is done to the board, each there and back. */
export async function measureBoard({ name, route, bare: asked, changes }) {
  const program = await startProgram({ records: 'large' })
  try {
    await program.signIn()
    const { page } = program
    const [first, bare] = [[], []]
    const times = changes.map(({ name }) => ({ name, took: [] }))
    for (let round = 0; round < ROUNDS; round++) {
      await program.open('/order')
      await page.evaluate(() => void setTimeout(() => location.reload()))
      await page.waitForTimeout(500)
      await page.locator('.OrderTableArea tbody tr').first().waitFor()
      await page.waitForTimeout(500)
      first.push(await page.evaluate(timeOfBoard, { route, rows: ROWS }))
      await page.waitForTimeout(500)
      bare.push(await page.evaluate(bareTime, asked))
      for (const [index, { there, back }] of changes.entries())
        for (const what of [there, back]) times[index].took.push(await page.evaluate(timeOfChange, what))
    }
    const least = median(bare)
    return [
      {
        name: `${name}: 첫 화면, 서버 응답과 HTML만 ${Math.round(least)}ms`,
        took: median(first),
        limit: 1.5 * least,
      },
      ...times.map((time) => ({
        name: `${name}: ${time.name}`,
        took: median(time.took),
        limit: QUICK_MS,
      })),
    ]
  } finally {
    await program.close()
  }
}

export const benchClaimBoard = () =>
  measureBoard({
    name: '산소 청구',
    route: '/claim',
    bare: { method: 'get', path: 'getAllOxygenPatients' },
    changes: [
      { name: '다른 탭', there: { press: '청구 완료' }, back: { press: '환자 수' } },
      { name: '다른 정렬', there: { press: '환자명' }, back: { press: '사용기간' } },
      { name: '검색', there: { type: '김' }, back: { type: '' } },
    ],
  })
