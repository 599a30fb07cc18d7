/*
 * Lays out the tags in a real browser and measures them: the page count of a PDF shows whether
 * sheets break where they should, and decoded screenshots show whether the QR codes can be read.
 * Both tests share one page, opened beforehand. `pagesOf` loads a document into it and `readTags`
 * measures whatever is loaded, so the former has to run first.
 */
import jsQR from 'jsqr'
import { PDFDocument } from '@cantoo/pdf-lib'
import type { ListedItem } from '@bridge/server'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { startDevPage } from '@/testing/start-page'
import { defaultLocations } from '../../stock-location'
import { qrCodeOf } from '../qr-code'
import { priceTagOf } from './price-tag'
import { locationPayload, printedLocationTags, printedPriceTags, savedPriceTags } from './sheets'

/** Tests the tags in print layout. */
let page: Page
beforeAll(async () => {
  const { browser } = await startDevPage()
  // A code 18 mm wide covers only about 68 CSS pixels; the doubled scale gives the decoder twice
  // as many in each direction.
  page = await browser.newPage({ deviceScaleFactor: 2 })
  await page.emulateMedia({ media: 'print' })
})

async function pagesOf(html: string): Promise<number> {
  await page.setContent(html)
  return (await PDFDocument.load(await page.pdf({ preferCSSPageSize: true }))).getPageCount()
}
/**
 * CSS counts 96 pixels to an inch of 25.4 mm, so 80 mm are about 302 pixels.
 */
const MM = 96 / 25.4
/** The decoded QR code and the size of each tag, in millimetres. */
async function readTags(selector: string) {
  const tags = []
  for (const tag of await page.locator(selector).all()) {
    const { width, height } = (await tag.boundingBox())!
    // A screenshot needs a single match, so a tag may hold only one image. The price tags are
    // therefore given an empty picture.
    const picture = (await tag.locator('img').screenshot()).toString('base64')
    // The PNG is unpacked in the browser, which has the bitmap and canvas functions for it. The
    // pixels come back as a plain array of numbers.
    const { data, size } = await page.evaluate(async (source) => {
      const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${source}`)).blob())
      const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d')!
      canvas.drawImage(image, 0, 0)
      const { data } = canvas.getImageData(0, 0, image.width, image.height)
      return { data: [...data], size: [image.width, image.height] as const }
    }, picture)
    // The result is null if no code is found. The text is then undefined, and the comparison in
    // the test fails for that tag.
    const code = jsQR(Uint8ClampedArray.from(data), ...size)
    tags.push({ text: code?.data, size: [Math.round(width / MM), Math.round(height / MM)] })
  }
  return tags
}

/**
 * Seventeen is one more than a saved sheet holds. The first item has only a rent, the fourth a
 * long name with markup, the sixth a long size, and those with an even index have no size.
 */
const items = Array.from({ length: 17 }, (_, index) => ({
  num: index + 1,
  name3:
    index === 3
      ? '<b>아주 긴 이름의 휴대용 산소발생기 배터리 충전기와 그 부속품 일체 (차량용 포함) 2세트</b>'
      : `품목 ${index}`,
  bcode: `88012345${index}`,
  price: index ? 12_000 : 0,
  price2: 50_000,
  color: '흰색',
  imageUrl: 'none',
  size: index === 5 ? '900 x 1900 x 120 mm (슈퍼싱글)' : index % 2 ? 'L' : '',
})) as ListedItem[]

test('seventeen price tags take two sheets; each is 80 × 45 mm with a readable code', async () => {
  const tags = await Promise.all(
    items.map(async (item) => ({ ...priceTagOf(item), picture: '', code: await qrCodeOf(item.bcode!) })),
  )
  expect(tags.slice(0, 2).map(({ option, price }) => [option, price])).toEqual([
    ['흰색', '50,000원'],
    ['흰색 / L', '12,000원'],
  ])
  expect(await pagesOf(savedPriceTags(tags))).toBe(2)
  expect(await pagesOf(printedPriceTags(tags.slice(0, 10)))).toBe(1)
  // This call must stay last: it leaves all seventeen printed tags in the page, and the checks
  // below measure those.
  expect(await pagesOf(printedPriceTags(tags))).toBe(2)
  // More than half a line.
  const isCut = await page
    .locator('.product-option')
    .evaluateAll((all) =>
      all.map((one) => one.scrollWidth > one.clientWidth || one.scrollHeight - one.clientHeight > 8),
    )
  expect(isCut).not.toContain(true)
  expect(await readTags('.price-card')).toEqual(items.map(({ bcode }) => ({ text: bcode, size: [80, 45] })))
})

test('ten location labels fit on a sheet; a long name does not cover the code', async () => {
  const tagOf = async (location: string) => ({
    location,
    code: await qrCodeOf(locationPayload(location), { level: 'L', width: 200 }),
  })
  // With the two extra names these are 25 labels, so ten per sheet make three pages.
  const places = ['창고-123', 'WM-100', ...defaultLocations().slice(0, 23)]
  const html = printedLocationTags(await Promise.all(places.map(tagOf)))
  expect([defaultLocations().length, await pagesOf(html)]).toEqual([84, 3])
  const read = await readTags('.location-qr-tag')
  // Reverses `locationPayload`. For a code that was not read, `JSON.parse` gets an empty text and
  // throws, which fails the test.
  const textOf = (code = '') => JSON.parse(Buffer.from(code, 'base64').toString()).location
  expect(read.map(({ text }) => textOf(text))).toEqual(places)
  expect(read[0].size).toEqual([80, 45])
})
