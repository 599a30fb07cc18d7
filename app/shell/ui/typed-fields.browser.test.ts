/*
 * Drives a date prompt in a real page: three refused inputs leave it open, then a valid one closes
 * it with a normalized date.
 */
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

const { page, button } = await startPage()

test('text that is no date is not stored over, neither by Enter nor by button', async () => {
  const core = await page.evaluateHandle<any>(`import('/core/index.ts')`)
  await core.evaluate(({ $dialog }) => {
    const asked = { type: 'date', title: '회수일', value: '2027-01-03', max: '2027-01-31' }
    // Not awaited, since the promise stays pending until an answer is given; `window` holds the
    // result for later reads.
    void $dialog.prompt(asked).then((answer: unknown) => Object.assign(window, { answer }))
  })
  const field = page.getByLabel('회수일').locator('input')
  const answer = () => page.evaluate(() => (window as any).answer)
  // November has no 31st, and 2027-02-01 is a real date but past `max`.
  for (const typed of ['1231', '20261131', '2027-02-01']) {
    await field.fill(typed)
    await page.keyboard.press('Enter')
    await button('확인').click()
    expect([await field.inputValue(), await answer()]).toEqual([typed, undefined])
    expect(await field.evaluate((input: HTMLInputElement) => input.matches(':focus:user-invalid'))).toBe(true)
  }
  await field.fill('2027. 1. 5. (화)')
  await page.keyboard.press('Enter')
  await expect.poll(answer).toBe('2027-01-05')
})
