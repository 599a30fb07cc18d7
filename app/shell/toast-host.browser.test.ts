/*
 * Runs toasts in a real page, because the outcome depends on pointer position and layout. The
 * tests share one page and run in order, so each test closes the toasts that would disturb it or
 * finds its own by text.
 */
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

const { page, notice } = await startPage()
const notify = await page.evaluateHandle<any>(`import('/core/dialogs/notify.ts')`)
const middleOf = async (text: string) => {
  const { x, y, width, height } = (await notice(text).boundingBox())!
  return [x + width / 2, y + height / 2] as const
}

test('a pointer keeps a toast open only if it came after the toast', async () => {
  const show = async (text: string) => {
    // The callback runs in the page and can't see variables of the test, so the text is passed as
    // an argument.
    await notify.evaluate(({ $toast }, text) => $toast.success(text, '', { duration: 2000 }), text)
    await page.locator('[data-mounted=true]', { hasText: text }).waitFor()
  }
  await page.mouse.move(600, 600)
  await show('첫째')
  const place = await middleOf('첫째')
  await page.mouse.move(...place)
  // Longer than the duration of 2000 ms, so only the pointer can have kept the toast.
  await page.waitForTimeout(2500)
  expect(await notice('첫째').isVisible()).toBe(true)
  await page.mouse.move(600, 600)
  await notice('첫째').waitFor({ state: 'detached' })

  // Now the pointer waits where the first toast was. The small move after the second one appears
  // must not hold it open.
  await page.mouse.move(...place)
  await show('둘째')
  await page.mouse.move(place[0] + 2, place[1])
  await notice('둘째').waitFor({ state: 'detached' })
})

test('toasts that stay take one line over the header', async () => {
  for (const title of ['청구 중단', '청구 실패'])
    await notify.evaluate(
      ({ $notify }, title) =>
        $notify('warning', title, '첫 줄\n둘째 줄이 길어서 한 줄에 들어가지 않습니다.', { stays: true }),
      title,
    )
  const bottom = async () => {
    const { y, height } = (await notice('청구 실패').boundingBox())!
    return y + height
  }
  // Polls, since the position may still be changing.
  await expect.poll(bottom).toBeLessThanOrEqual(50)
  await notice('청구 실패').getByRole('button', { name: '알림 닫기' }).click()
  await notice('청구 실패').waitFor({ state: 'detached' })
  expect(await notice('청구 중단').getAttribute('data-visible')).toBe('true')
})
