/*
 * Drives the recipient dialog in a browser against a test server: an existing client is converted,
 * then a new one is registered in the dialog opened again. Both parts check the stored client
 * records, and the second relies on the conversion made in the first.
 */
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

const people = [
  ['김영수', '3307101000001'],
  ['김영수', '5602252000002'],
]
const { page, server, open, dialog } = await startPage({
  records: (server) => {
    for (const [name, number] of people)
      server.as().records.add('clients', { name, number, customer_type: '산소', sub_type: '일반' })
  },
})
const box = dialog('기초수급자 등록')
/**
 * A client without a number gives an entry that starts with a comma, such as ",산소,기초".
 */
const classes = (name: string) =>
  server
    .as()
    .records.list('clients', { name })
    .map(({ digits, customer_type, sub_type }) => [digits, customer_type, sub_type].join())

test('one of two namesakes becomes a recipient, and a new recipient is registered', async () => {
  await open('basic-recipient')
  await box.getByPlaceholder('성명 검색').fill('김영수')
  await box.getByRole('row', { name: /김영수 560225-2000002/ }).click()
  // Refuses just one request, so the second click on the same button succeeds.
  server.next('PUT /bulkUpdateTarget', { refused: 409, reply: { message: '잠시 후 다시 시도해주세요.' } })
  await box.getByRole('button', { name: '기초로 전환' }).click()
  await dialog('오류').getByText('잠시 후 다시 시도해주세요.').waitFor()
  await dialog('오류').getByRole('button', { name: '확인' }).click()
  await box.getByRole('button', { name: '기초로 전환' }).click()
  await dialog('1명 기초로 전환 완료').waitFor()
  await box.waitFor({ state: 'detached' })
  // The other namesake keeps 일반: the chosen row decides, not the name.
  expect(classes('김영수')).toEqual(['3307101000001,산소,일반', '5602252000002,산소,기초'])

  await open('basic-recipient')
  await box.getByRole('tab', { name: '신규 기초수급자 등록' }).click()
  await box.locator('input:focus').and(box.getByPlaceholder('고객명을 입력하세요')).fill('오새롬')
  // The input stays while another tab is open, and closing asks first.
  await box.getByRole('tab', { name: '기초수급자 → 산소 일반' }).click()
  // The number is shown although the namesake is not in this list.
  await box.getByRole('row', { name: /김영수 560225-2000002/ }).waitFor()
  await page.keyboard.press('Escape')
  // The first button of the question must keep the dialog open, since the next steps still work in
  // it.
  await page.locator('.MessageDialog').getByRole('button').first().click()
  await box.getByRole('tab', { name: '신규 기초수급자 등록' }).click()
  // The name is not typed again, so the record checked below also proves that the input survived.
  await box.getByRole('button', { name: '기초수급자 등록' }).click()
  await box.waitFor({ state: 'detached' })
  expect(classes('오새롬')).toEqual([',산소,기초'])
})
