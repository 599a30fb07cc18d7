import { expect, test } from 'vitest'
import { startProgram } from './start-program'

/** Claims of many patients in one run. */
const { program, page, button } = await startProgram({
  records: 'year',
  env: { CORVANTA_CRAWLERS_PAUSE: '400' },
  at: '/claim',
})

test('selected patients are claimed one after the other, while another page is open', async () => {
  await button('자동화 시작').click()
  const choice = page.getByRole('dialog', { name: '청구 자동화 대상 선택' })
  const offered = async () =>
    Number(/\/ (\d+)명/.exec(await choice.locator('.count').first().innerText())?.[1])
  const before = await offered()
  // Claims whose use is not over are not selected.
  await choice.getByLabel('전체 선택').check()
  await choice.getByLabel('전체 선택').uncheck()
  const patients = choice.locator('.row', { hasText: '청구등록' })
  for (const at of [0, 1, 2]) await patients.nth(at).locator('input').first().check()
  await button('청구 시작').click()
  await button('전체 진행 (3명)').click()
  await page.getByText('청구 자동화 진행 중 (1/3)').waitFor()
  await program.next('GET /automationFailure', { late: 12_000 })
  await program.open('/order')
  // The run shows its own progress. A notice would offer to end the wait for a single request of it.
  const noticed = page.locator('.WaitingNotice').waitFor({ timeout: 13_000 })
  await expect(noticed).rejects.toThrow('Timeout')
  await page.getByText('청구 자동화가 완료되었습니다').waitFor()
  await program.open('/claim')
  await page.getByText('청구 자동화 완료 (3/3)').waitFor()
  await button('자동화 시작').click()
  await choice.waitFor()
  expect(await offered()).toBe(before - 3)
  await page.keyboard.press('Escape')
}, 180_000)
