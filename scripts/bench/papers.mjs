// Time to save a contract as PDF, compared with the browser's own printing, and the longest task of the page.
import { load } from '../load.mjs'
import { median, startProgram } from './program.mjs'

/** Runs in the page with an open contract. Saves it, and returns the milliseconds and the longest task. */
async function savePaper() {
  const pause = (time) => new Promise((done) => setTimeout(done, time))
  const message = () => document.querySelector('.MessageDialog')
  while (message()) await pause(50)
  // As between two real documents, the host has time to prepare the next window.
  await pause(1000)
  const tasks = [0]
  const observer = new PerformanceObserver((list) =>
    tasks.push(...list.getEntries().map((one) => one.duration)),
  )
  observer.observe({ type: 'longtask' })
  const start = performance.now()
  const buttons = [...document.querySelectorAll('.modal-content button')]
  buttons.find(({ textContent }) => textContent.includes('PDF 다운로드')).click()
  while (!message()) await pause(4)
  const whole = performance.now() - start
  observer.disconnect()
  return { whole, longest: Math.max(...tasks) }
}

/** Runs in the page. HTML of the contract with all styles of the page. */
function plainSheet() {
  const rules = [...document.styleSheets].flatMap(({ cssRules }) => [...cssRules])
  const styles = rules.filter((rule) => rule instanceof CSSStyleRule).map(({ cssText }) => cssText)
  return `<!doctype html><style>${styles.join('\n')}</style>${document.querySelector('.Quarters').outerHTML}`
}

export async function benchPapers() {
  const program = await startProgram({ records: 'year' })
  try {
    await program.signIn()
    const { page } = program
    await page.getByRole('row').filter({ hasText: '산소발생기' }).locator('td:nth-child(4)').first().click()
    await page.getByRole('button', { name: '청구 서류 출력' }).click()
    await page.locator('.Quarters').waitFor()
    await page.evaluate(savePaper)
    const saved = []
    for (let round = 0; round < 9; round++) saved.push(await page.evaluate(savePaper))
    const { measureOwn } = await load('main/documents/testing/measure-pdf.ts')
    const own = await measureOwn(await page.evaluate(plainSheet), 9)
    return [
      {
        name: `계약서를 PDF로 저장 (브라우저만 ${Math.round(own)}ms)`,
        took: median(saved.map(({ whole }) => whole)),
        limit: 1.5 * own,
      },
      { name: '그때 가장 긴 작업', took: median(saved.map(({ longest }) => longest)), limit: 50 },
    ]
  } finally {
    await program.close()
  }
}
