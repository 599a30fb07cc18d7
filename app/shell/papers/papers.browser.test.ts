/*
 * Operates the gallery of the development server like a user and reads the text back from
 * generated PDFs. The tests share one page and its open window, so their order matters: each
 * starts from the state that the one before left, and some restore a field or the visible document
 * at their end.
 */
import type { JSHandle } from 'playwright-core'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import type { Component } from 'vue'
import { expect, test } from 'vitest'
import { startDevPage } from '@/testing/start-page'

/** Compares printed documents with the sheets in a real browser. */
const { browser, origin } = await startDevPage()
const page = await browser.newPage({ viewport: { width: 1400, height: 900 }, reducedMotion: 'reduce' })
await page.goto(`${origin}/gallery?section=sheets`)
await page.getByRole('button', { name: '창에서 보기' }).click()

/**
 * Searches only the window, as the gallery behind it may hold matching elements.
 */
const inWindow = (selector: string) => page.locator('.modal-content').locator(selector)

/**
 * Imports a module inside the page and returns a handle to it. Functions cannot be copied out of
 * the browser, but the handle can be passed to `evaluate`, where they can be called.
 */
const load = <Module>(path: string): Promise<JSHandle<Module>> => page.evaluateHandle(`import('${path}')`)

/** Prints documents of the window and returns the text of each page without blanks. */
async function printed(...names: string[]): Promise<string[]> {
  const copying = await load<typeof import('./printed')>('/shell/papers/printed.ts')
  // This function runs in the page and sees no variables of the test, so `names` is passed as an
  // argument.
  const html = await copying.evaluate(({ copyPaper, printedDocument }, names) => {
    const papers = names.map((name) =>
      document.querySelector<HTMLElement>(`.modal-content .Paper[aria-label="${name}"]`),
    )
    return printedDocument(
      papers.map((paper) => copyPaper(paper!)),
      names[0],
    )
  }, names)
  // A new page has none of the gallery's styles or scripts, so the HTML must be complete by
  // itself.
  const sheet = await browser.newPage()
  await sheet.setContent(html)
  const bytes = await sheet.pdf({ preferCSSPageSize: true, printBackground: true })
  await sheet.close()
  const pdf = await getDocument({ data: new Uint8Array(bytes), verbosity: 0 }).promise
  // Pages are read in parallel but stay in order. pdf.js counts them from 1, hence `at + 1`.
  const pages = Array.from({ length: pdf.numPages }, async (_, at) => {
    const { items } = await (await pdf.getPage(at + 1)).getTextContent()
    // Text arrives in pieces that need not match words, so all blanks are removed and "수리 필요" is
    // compared as "수리필요".
    return items
      .map((item) => ('str' in item ? item.str : ''))
      .join('')
      .replace(/\s/g, '')
  })
  return Promise.all(pages)
}

test('typed text and checkboxes are printed, also from hidden documents', async () => {
  await inWindow('[aria-label=고객명]').fill('남궁민수')
  await inWindow('[aria-label=특이사항]').fill('첫 줄\n둘째 줄')
  await page.keyboard.press('Escape')
  await inWindow('text=수리 필요').click()
  // Shows another document, so the confirmation with the typed text is hidden when it is printed.
  await inWindow('text=점검 기록').first().click()
  const [confirmation, ...rest] = await printed('회수 확인서', '점검 기록', '네 쪽을 한 장에')
  expect(confirmation).toContain('고객명남궁민수')
  expect(confirmation).toContain('고객남궁민수')
  expect(confirmation).toContain('첫줄둘째줄')
  expect(confirmation).toMatch(/☐정상☑수리필요/)
  // The inspection record gives two pages and the last document one. Nine characters are just
  // enough for "점검기록(1/2)".
  expect(rest.map((text) => text.slice(0, 9))).toEqual(['점검기록(1/2)', '점검기록(2/2)', '1쪽제1조네쪽이A'])
  // The next tests need this document visible again.
  await inWindow('text=회수 확인서').first().click()
})

test('too much text is scaled down to fit its sheet', async () => {
  await inWindow('[aria-label=특이사항]').fill('한 줄씩 늘어나는 특이사항입니다.\n'.repeat(50) + '끝')
  const [text, ...more] = await printed('회수 확인서')
  expect(more).toEqual([])
  // The end mark must still be followed by the rest of the sheet, so nothing was cut off or
  // covered up to the supplier's name.
  expect(text).toMatch(/끝위기기를.*공급자한빛메디케어/)
  // Without the long text the scale must return to 1.
  await inWindow('[aria-label=특이사항]').fill('')
  expect(
    await inWindow('.Sheet > .content')
      .first()
      .evaluate((content) => getComputedStyle(content).zoom),
  ).toBe('1')
})

test('Escape closes a date field or the pad but not the window; a small signature appears on the sheet as large as the pad', async () => {
  await inWindow('[aria-label^=회수일]').first().click()
  await page.keyboard.press('Escape')
  await inWindow('.SignHere').click()
  await page.locator('.signature-modal-canvas').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('.signature-modal-canvas').waitFor({ state: 'detached' })
  // The pad can open again only if Escape left the window open.
  await inWindow('.SignHere').click()
  const pad = (await page.locator('.signature-modal-canvas').boundingBox())!
  await page.mouse.move(pad.x + 50, pad.y + 50)
  await page.mouse.down()
  // Draws a stroke 60 pixels wide and 20 high, with steps in between so that the pad receives
  // several moves.
  await page.mouse.move(pad.x + 110, pad.y + 70, { steps: 5 })
  await page.mouse.up()
  await page.getByRole('dialog', { name: '서명' }).getByRole('button', { name: '저장' }).click()
  const ink = await load<typeof import('./signature/ink')>('/shell/papers/signature/ink.ts')
  const { drawn, whole } = await inWindow('.SignHere img').evaluate(
    async (picture: HTMLImageElement, { findSignatureInkBounds }) => {
      // The size and the pixels are available only once the image is decoded.
      await picture.decode()
      const { naturalWidth: whole, naturalHeight: height } = picture
      const canvas = new OffscreenCanvas(whole, height).getContext('2d')!
      canvas.drawImage(picture, 0, 0)
      return { drawn: findSignatureInkBounds(canvas.getImageData(0, 0, whole, height))!.width, whole }
    },
    ink,
  )
  // The ink fills nearly the whole width of the image, so the empty part of the pad around the
  // short stroke was cut away.
  expect(drawn / whole).toBeGreaterThan(0.9)
  expect((await printed('회수 확인서'))[0]).toContain('공급자한빛메디케어')
})

test('many records become one PDF, and failed ones are named', async () => {
  const [papers, record, component, reading] = await Promise.all([
    load<typeof import('./make-papers')>('/shell/papers/make-papers.ts'),
    load<typeof import('../gallery/sections/return-record')>('/shell/gallery/sections/return-record.ts'),
    load<{ default: Component }>('/shell/gallery/sections/ReturnPaper.vue'),
    load<typeof import('@/core/files/pdf')>('/core/files/pdf.ts'),
  ])
  const made = await page.evaluate(
    async ([{ makePapers }, { returnRecord }, { default: paper }, { openPdfDocument }]) => {
      // The null device makes this record fail. It stands between two good ones to show that the
      // run continues after it.
      const broken = { customer: { name: '이바다' }, devices: [null] } as unknown as ReturnType<
        typeof returnRecord
      >
      const forms = [returnRecord('김하늘'), broken, returnRecord('박노을')]
      const { pdf, outcome } = await makePapers('확인서.pdf', paper, forms, ({ customer }) => customer.name)
      // Counts the containers for off-screen rendering that are still in the page; the failed
      // record must not leave one either.
      const left = document.querySelectorAll('body > [data-screen]').length
      return { outcome, pages: (await openPdfDocument(pdf!)).numPages, left }
    },
    [papers, record, component, reading] as const,
  )
  expect(made).toEqual({
    outcome: { total: 3, done: 2, notes: [], failures: ['이바다: 문서를 만들지 못했습니다.'] },
    pages: 2,
    left: 0,
  })
})

test('Tab leads to the fields of a sheet, where typing replaces the text', async () => {
  const name = inWindow('[aria-label=고객명]')
  await inWindow('button').first().focus()
  // The limit ends the search if Tab never reaches the field; the text check below then fails.
  for (let keys = 0; keys < 20; keys++) {
    if (await name.evaluate((field) => field === document.activeElement)) break
    await page.keyboard.press('Tab')
  }
  await page.keyboard.insertText('제갈민')
  // Of Alt+Tab back to the window, only the release arrives.
  await page.keyboard.up('Tab')
  // Had the lone release of Tab selected the text again, only "수" would remain.
  await page.keyboard.insertText('수')
  expect(await name.innerText()).toBe('제갈민수')
})
