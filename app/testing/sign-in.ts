import type { Page } from 'playwright-core'

/** Signs in on the login page and closes the announcements. All demo accounts have the same password. */
export async function signIn(page: Page, id = 'admin', password = 'corvanta'): Promise<void> {
  const notice = page.locator('.MessageDialog')
  // A late announcement opens over the next page.
  const late = page.getByRole('dialog', { name: '시연용 서버입니다' })
  await page.addLocatorHandler(late, () => page.keyboard.press('Escape'))
  // Announcements may cover the form until it is sent.
  await page.addLocatorHandler(notice, () => page.keyboard.press('Escape'))
  await page.getByPlaceholder('아이디 입력').fill(id)
  await page.getByPlaceholder(/^비밀번호/).fill(password)
  await page.getByPlaceholder(/^비밀번호/).press('Enter')
  await page.removeLocatorHandler(notice)
  await page.getByText('로그인 성공').waitFor()
  // An announcement that arrived during typing follows at once.
  for (let read = ''; await notice.count();) {
    const text = (await notice.allInnerTexts()).join()
    if (text !== read) await page.keyboard.press('Escape')
    read = text
  }
}
