import type { Page } from 'playwright-core'
import type { DevPage } from './dev-page'

/** A page of the development server that works with a stand-in server, signed in with a demonstration account. */
export async function signedInPage(dev: DevPage, serverOrigin: string, id = 'admin'): Promise<Page> {
  const context = await dev.browser.newContext({
    timezoneId: 'Asia/Seoul',
    viewport: { width: 1920, height: 1080 },
    reducedMotion: 'reduce',
  })
  const page = await context.newPage()
  page.setDefaultTimeout(20_000)
  const settings = { serverOrigin, brandSite: serverOrigin, imageStorage: serverOrigin }
  const body = `window.corvantaSettings = ${JSON.stringify(settings)}`
  // On the context, so that tests may take their own routes off the page.
  await context.route('**/settings.js', (route) => route.fulfill({ contentType: 'text/javascript', body }))
  await page.goto(dev.origin)
  const notice = page.locator('.MessageDialog')
  await page.addLocatorHandler(notice, () => page.keyboard.press('Escape'))
  await page.getByPlaceholder('아이디 입력').fill(id)
  await page.getByPlaceholder(/^비밀번호/).fill('corvanta')
  await page.getByPlaceholder(/^비밀번호/).press('Enter')
  await page.removeLocatorHandler(notice)
  await page.waitForURL('**/order')
  return page
}
