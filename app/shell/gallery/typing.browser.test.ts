/*
 * Types Hangul through an input method and ends it while the last syllable is still being
 * composed, then checks that no syllable is lost, doubled or misplaced. The tests share one page
 * and run in order: the first ones use the fields section, the later ones click their way to
 * another one. The last two check instead that refused entries stay as typed and are found again
 * on saving.
 */
import { expect, test } from 'vitest'
import { findIn } from '@/testing/find'
import { startDevPage } from '@/testing/start-page'
import { pasteText } from '@/testing/paste'
import { typeKorean } from '@/testing/type-korean'

/** Shared fields, typed into as staff do: with the Korean input method. */
const { browser, origin } = await startDevPage()
const page = await browser.newPage({ viewport: { width: 1400, height: 900 }, reducedMotion: 'reduce' })
await page.goto(`${origin}/gallery?section=fields`)
const { field } = findIn(page)
const search = page.getByRole('searchbox').first()

test.each([
  ['a text', field(/^성명/)],
  ['a text area', field('메모')],
  ['a telephone number', field(/^연락처/)],
  ['a text with suggestions', field('처방 과')],
  ['a formatted text', field('모델명')],
  ['a search', search],
])('%s keeps an open syllable', async (_, box) => {
  // Four ways to leave an open syllable: to the next field, by a digit that belongs to the text,
  // by a click elsewhere, and by Enter.
  for (const end of ['Tab', '5', 'click', 'Enter']) {
    await box.fill('')
    await typeKorean(page, '조영수', end === 'click' ? undefined : end)
    if (end === 'click') await page.getByRole('heading', { name: '고객 정보' }).click()
    expect((await box.inputValue()).trim(), end).toBe(end === '5' ? '조영수5' : '조영수')
  }
})

test('Enter on an open syllable searches for the whole word, and an emptied box for everything', async () => {
  const asked = page.getByRole('searchbox').nth(1)
  await asked.click()
  await typeKorean(page, '김', 'Enter')
  const found = page.getByText('검색: 김', { exact: true })
  await found.waitFor()
  // One Backspace empties the box, since the finished syllable is a single character.
  await page.keyboard.press('Backspace')
  await found.waitFor({ state: 'detached' })
})

test('a formatted text changes around Hangul, and the cursor stays', async () => {
  const model = field('모델명')
  await model.fill('')
  await page.keyboard.type('hc')
  await typeKorean(page, '산소', '5')
  // Moves from the end to just before the Hangul, so x9 must land between HC and 산소. If formatting
  // threw the cursor to the end, the text would come out in another order.
  for (let left = 0; left < 3; left++) await page.keyboard.press('ArrowLeft')
  await page.keyboard.type('x9')
  expect(await model.inputValue()).toBe('HCX9산소5')
  await model.fill('-500')
  await page.keyboard.press('Home')
  await page.keyboard.type('hc')
  expect(await model.inputValue()).toBe('HC-500')
})

test('a cell of a table keeps its syllables', async () => {
  await page.getByText('입력하는 표').click()
  const cell = field('메모').first()
  await cell.fill('')
  await typeKorean(page, '조영수', 'Tab')
  expect(await cell.inputValue()).toBe('조영수')
})

test('a sheet keeps its syllables and cleans pasted text', async () => {
  await page.getByText('서류', { exact: true }).click()
  const name = field('고객명')
  await name.fill('')
  await typeKorean(page, '조영수', '5')
  expect(await name.innerText()).toBe('조영수5')
  await page.keyboard.press('Control+A')
  // The pasted text begins with a no-break space and has its syllables split into letters; the
  // sheet must drop the space and join the letters.
  await pasteText(page, '\u00a0김하늘'.normalize('NFD'))
  expect(await name.innerText()).toBe('김하늘')
  // The field holds 20 characters. After the 3 present ones a paste of 18 would make 21, so it is
  // refused as a whole, and typing goes on.
  await pasteText(page, '나'.repeat(18))
  await typeKorean(page, '조영수', '5')
  expect(await name.innerText()).toBe('김하늘조영수5')
  await page.keyboard.press('Control+A')
  // The 19 pasted characters replace the selection and leave room for one syllable, so the second
  // typed one is dropped.
  await pasteText(page, '나'.repeat(19))
  await typeKorean(page, '조영', 'Tab')
  expect(await name.innerText()).toBe(`${'나'.repeat(19)}조`)
})

test('an amount that is none stays when its row scrolls away, and saving leads back to it', async () => {
  await page.getByText('입력하는 표').click()
  await page.getByText('3,000줄').click()
  await field('메모').first().fill('확인')
  const amount = field('금액').nth(1)
  await amount.fill('5만')
  // Scrolls the row far out of view, so the refused text must be kept outside the row's own input.
  await page.locator('.TableArea .scroll').evaluate((area) => area.scrollTo(0, 50_000))
  await page.waitForTimeout(200)
  await page.getByRole('button', { name: /^저장/ }).click()
  await expect.poll(() => page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('5만')
  // The search now hides the row as well, and the message must still name the refused text.
  await page.getByPlaceholder('이름, 연락처, 메모').fill('없는 이름')
  await page.getByText('금액 "5만": 숫자로 입력해주세요. 예: 50,000').waitFor()
})

test('saving unfolds the section of a text that is no date', async () => {
  await page.getByText('카드 · 상태 · 진행').click()
  const day = field('처방일')
  // Four digits without a year are no date here, so the field holds a text that saving must
  // refuse.
  await day.fill('1231')
  await page.getByRole('button', { name: /^처방 정보/ }).click()
  expect(await day.isVisible()).toBe(false)
  await page.getByRole('button', { name: '그룹 만들기' }).click()
  // A hidden input cannot take the focus, so the section must have unfolded first.
  await expect.poll(() => day.evaluate((input) => input === document.activeElement)).toBe(true)
})
