import { afterAll, beforeAll, expect, test } from 'vitest'
import { Program } from '../../../e2e/program'

let program: Program
beforeAll(async () => {
  program = await Program.start({ records: 'year', env: { CORVANTA_CRAWLERS_PAUSE: '6000' } })
  await program.signIn()
})
afterAll(() => program?.close())

test('a look-up survives a reload: its tab stays busy, no second one starts, and its rows are stored', async () => {
  const open = async () => {
    await program.open('/claim/list')
    await program.page.getByRole('tab', { name: '산소발생기 청구내역' }).click()
  }
  const press = (name: string) => program.page.getByRole('button', { name, exact: true }).click()
  await open()
  await press('산소 청구내역 조회')
  await press('다음')
  const years = program.page.getByRole('dialog').locator('select')
  const year = (await years.locator('option').nth(2).getAttribute('value'))!
  await years.selectOption(year)
  await press('조회')
  await program.page.getByText('청구내역을 불러오는 중입니다...').waitFor()

  await program.page.evaluate(() => {
    document.title = 'old page'
    void window.DesktopBridge!.reloadPage()
  })
  await program.page.waitForFunction(() => document.title !== 'old page' && !!window.DesktopBridge)
  await open()
  await program.page.getByText('청구내역을 불러오는 중입니다...').waitFor()
  await press('산소 청구내역 조회')
  await program.page.getByText('이미 청구내역 조회가 진행 중입니다.').waitFor()

  const told = program.page.getByText(new RegExp(`^${year}-01-01 ~ ${year}-12-31 · `))
  await told.first().waitFor()
  expect(await told.first().innerText()).toMatch(/ · (\d+건 저장|조회된 내역이 없습니다\.)$/)
  await program.page.getByText('청구내역을 불러오는 중입니다...').waitFor({ state: 'detached' })
})
