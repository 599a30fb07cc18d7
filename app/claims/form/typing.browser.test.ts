/*
 * Checks in a real page how the fields of a claim form take typed, composed and pasted text. The
 * page is opened once, on an order added to the server beforehand, and the tests use it in turn,
 * so each test fills its field first instead of relying on what the previous one left.
 */
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'
import { pasteText } from '@/testing/paste'
import { typeKorean } from '@/testing/type-korean'

const { page, server, open, field, notice } = await startPage()
const { num: orderId } = server.as().records.add('orders', { name: '김하늘', order_patient_type: '일반' })
await open('oxygen-claim', { orderId })
await page.getByText('발행 정보').click()

test('a field of a claim takes Hangul as it is composed', async () => {
  await field('성명').fill('')
  await typeKorean(page, '조영수', 'Tab')
  expect(await field('성명').inputValue()).toBe('조영수')
})

test.each([
  ['의사 면허번호', '76465', 1, '17', '7176465'],
  ['전화번호', '010-234-567', 4, '9a8', '010-9823-4567'],
  ['주민등록번호', '600101-12345', 2, '78', '607801-0112345'],
])('typing into the middle of %s leaves the cursor there', async (name, held, at, typed, shown) => {
  await field(name).fill(held)
  // Filling leaves the cursor at the end, so it walks back to `at`: '010-234-567' has 11
  // characters, and 7 steps reach the place after '010-'. There '9a8' adds only its digits, and
  // the hyphens move.
  for (let left = held.length - at; left; left--) await page.keyboard.press('ArrowLeft')
  await page.keyboard.type(typed)
  expect(await field(name).inputValue()).toBe(shown)
})

test.each([
  ['전화번호', ' 010-1234-5678\r\n', '010-1234-5678'],
  ['주민등록번호', '611111–1234567', '611111-1234567'],
  ['세금계산서 승인번호', '20260105-41000000-a1b2c3d4', '2026010541000000a1b2c3d4'],
  ['성명', '\u200b김하늘\u00a0'.normalize('NFD'), '김하늘'],
])('a text pasted into %s is cleaned before limits apply', async (name, pasted, shown) => {
  await field(name).fill('')
  await pasteText(page, pasted)
  expect(await field(name).inputValue()).toBe(shown)
})

test('a pasted number that is too long changes nothing', async () => {
  await field('전화번호').fill('010-1234-5678')
  // The paste replaces the whole selection, so only a refusal as a whole keeps the old number: 20
  // digits arrive where 11 fit.
  await page.keyboard.press('Control+A')
  await pasteText(page, '010-1111-2222, 02-333-4444')
  await notice('11자까지 입력할 수 있습니다').waitFor()
  expect(await field('전화번호').inputValue()).toBe('010-1234-5678')
})
