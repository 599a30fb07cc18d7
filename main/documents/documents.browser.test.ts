/*
 * Prints, merges and captures real documents through the same channels the page uses, then reads
 * the results back to check them. A local server supplies the external pages, and a temporary
 * folder holds the program's data and temporary files. `beforeAll` prepares both and registers the
 * channels before `ask` is used; `read` turns a returned PDF into the text, left edge and fonts of
 * each page. Some tests run concurrently, so they must not depend on each other's results.
 */
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PDFDocument } from '@cantoo/pdf-lib'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Requests } from '@bridge'
import { answer } from '../channels'
import { closeHiddenWindows, inHiddenWindow } from './hidden-window'
import { loadPrintHtml } from './load-html'
import { readTemplate } from './templates'
import { registerDocuments } from '.'

let folder: string
let base: string
const invoice = (name: string) =>
  `<div style="width:740px;height:1000px;border:2px solid;page-break-after:always">${name}</div>`
const pages: Record<string, string> = {
  '/invoices': invoice('계산서 하나') + invoice('계산서 둘'),
  '/long':
    '<body style="margin:0"><div style="height:2900px"></div><div style="height:100px;background:red">',
}
const server = createServer(({ url }, response) => {
  // A path not listed in `pages` gets status 500 with a short body, which serves as the server's
  // error page.
  const page = pages[url!]
  response.writeHead(page ? 200 : 500, { 'Content-Type': 'text/html; charset=utf-8' }).end(page ?? '오류')
})

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'documents-'))
  // Set after `mkdtempSync`, which needs the real temporary folder. From here on, `tmpdir()`
  // returns the test's folder on systems that use this variable.
  vi.stubEnv('TMPDIR', folder)
  vi.stubEnv('CORVANTA_USER_DATA', join(folder, 'data'))
  // Like a machine without fonts.
  vi.stubEnv('FONTCONFIG_FILE', join(folder, 'none.conf'))
  writeFileSync(join(folder, 'none.conf'), `<fontconfig><cachedir>${folder}/fonts</cachedir></fontconfig>`)
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  // Looks like the leftovers of a program whose process number is no longer in use. A later test
  // expects it to be gone.
  mkdirSync(join(folder, 'corvanta_print/999999999'), { recursive: true })
  registerDocuments()
})
afterAll(async () => {
  server.close()
  // The windows are closed before their temporary folder is deleted.
  await closeHiddenWindows()
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

/**
 * Calls the registered handler directly, without a page in between. The channel name determines
 * the argument types, but the answer is untyped.
 */
const ask = <C extends keyof Requests>(channel: C, ...args: Parameters<Requests[C]>) =>
  answer(channel, args) as Promise<any>

async function read(data: string) {
  const pdf = await getDocument({ data: new Uint8Array(Buffer.from(data, 'base64')), verbosity: 0 }).promise
  const pages = []
  for (let number = 1; number <= pdf.numPages; number++) {
    const page = await pdf.getPage(number)
    // Building the operator list loads the page's fonts into `commonObjs`; without it, the font
    // lookup below would throw.
    await page.getOperatorList()
    const { items } = await page.getTextContent()
    // Drops marked-content items, which have no `str`, and blank text, which would distort the
    // left edge and the fonts.
    const parts = items.flatMap((item) => ('str' in item && item.str.trim() ? [item] : []))
    pages.push({
      text: parts.map((part) => part.str).join(' '),
      left: Math.min(...parts.map((part) => part.transform[4] / 72)),
      fonts: new Set(parts.map((part) => page.commonObjs.get(part.fontName).name as string)),
    })
  }
  return pages
}

test('Korean text is printed in the bundled font', async () => {
  const htmlContent =
    '<p style="font-family:sans-serif">홍길동 견적서</p><p style="font-family:Pretendard">본문</p>'
  const { data } = await ask('print-to-pdf', { htmlContent })
  const [page, ...more] = await read(data)
  expect(more).toEqual([])
  expect(page.text).toBe('홍길동 견적서 본문')
  expect([...page.fonts].every((font) => /Pretendard/.test(font))).toBe(true)
  // The default margin of 0.8 inches plus the body's own 8 pixels at 96 per inch is about 0.88;
  // the comparison allows 0.05 either way.
  expect(page.left).toBeCloseTo(0.8 + 8 / 96, 1)
})

test.each(['estimatefileNew.html', 'transactionfileNew.html'])(
  'no row of %s is split between two pages',
  async (name) => {
    const { content } = await readTemplate(name)
    // Each row is eight lines high, with TOP on the first and END on the last, so a page break
    // inside a row separates the two words.
    const rows = `<tr><td></td><td>TOP${'<br />-'.repeat(6)}<br />END</td></tr>`.repeat(20)
    // `$&` puts the matched total row back after the inserted rows.
    const htmlContent = content!.replace('<tr class="total-row">', `${rows}$&`)
    const { data } = await ask('print-to-pdf', { htmlContent })
    const count = (text: string, word: string) => text.split(word).length - 1
    const pages = (await read(data)).map(({ text }) => [count(text, 'TOP'), count(text, 'END')])
    expect(pages.length).toBeGreaterThan(2)
    // The first page that ends inside a row has one TOP more than END, so a split shows up as
    // unequal counts.
    expect(pages.filter(([tops, ends]) => tops !== ends)).toEqual([])
  },
)

test("symbols don't load the system's Korean font, which takes seconds", () =>
  inHiddenWindow(async (page) => {
    await loadPrintHtml(page, '<p style="font-family: Pretendard">가 ◆ ◇ ㎡</p>')
    const inspector = await page.context().newCDPSession(page)
    await inspector.send('DOM.enable')
    await inspector.send('CSS.enable')
    const { root } = await inspector.send('DOM.getDocument')
    const { nodeId } = await inspector.send('DOM.querySelector', { nodeId: root.nodeId, selector: 'p' })
    const { fonts } = await inspector.send('CSS.getPlatformFontsForNode', { nodeId })
    // Fonts loaded by the page are custom; one that remains here came from the system.
    expect(fonts.filter((font) => !font.isCustomFont)).toEqual([])
  }))

test('five documents of 10 MB at once are complete, and can’t read local files', async () => {
  // 7.5 million bytes become 10 million base64 characters. They sit in an HTML comment, so they
  // add size but no text.
  const noise = Buffer.alloc(7_500_000, 7).toString('base64')
  const secret = join(folder, 'secret.txt')
  writeFileSync(secret, '비밀')
  const body = (name: string) =>
    `<h1>${name} 첫 쪽</h1><iframe src="file://${secret}"></iframe><h1 style="page-break-before:always">${name} 둘째 쪽</h1><!--${noise}-->`
  const names = ['가', '나', '다', '라', '마']
  const answers = await Promise.all(
    names.map((name) => ask('print-to-pdf', { htmlContent: body(name), options: { marginsType: 2 } })),
  )
  const documents = await Promise.all(answers.map(({ data }) => read(data)))
  // Compares the complete text of both pages, so the local file's content would show up here if
  // the frame had loaded it.
  expect(documents.map((pages) => pages.map(({ text }) => text))).toEqual(
    names.map((name) => [`${name} 첫 쪽`, `${name} 둘째 쪽`]),
  )
  // Finished jobs must leave no temporary files in this process's folder.
  expect(readdirSync(join(folder, 'corvanta_print', String(process.pid)))).toEqual([])

  const merged = await ask('merge-pdfs', { pdfBuffers: [answers[1].data, answers[0].data] })
  // The first letter of a page's text names its document. The input is in reverse order, which
  // shows that merging follows the list.
  expect((await read(merged.data)).map(({ text }) => text[0])).toEqual(['나', '나', '가', '가'])
})

test('documents of a killed program are removed', () =>
  expect(existsSync(join(folder, 'corvanta_print/999999999'))).toBe(false))

test('a PDF protected against changes is merged; one with a password is reported', async () => {
  // With an empty user password the file is encrypted but opens without asking; a non-empty one
  // makes it unreadable without that password.
  const locked = async (userPassword: string) => {
    const document = await PDFDocument.create()
    document.addPage().drawText('Issued')
    await document.encrypt({ ownerPassword: 'owner', userPassword })
    return Buffer.from(await document.save()).toString('base64')
  }
  const merged = await ask('merge-pdfs', { pdfBuffers: [await locked('')] })
  expect((await read(merged.data)).map(({ text }) => text)).toEqual(['Issued'])
  // Positions in the message count from 1, so the locked second file is number 2, and the readable
  // first one doesn't lead to a partial result.
  const refused = await ask('merge-pdfs', { pdfBuffers: [await locked(''), await locked('secret')] })
  expect(refused.error).toBe('2번째 PDF를 읽을 수 없습니다: 암호가 걸려 있습니다.')
})

test('a list with an unreadable PDF is not merged at all; an empty list gives a document without pages', async () => {
  const broken = await ask('merge-pdfs', { pdfBuffers: [Buffer.from('<html>').toString('base64')] })
  expect(broken).toMatchObject({ success: false, error: expect.stringContaining('1번째 PDF') })
  expect(await ask('merge-pdfs', { pdfBuffers: [] })).toMatchObject({ success: true })
})

test.concurrent.each([
  ['two invoices fit on one page if requested', { fitToSinglePage: true, itemCount: 2 }, 1],
  ['otherwise each has its own', { fitToSinglePage: true, itemCount: 1 }, 2],
])('%s', async (_, options, count) => {
  // The invoices are 1000 pixels high with a forced break after each, while an A4 page is about
  // 1123 high. Both fit on one page only if they are shrunk and the break is overridden.
  const { data } = await ask('url-to-pdf', {
    url: base + '/invoices',
    options: { ...options, marginsType: 2 },
  })
  const pages = await read(data)
  expect(pages.length).toBe(count)
  expect(pages.map(({ text }) => text).join(' ')).toBe('계산서 하나 계산서 둘')
})

test.concurrent('the screenshot of an external page is complete', async () => {
  const picture = await ask('capture-popup-window', { url: base + '/long', width: 300 })
  // The content is 2900 + 100 pixels, and the capture adds a reserve of 200.
  expect(picture).toMatchObject({ success: true, width: 300, height: 3200 })
  const colour = await inHiddenWindow((page) =>
    page.evaluate(async (data) => {
      const image = new Image()
      image.src = 'data:image/png;base64,' + data
      await image.decode()
      const canvas = Object.assign(document.createElement('canvas'), { width: 1, height: 1 })
      const context = canvas.getContext('2d')!
      // Moves row 2950 of the picture onto the single pixel of the canvas. It lies inside the red
      // strip from 2900 to 3000, so a picture cut off early would not be red there.
      context.drawImage(image, 0, -2950)
      return [...context.getImageData(0, 0, 1, 1).data]
    }, picture.imageData),
  )
  expect(colour).toEqual([255, 0, 0, 255])
})

// The addresses are functions because `base` is still unset when this table is built; `beforeAll`
// assigns it later.
test.concurrent.each([
  ['an error page of the server', () => base + '/missing', '코드: 500'],
  ['a file of this computer', () => 'file:///etc/hostname', '허용되지 않는 URL'],
  ['a host that does not exist', () => 'http://nowhere.invalid/', 'ERR_NAME_NOT_RESOLVED'],
])('%s is not accepted as a document', async (_, url, error) => {
  const failure = { success: false, error: expect.stringContaining(error) }
  expect(await ask('url-to-pdf', { url: url() })).toEqual(failure)
  expect(await ask('capture-popup-window', { url: url() })).toEqual(failure)
})
