/*
 * Drives the real page through a look-up that is interrupted by a reload. The crawlers are held
 * back from the start, so the look-up is still running while the reloaded page is checked, and
 * release() must come after those checks.
 */
import { expect, test } from 'vitest'
import { holdCrawlers, startProgram } from '../../../e2e/start-program'

const { env, release } = holdCrawlers()
const { program, page } = await startProgram({ records: 'year', env })

test('a look-up survives a reload: its tab stays busy, no second one starts, and its rows are stored', async () => {
  const open = async () => {
    await program.open('/claim/list')
    await page.getByRole('tab', { name: '산소발생기 청구내역' }).click()
  }
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await open()
  await press('산소 청구내역 조회')
  await press('다음')
  const years = page.getByRole('dialog').locator('select')
  const year = (await years.locator('option').nth(2).getAttribute('value'))!
  await years.selectOption(year)
  await press('조회')
  await page.getByText('청구내역을 불러오는 중입니다...').waitFor()

  // The title marks the old document. Without it the wait below could be met by the page that is
  // about to go away, since that one has a DesktopBridge too.
  await page.evaluate(() => {
    document.title = 'old page'
    void window.DesktopBridge!.reloadPage()
  })
  await page.waitForFunction(() => document.title !== 'old page' && !!window.DesktopBridge)
  await open()
  await page.getByText('청구내역을 불러오는 중입니다...').waitFor()
  await press('산소 청구내역 조회')
  await page.getByText('이미 청구내역 조회가 진행 중입니다.').waitFor()

  release()
  const told = page.getByText(new RegExp(`^${year}-01-01 ~ ${year}-12-31 · `))
  await told.first().waitFor()
  expect(await told.first().innerText()).toMatch(/ · (\d+건 저장|조회된 내역이 없습니다\.)$/)
  await page.getByText('청구내역을 불러오는 중입니다...').waitFor({ state: 'detached' })
})
