// Time to convert a photo of 5 MB for a text message and for a fax, and the longest pause of the page.
import { withBuiltPage } from './built-page.mjs'

export const benchMessagePictures = () =>
  withBuiltPage('message-pictures-page.ts', async (page) => {
    const { size, message, scan, photo, pause } = await page.evaluate('convertPhoto()')
    const name = `사진 ${(size / 1024 / 1024).toFixed(1)}MB`
    return [
      { name: `${name}: 문자용 300KB`, took: message, limit: 1000 },
      { name: `${name}: 팩스용 문서`, took: scan, limit: 1000 },
      { name: `${name}: 팩스용 신분증`, took: photo, limit: 1000 },
      { name: `${name}: 화면이 멈춘 시간`, took: pause, limit: 50 },
    ]
  })
