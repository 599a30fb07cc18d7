// Order form: longest task while it opens, time to show a scanned product, and memory that 200 openings leave behind.
import { measureLeak, median, startProgram } from './program.mjs'

/**
 * One frame at 60 Hz, about 16.67 ms. As the limit for a scan it becomes 16.7 through `tenths`.
 */
const FRAME = 1000 / 60
const tenths = (time) => Math.round(time * 10) / 10

/** Runs in the page. Opens and closes the form, and returns the longest task of each opening. */
async function openAndClose(times) {
  // A timeout set inside a frame callback runs after that frame is rendered, so this resolves once
  // the frame is on screen.
  const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  async function until(find) {
    // Gives up after 600 frames, about ten seconds at 60 Hz, so a form that never appears ends in
    // an error and not in an endless wait.
    for (let tries = 0; tries < 600; tries++) {
      const found = find()
      if (found) return found
      await painted()
    }
    throw new Error('The order form does not open')
  }
  const form = () => document.querySelector('.OrderUpDiv')
  const longest = []
  for (let time = 0; time < times; time++) {
    // The browser reports only tasks of 50 ms or more. The zero gives an opening without such a
    // task the result 0, where `Math.max()` of nothing would be -Infinity.
    const tasks = [0]
    const observer = new PerformanceObserver((list) =>
      tasks.push(...list.getEntries().map((one) => one.duration)),
    )
    ;[...document.querySelectorAll('.OrderTableLeftButtons button')][0].click()
    const single = await until(() => document.querySelector('.choice'))
    // Observing starts once the choice is on the page, so the work of showing it stays out of the
    // result.
    observer.observe({ type: 'longtask' })
    single.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }))
    await until(form)
    // `disconnect` drops entries that were not delivered yet. The extra frames leave time for
    // them, and for work that follows the form's first appearance.
    for (let frame = 0; frame < 6; frame++) await painted()
    observer.disconnect()
    longest.push(Math.max(...tasks))
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
    // The old form must be gone, or the next round would take it for the new one.
    await until(() => !form())
  }
  return longest
}

/** Runs in the page. Scans a product. Milliseconds from the server's response to the new line in the form. */
async function scan(code) {
  const { parse } = JSON
  let answered = 0
  JSON.parse = (text, reviver) => {
    // The clock starts before the text is parsed, so parsing counts as the page's own time.
    if (String(text).includes(code)) answered = performance.now()
    return parse(text, reviver)
  }
  const table = document.querySelector('.OrderUpProductTable')
  const changed = new Promise((done) => {
    const observer = new MutationObserver(() => done(observer.disconnect()))
    // Starts before the keys are sent, so no change is missed. Every round scans the same barcode,
    // so changed text and attributes count as well as new rows.
    observer.observe(table, { childList: true, subtree: true, characterData: true, attributes: true })
  })
  for (const key of [...code, 'Enter']) {
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  }
  await changed
  // Puts the browser's own function back, or the next scan would wrap this wrapper.
  JSON.parse = parse
  return performance.now() - answered
}

/** Runs in the page. Barcode of a product in stock. */
async function someBarcode() {
  const headers = { Authorization: `Bearer ${localStorage.getItem('token')}` }
  const address = `${window.corvantaSettings.serverOrigin}/api/getAllProducts`
  const { data } = await window.DesktopBridge.apiRequest('get', address, undefined, headers, 30_000)
  const [{ products }] = data.data.b_productlist
  return products.find((item) => item.bcode && item.name1 !== '산소발생기').bcode
}

export async function benchOrderForm() {
  const program = await startProgram({ records: 'large' })
  try {
    await program.signIn()
    const { page } = program
    await page.locator('.OrderTableLeftButtons').waitFor()
    // A first opening whose result is dropped, so that one-time work does not count.
    await page.evaluate(openAndClose, 1)
    const longest = median(await page.evaluate(openAndClose, 15))

    const grown = await measureLeak(page, (times) => page.evaluate(openAndClose, times))

    await page.getByRole('button', { name: '주문서 입력' }).click()
    await page.getByText('단건 입력').dblclick()
    await page.getByRole('button', { name: '스캔 OFF' }).click()
    const bcode = await page.evaluate(someBarcode)
    const scans = []
    for (let round = 0; round < 25; round++) scans.push(await page.evaluate(scan, bcode))

    return [
      { name: '주문서 다시 열기: 가장 긴 작업', took: Math.round(longest), limit: 50 },
      {
        name: '바코드 스캔: 서버 응답부터 품목 표시까지',
        took: Math.round(median(scans) * 10) / 10,
        limit: tenths(FRAME),
      },
      { name: '주문서 200번 여닫은 뒤 늘어난 메모리 (KB)', took: Math.round(grown), limit: 200 },
    ]
  } finally {
    await program.close()
  }
}
