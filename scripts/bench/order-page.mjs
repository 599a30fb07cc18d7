// Order page: time to open it, longest task, time to type a letter, and memory that 200 openings leave behind.
import { measureLeak, median, startProgram } from './program.mjs'

const LINES = 50
const DOCUMENTS = 30

/** Runs in the page. Opens and closes the first order. Returns the milliseconds and the longest task of each opening. */
async function openAndClose(times) {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  async function until(find) {
    for (let tries = 0; tries < 600; tries++) {
      if (find()) return
      await painted()
    }
    throw new Error('The order does not open')
  }
  const shown = () => document.querySelector('.OrderModifyDiv')
  const measured = []
  for (let time = 0; time < times; time++) {
    const tasks = [0]
    const observer = new PerformanceObserver((list) =>
      tasks.push(...list.getEntries().map((one) => one.duration)),
    )
    observer.observe({ type: 'longtask' })
    const start = performance.now()
    document.querySelector('.OrderTableArea tbody tr td:nth-child(4)').click()
    await until(shown)
    // Taken before the extra frames below, so they can add to the longest task but not to the
    // opening time.
    const whole = performance.now() - start
    for (let frame = 0; frame < 4; frame++) await painted()
    observer.disconnect()
    measured.push({ whole, longest: Math.max(...tasks) })
    document.querySelector('.modal-overlay [title="닫기"]').click()
    // Waits until the order is gone, because `until(shown)` would otherwise accept the old one in
    // the next round.
    await until(() => !shown())
  }
  return measured
}

/** Runs in the page of an order. Opens and closes its claim form, and returns the longest task of each opening. */
async function openClaim(times) {
  const pause = (time) => new Promise((done) => setTimeout(done, time))
  const longest = []
  for (let time = 0; time < times; time++) {
    const tasks = [0]
    const observer = new PerformanceObserver((list) =>
      tasks.push(...list.getEntries().map((one) => one.duration)),
    )
    observer.observe({ type: 'longtask' })
    const buttons = [...document.querySelectorAll('.OrderModifyDiv button')]
    buttons.find(({ textContent }) => textContent.includes('청구 정보 입력')).click()
    while (!document.querySelector('.DiabetesFields')) await pause(20)
    // Half a second for work that follows the first fields. Only the length of tasks is measured,
    // so the pause itself does not change the result.
    await pause(500)
    observer.disconnect()
    longest.push(Math.max(...tasks))
    // The label limits the click to the claim form. The order below stays open, and the next round
    // needs its button.
    document.querySelector('[role=dialog][aria-label="청구 정보 입력"] [title="닫기"]').click()
    while (document.querySelector('.DiabetesFields')) await pause(20)
  }
  return longest
}

/** Runs in the page of an order. The baseline: sends the same requests and shows the same content as plain HTML. */
async function baselineTime(orderId) {
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  // Needs an open order. Its HTML is read before the clock starts, so turning the page into text
  // costs the baseline nothing.
  const markup = document.querySelector('.OrderModifyDiv').outerHTML
  const headers = { Authorization: `Bearer ${localStorage.getItem('token')}` }
  const api = `${window.corvantaSettings.serverOrigin}/api`
  const ask = (path) => window.DesktopBridge.apiRequest('get', `${api}/${path}`, undefined, headers, 30_000)
  await painted()
  const start = performance.now()
  // Both requests run at the same time, so answers after 30 and 50 ms cost about 50 ms, not 80.
  await Promise.all([ask(`orderDetail/${orderId}`), ask(`orderType/${orderId}`)])
  const copy = document.createElement('div')
  copy.innerHTML = markup
  document.body.append(copy)
  await painted()
  const took = performance.now() - start
  copy.remove()
  return took
}

/** Runs in the page. Milliseconds to type a letter into the customer's name. */
async function typeLetter() {
  const field = document.querySelector('.OrderUpClientArea input')
  const before = field.value
  const type = async (text) => {
    field.value = text
    // Setting `value` from a script fires no event, so the page learns of the new text only
    // through this one.
    field.dispatchEvent(new Event('input', { bubbles: true }))
    // Vue applies its updates in a microtask that the event has already queued, so they are done
    // when this line continues.
    await Promise.resolve()
    // Reading a size forces the layout at once. The time therefore covers the update and the
    // layout, but not the painting.
    document.body.getBoundingClientRect()
  }
  const start = performance.now()
  await type(`${before}가`)
  const took = performance.now() - start
  // Restores the name after the time was taken, so each round types into the same text.
  await type(before)
  return took
}

/** Creates an order with many lines and documents. */
async function placeOrder(program) {
  const { contentsList } = await program.ask('POST /getProducts', { page: 0 })
  // The server rejects devices that are rented out.
  const goods = contentsList.filter(({ target }) => target !== '대여')
  const products = Array.from({ length: LINES }, (_, at) => {
    const { num, price } = goods[at % goods.length]
    // Only a missing price becomes 1000. A price of 0 stays 0.
    return { id: num, quantity: 1, selected_target: '구입', buyprice: price ?? 1000 }
  })
  const { orderId } = await program.ask('POST /order', {
    name: '가나다',
    number: '5203142000001',
    rental_type: 'd',
    products,
  })
  for (let at = 0; at < DOCUMENTS; at++) {
    const body = new FormData()
    // One byte labelled as an image is enough, because the number of documents matters here and
    // not their content.
    body.set('images', new Blob(['x'], { type: 'image/png' }), `${at}.png`)
    await program.ask(`POST /orderImageUpload/${orderId}`, body)
  }
  return orderId
}

export async function benchOrderPage() {
  const program = await startProgram({ records: 'year' })
  try {
    // The order is created before the sign-in, so the list that opens after it can already show
    // the order.
    const orderId = await placeOrder(program)
    await program.signIn()
    const { page } = program
    // A locator searches again at each use, so it still finds the cell after the openings below.
    const cell = page.getByRole('row').filter({ hasText: '가나다' }).locator('td:nth-child(4)').first()
    await cell.waitFor()

    // Two openings to warm up, whose results are dropped.
    await page.evaluate(openAndClose, 2)
    const openings = await page.evaluate(openAndClose, 11)
    // The order stays open for the next three measurements: the baseline copies it, the letters go
    // into its field, and the claim form opens from its button.
    await cell.click()
    await page.locator('.OrderModifyDiv').waitFor()
    await page.waitForTimeout(500)
    const baseline = []
    for (let round = 0; round < 9; round++) baseline.push(await page.evaluate(baselineTime, orderId))
    const keys = []
    for (let round = 0; round < 15; round++) keys.push(await page.evaluate(typeLetter))
    // Drops the first opening, because the row is about opening the form again. The median is then
    // the middle one of five.
    const [, ...claims] = await page.evaluate(openClaim, 6)
    // The leak is measured with `openAndClose`, which starts from a closed order.
    await page.locator('.modal-overlay').getByTitle('닫기').click()
    await page.locator('.OrderModifyDiv').waitFor({ state: 'detached' })
    // Runs 50 openings twice and multiplies the growth between them by four, so 10 KB more after
    // the second 50 are reported as 40 KB.
    const grown = await measureLeak(page, (times) => page.evaluate(openAndClose, times))

    return [
      {
        name: `주문서 페이지 열기 (서버 응답과 HTML만 ${Math.round(median(baseline))}ms)`,
        took: median(openings.map(({ whole }) => whole)),
        limit: 1.5 * median(baseline),
      },
      { name: '그때 가장 긴 작업', took: median(openings.map(({ longest }) => longest)), limit: 50 },
      { name: `${LINES}개 품목의 주문서에서 한 글자 입력`, took: median(keys), limit: 1000 / 60 },
      { name: '당뇨 청구 정보를 다시 열 때 가장 긴 작업', took: median(claims), limit: 50 },
      { name: '주문서 페이지 200번 여닫은 뒤 늘어난 메모리 (KB)', took: grown, limit: 200 },
    ]
  } finally {
    await program.close()
  }
}
