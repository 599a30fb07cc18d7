/*
 * Loads the program's modules into a real page and calls them there, for results that a simulated
 * page cannot give: stored keys, picture sizes and drawn PDF pages. The first three tests use a
 * blank page on the development server's origin, so modules can be imported without starting the
 * app; the last one starts the app itself. Modules and large results stay in the page behind
 * handles, and only plain values come back to be compared.
 */
import type { JSHandle, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startDevPage } from '@/testing/start-page'

/** Tests that need a real browser: its key store, its canvas and the page's start. */
const { browser, origin } = await startDevPage()

/**
 * The blank answer is given for an address on the server's origin, because the import paths and
 * the browser's storage both depend on the origin.
 */
async function emptyPage(): Promise<Page> {
  const page = await browser.newPage()
  await page.route('**/empty', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  await page.goto(`${origin}/empty`)
  return page
}

/** Imports a module inside the page. */
const load = (page: Page, path: string): Promise<JSHandle<any>> =>
  page.evaluateHandle(`import('/core/${path}')`)

test('secrets are stored encrypted and can be read after a restart', async () => {
  const page = await emptyPage()
  const protect = await load(page, 'session/secrets.ts')
  const kept = await protect.evaluate((secrets) => secrets.protectText('인증서 비밀번호'))
  expect(kept).toMatch(/^protected:/)
  expect(kept).not.toContain('인증서')
  // The reload throws away everything the module held in memory, so the second import can read the
  // text only with a key that the browser has kept.
  await page.reload()
  const reveal = await load(page, 'session/secrets.ts')
  // A text without the prefix comes back unchanged, in its place in the list.
  const all = [kept, 'never protected']
  expect(await reveal.evaluate((secrets, texts) => secrets.revealSecrets(texts), all)).toEqual([
    '인증서 비밀번호',
    'never protected',
  ])
  // A text that has the prefix but cannot be read still resolves and does not reject.
  expect(await reveal.evaluate((secrets) => secrets.revealText('protected:x.y'))).toBe('')
  await page.close()
})

test('photos of documents keep 200 dpi, smaller ones stay as they are, and unreadable ones are refused', async () => {
  const page = await emptyPage()
  const forms = await load(page, 'http/form-data.ts')
  // This function runs inside the page and cannot see the variables of the test, so its helpers
  // are defined within it.
  const result = await forms.evaluate(async ({ compressImage, withSmallPictures }) => {
    const canvas = new OffscreenCanvas(2400, 1200)
    const noise = new ImageData(2400, 1200)
    // Every fourth byte is the opacity and stays at 255. The others vary from pixel to pixel,
    // which JPEG compresses badly, so the photo is large enough for `smaller` to mean something.
    for (let at = 0; at < noise.data.length; at++) noise.data[at] = at % 4 === 3 ? 255 : (at * 7919) % 251
    canvas.getContext('2d')!.putImageData(noise, 0, 0)
    const photo = new File([await canvas.convertToBlob({ type: 'image/jpeg', quality: 1 })], '사진.jpg', {
      type: 'image/jpeg',
    })
    const size = async (file: Blob) => {
      const { width, height } = await createImageBitmap(file)
      return [width, height]
    }
    const form = new FormData()
    form.append('photo', photo)
    const small = (await withSmallPictures(form)).get('photo') as File
    const broken = new File(['no picture'], 'x.png', { type: 'image/png' })
    const formOf = (file: File) => {
      const form = new FormData()
      form.append('photo', file)
      return form
    }
    // A picture that has been reduced once goes through a second time with its size in bytes
    // unchanged.
    const again = (await withSmallPictures(formOf(small))).get('photo') as File
    // The two functions differ on an unreadable picture: `withSmallPictures` rejects with a
    // message that names the file, `compressImage` hands back the very same file. Both reductions
    // keep the proportions of 2 to 1.
    return {
      plain: await size(await compressImage(photo)),
      sent: await size(small),
      name: small.name,
      smaller: small.size < photo.size,
      again: again.size === small.size,
      refused: await withSmallPictures(formOf(broken)).catch((error: Error) => error.message),
      broken: (await compressImage(broken)) === broken,
    }
  })
  expect(result).toEqual({
    plain: [800, 400],
    sent: [2340, 1170],
    name: '사진.jpg',
    smaller: true,
    again: true,
    refused: '"x.png"은(는) 읽을 수 없는 사진입니다. 다른 사진을 선택해주세요.',
    broken: true,
  })
  await page.close()
})

test('without the host a document becomes a PDF: A4 pages, no split rows, backgrounds included', async () => {
  const page = await emptyPage()
  const drawing = await load(page, 'files/page-pdf.ts')
  const reading = await load(page, 'files/pdf.ts')
  const row = '<tr><td style="height: 40px; padding: 0; background: #000">가</td></tr>'
  // A row of 40 pixels is about 10.58 mm high. Between margins of 8 mm a page of 297 mm has room
  // for 281 mm, which is 26.5 rows, so the 27th must move to the next page whole. The last dark
  // line is then near 8 + 26 × 10.58 = 283 mm.
  const html = `<style>@page { margin: 8mm 10mm } body { margin: 0 } table { width: 100%; border-spacing: 0 }</style><table>${row.repeat(30)}</table>`
  const bytes = await drawing.evaluateHandle(({ drawPdf }, text) => drawPdf(text), html)
  const sheets = await page.evaluate(
    async ([{ openPdfDocument, drawPdfPage }, made]) => {
      const pdf = await openPdfDocument(new Blob([made]))
      const inkOf = async (number: number) => {
        // Drawn 297 pixels high, an A4 page has one pixel for each millimetre, so positions can be
        // read as millimetres.
        const sheet: HTMLCanvasElement = await drawPdfPage(pdf, 297, number)
        // One column of pixels down the middle is enough, as the rows fill the width. It also
        // shows whether the black backgrounds were drawn.
        const { data } = sheet.getContext('2d')!.getImageData(sheet.width / 2, 0, 1, sheet.height)
        // Each pixel takes four bytes, and the first, its red part, tells black from white.
        const dark = Array.from({ length: sheet.height }, (_, at) => data[4 * at] < 128)
        return [sheet.width, dark.indexOf(true), dark.lastIndexOf(true)]
      }
      return Promise.all(Array.from({ length: pdf.numPages }, (_, at) => inkOf(at + 1)))
    },
    [reading, bytes] as const,
  )
  // In millimetres: 26 rows of 40 pixels, then four.
  expect(sheets).toEqual([
    [210, 8, 282],
    [210, 8, 49],
  ])
  await page.close()
})

test('the app opens the login page or, signed in, the orders, and reports an unreachable server', async () => {
  const page = await browser.newPage()
  const faults: string[] = []
  // Listens before the first navigation, so errors during the start are caught as well.
  page.on('pageerror', (error) => faults.push(error.message))
  const settings = 'window.corvantaSettings = { serverOrigin: "http://127.0.0.1:9" }'
  // Replaces the settings before the app reads them and points it at a local port where no server
  // is expected to answer.
  await page.route('**/settings.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: settings }),
  )
  await page.goto(`${origin}/claim/list`)
  await page.waitForURL('**/login')

  // The storage belongs to the origin, so the token is there when the app starts again and leads
  // to the orders instead of the login.
  await page.evaluate(() => localStorage.setItem('token', 'without an end'))
  await page.goto(origin)
  await page.waitForURL('**/order')
  const core = await load(page, 'index.ts')
  // The request is meant to fail. Its rejection is swallowed because the message on the screen is
  // what counts.
  await core.evaluate(({ $http, $apiUrls }) => $http.get(`${$apiUrls.corvanta}/orders`).catch(() => {}))
  await page
    .locator('.MessageDialog')
    .getByText('서버에 연결할 수 없습니다. 인터넷 연결을 확인해주세요.')
    .waitFor()
  expect(faults).toEqual([])
  await page.close()
})
