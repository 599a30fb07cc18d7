import { setTimeout as pause } from 'node:timers/promises'
import { closeHiddenWindows, inHiddenWindow } from '../hidden-window'
import { loadPrintHtml } from '../load-html'
import { htmlToPdf } from '../pdf'

const ROWS = '<tr><td>산소발생기 대여</td><td>1</td><td>120,000원</td></tr>'.repeat(20)
const DOCUMENT = `<!doctype html><body style="font-family:sans-serif"><h1>견적서</h1><table>${ROWS}</table>`

async function timed(work: () => Promise<unknown>) {
  const start = performance.now()
  await work()
  return performance.now() - start
}
const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]

/** Milliseconds for a one-page PDF, and for the browser's own call on a loaded page. */
export async function measurePdf(runs = 15) {
  const [took, own]: number[][] = [[], []]
  // As between two real documents, the host has time to prepare the next window.
  const breathe = () => pause(1000)
  await htmlToPdf(DOCUMENT)
  for (let run = 0; run < runs; run++) {
    await breathe()
    took.push(await timed(() => htmlToPdf(DOCUMENT)))
    await breathe()
    await inHiddenWindow(async (page) => {
      await loadPrintHtml(page, DOCUMENT)
      own.push(await timed(() => page.pdf({ format: 'A4', printBackground: true })))
    })
  }
  await closeHiddenWindows()
  return { took: median(took), own: median(own) }
}

/** Milliseconds the browser itself needs to print a loaded document. */
export async function measureOwn(html: string, runs: number) {
  const own: number[] = []
  for (let run = 0; run <= runs; run++)
    await inHiddenWindow(async (page) => {
      await loadPrintHtml(page, html)
      own.push(await timed(() => page.pdf({ format: 'A4', printBackground: true })))
    })
  await closeHiddenWindows()
  return median(own.slice(1))
}
