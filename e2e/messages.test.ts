/*
 * Sends a text message with a photo and a fax from one order, then reads the journal to see what
 * really went out. placeOrder creates the order, its claim and three scanned documents, and the
 * order is opened once before the tests, which all work in that view. The photo is drawn in the
 * browser and used twice: as an uploaded document and as an attachment.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Program } from './program'
import { startProgram } from './start-program'

/** Text messages and faxes sent from an order. The mock server records them in a journal. */
let orderId: number
/**
 * Filled by placeOrder while startProgram is still running, so it has to be declared above that
 * call.
 */
let photo: Buffer
const { program, page, button, dialog, row } = await startProgram({ prepare: placeOrder })
const { ask } = program
await button('전체').click()
await row('김하늘').locator('td:nth-child(4)').click()
await page.locator('.OrderModifyDiv').waitFor()

/** Draws a document as photographed with a phone. */
async function takePhoto(page: Page): Promise<Buffer> {
  // evaluate can only return serialisable values, so the picture leaves the browser as base64
  // text.
  const text = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(2400, 3200)
    const context = canvas.getContext('2d')!
    const picture = context.createImageData(2400, 3200)
    for (let at = 0; at < picture.data.length; at++) {
      // Four bytes make a pixel, so at >> 2 is the pixel's index. Byte 9605 belongs to pixel 2401,
      // which is x 1, y 1.
      const [x, y] = [(at >> 2) % 2400, Math.floor((at >> 2) / 2400)]
      const isInk = x > 300 && x < 2100 && y % 160 < 24 && x % 90 < 60
      // Every fourth byte is opacity. The paper darkens from 210 at the left to about 150 at the
      // right, and a noise of 0 to 30 is added. Noise compresses badly, which keeps the file
      // large.
      picture.data[at] = at % 4 === 3 ? 255 : (isInk ? 60 : 210 - x / 40) + ((at * 48271) % 31)
    }
    context.putImageData(picture, 0, 0)
    const file = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 })
    return new Promise<string>((resolve) => {
      const reader = new FileReader()
      // A data URL has its content after the comma: "data:image/jpeg;base64,AAAA" gives "AAAA".
      reader.onload = () => resolve((reader.result as string).split(',')[1])
      reader.readAsDataURL(file)
    })
  })
  return Buffer.from(text, 'base64')
}

async function placeOrder({ page, ask }: Program) {
  // The page comes from the parameter, because the module's own page is not assigned until
  // startProgram has returned.
  photo = await takePhoto(page)
  ;({ orderId } = await ask('POST /order', {
    name: '김하늘',
    number: '5203142000001',
    phone1: '01011112222',
    rental_type: 'o',
    orderdate: '2024-03-01',
    products: [],
  }))
  await ask('POST /oxygenClaimData', { orderId, name: '김하늘', receiptType: '가정용' })
  // The fax test later expects one file for each of these three documents.
  for (const documentType of ['처방전', '신분증', '급여대상자 등록신청서']) {
    const body = new FormData()
    body.set('documentType', documentType)
    body.set('images', new Blob([new Uint8Array(photo)], { type: 'image/jpeg' }), `${documentType}.jpg`)
    await ask(`POST /orderImageUpload/${orderId}`, body)
  }
}

const journal = async (kind: string) => (await ask('GET /journal', { kind })).data

/** Format, bytes and pixel size of a sent image. */
async function inspectImage(url: string) {
  // The image is fetched here and handed to the page as a data URL, so the page only has to decode
  // it.
  const bytes = Buffer.from(await (await fetch(url)).arrayBuffer())
  const size = await page.evaluate(
    async (data) => {
      const picture = await createImageBitmap(await (await fetch(data)).blob())
      return [picture.width, picture.height]
    },
    `data:image/*;base64,${bytes.toString('base64')}`,
  )
  // A JPEG file starts with the byte 0xFF. Only this byte is checked, not the whole format.
  return { isJpeg: bytes[0] === 0xff, length: bytes.length, size }
}

test('a photo is reduced to 300 KB and sent once, even if the response is lost', async () => {
  await button('문자 및 팩스 발송').click()
  const text = page.getByPlaceholder('전송할 메시지를 입력하세요...')
  await text.fill('직접 쓴 글')
  await button('처방전 만료').click()
  expect(await text.inputValue()).toContain('처방전')
  // Undo restores the text that a template replaced.
  await page.keyboard.press('Control+z')
  expect(await text.inputValue()).toBe('직접 쓴 글')
  await button('기본 인사').click()
  // The wait begins before the click, as the event could otherwise pass unnoticed.
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '사진 첨부' }).click()
  await (await choosing).setFiles({ name: '처방전 사진.jpg', mimeType: 'image/jpeg', buffer: photo })
  await page.getByText('처방전 사진.jpg').waitFor()

  // The lost response and the double clicks each invite a second sending. The journal must still
  // hold exactly one message.
  await program.next('POST /popbill/mms/sendMMS', { lost: true })
  await button('문자 발송').dblclick()
  await dialog('포토문자(MMS) 발송 확인').getByRole('button', { name: '발송' }).dblclick()
  await dialog('전송 완료').getByRole('button').last().click()

  const sent = await journal('mms')
  expect(sent).toMatchObject([{ receiver: '01011112222', files: [{ name: '처방전 사진.jpg' }] }])
  const { isJpeg, length } = await inspectImage(sent[0].files[0].url)
  // The limits are 307,200 and 51,200 bytes. The lower one catches a photo that was reduced far
  // too much.
  expect([isJpeg, length < 300 * 1024, length > 50 * 1024]).toEqual([true, true, true])
})

test('a new entry of the fax address book is shown, even during a search', async () => {
  await page.getByRole('tab', { name: '팩스' }).click()
  await button('주소록').click()
  // The search must have the focus by itself. Its text 가온 does not match the new entry, which has
  // to be listed all the same.
  await page.locator('[type=text][role=searchbox]:focus').fill('가온')
  await page.getByPlaceholder('거래처/기관명').fill('나루 의원')
  await page.getByPlaceholder('000-000-0000').fill('02-333-4444')
  await page.keyboard.press('Enter')
  // The name was typed with a space but is listed without one.
  await row('나루의원').click()
  expect(await page.getByPlaceholder('팩스번호를 입력하세요').inputValue()).toBe('02-333-4444')
  await page.keyboard.press('Escape')
})

test('a patient is registered with one black-and-white fax, and the claim moves to the next stage', async () => {
  await page.getByLabel('전체 선택').last().check()
  await page
    .getByRole('button', { name: /환자 ?등록/ })
    .first()
    .click()
  await dialog('필수 서류 안내').getByRole('button', { name: '계속 진행' }).click()
  await page.getByRole('row', { name: /한빛지사/ }).click()
  await button('서류 미리보기').click()
  await dialog('서류 미리보기').locator('img').last().waitFor({ timeout: 100_000 })
  await dialog('서류 미리보기').getByRole('button', { name: '확인' }).click()

  await program.next('POST /popbill/fax/sendFax', { lost: true })
  await button('환자등록').dblclick()
  await dialog('환자 등록 완료').getByRole('button', { name: '확인' }).click()
  const sent = await journal('fax')
  // One entry in the journal means one fax, despite the double click and the lost response.
  expect(sent).toMatchObject([{ text: '김하늘 산소발생기 환자등록신청', files: [{}, {}, {}] }])
  // The drawn photo is a JPEG of 2400 by 3200 pixels, so both values show that it was converted
  // before sending.
  expect(await inspectImage(sent[0].files[1].url)).toMatchObject({ isJpeg: false, size: [1728, 2287] })
  const { data } = await ask(`GET /oxygenClaimData/${orderId}`)
  expect(data[0].status).toBe('위임내역등록')
  // Converting three photos is slow on a busy machine.
}, 150_000)
