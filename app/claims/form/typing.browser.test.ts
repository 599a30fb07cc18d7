import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'
import { typeKorean } from '@/testing/type-korean'

const { page, server, open, field } = await startPage()
const { num: orderId } = server.as().records.add('orders', { name: '김하늘', order_patient_type: '일반' })
await open('oxygen-claim', { orderId })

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
  for (let left = held.length - at; left; left--) await page.keyboard.press('ArrowLeft')
  await page.keyboard.type(typed)
  expect(await field(name).inputValue()).toBe(shown)
})
