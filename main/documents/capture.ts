/*
 * Turns an external page into a PNG. The screenshot covers just the window, so the window is first
 * grown to the height of the content, with pauses for the page to lay itself out again. Failed
 * measurements and image checks are logged and the capture goes on, while an error from opening
 * the address reaches the caller.
 */
import type { Page } from 'playwright-core'
import { log } from '../log'
import { inHiddenWindow } from './hidden-window'
import { waitUntilComplete } from './load-html'
import { openAddress } from './open-address'

/** After this time the page is captured even if it is still loading. */
const LOAD_TIME = 15_000
const LARGEST_HEIGHT = 50_000
/** Extra height for content that only appears in a higher window. */
const RESERVE = 200

const warn = (message: string, detail: unknown) =>
  log.warn('', message, detail instanceof Error ? detail.message : detail)

export const windowHeight = (content: number) => Math.min(content + RESERVE, LARGEST_HEIGHT)

const contentHeight = (page: Page) =>
  page.evaluate(() => {
    const { body, documentElement: root } = document
    // Whether the body or the root reports the full scroll height depends on the document's
    // rendering mode, so the largest counts. A page shorter than the window measures as the
    // window's height.
    const heights = [body.scrollHeight, body.offsetHeight, root.scrollHeight, root.offsetHeight]
    return Math.max(...heights)
  })

/** Makes the window as high as its page. */
async function growToContent(page: Page, width: number, height: number) {
  const measured = await contentHeight(page).catch((error) => {
    warn('콘텐츠 높이 계산 실패, 기본값 사용:', error)
    return 0
  })
  // A failed measurement is 0 and falls back to the window's height; 800 then still grows to 1000.
  const content = measured || height
  const wanted = windowHeight(content)
  if (wanted > height) {
    await page.setViewportSize({ width, height: wanted })
    await page.waitForTimeout(1000)
    await page.evaluate(() => scrollTo(0, 0)).catch((error) => warn('스크롤 위치 조정 실패:', error))
    await page.waitForTimeout(500)
    const again = await contentHeight(page).catch((error) => {
      warn('높이 재확인 실패:', error)
      return 0
    })
    // The content may have grown with the window. The window is adjusted just once more, so a page
    // that keeps growing can't loop.
    if (again > wanted) {
      await page.setViewportSize({ width, height: windowHeight(again) })
      await page.waitForTimeout(1000)
    }
  }
  return content
}

/** Takes a screenshot of a whole external page, such as an issued document. */
export function capturePage(address: string, width = 1000, height = 800) {
  return inHiddenWindow(async (page) => {
    await page.setViewportSize({ width, height })
    await openAddress(page, address, LOAD_TIME)
    await page.waitForTimeout(1500)
    const content = await growToContent(page, width, height)
    await page.waitForTimeout(content > 5000 ? 2000 : 1000)
    await waitUntilComplete(page, { limit: 3000 }).catch((error) =>
      warn('이미지 로드 확인 실패, 계속 진행:', error),
    )
    const image = await page.screenshot({ type: 'png' })
    // A PNG stores its width and height as big-endian numbers at bytes 16 and 20, after the
    // signature and the header chunk's length and type.
    const captured = { width: image.readUInt32BE(16), height: image.readUInt32BE(20) }
    if (captured.height < content * 0.9)
      warn('캡처된 높이가 예상보다 작습니다:', `${captured.height} / ${content}`)
    return { imageData: image.toString('base64'), ...captured }
  })
}
