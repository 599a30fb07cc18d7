/*
 * Drives two bulk dialogs in a browser page and checks the clients that the server then holds. The
 * orders are stored once before the page starts, and both tests share the same server. The second
 * test relies on the first, which creates one of the two namesakes whose classes are compared at
 * the end.
 */
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

/**
 * The first two share a name and differ only in their number. The last has no number, so it is
 * listed as impossible to match.
 */
const people = [
  ['정새봄', '3307101000001'],
  ['정새봄', '5602252000002'],
  ['한가을', 'L0012345678'],
  ['매장판매', ''],
]
const { page, server, open, dialog } = await startPage({
  records: (server) => {
    const { records } = server.as()
    for (const [name, number] of people) records.add('orders', { name, number, phone1: '01012345678' })
  },
})
const stored = (name: string) => server.as().records.list('clients', { name })
const answer = () => page.evaluate(() => (window as { answer?: unknown }).answer)

test('only the ticked customers of orders become clients, not their namesakes', async () => {
  await open('bulk-match')
  const box = dialog('고객 일괄 매칭')
  // Without `exact`, the name would also match the button 신규 등록 대상, because Playwright looks for
  // part of the name.
  await box.getByRole('button', { name: '등록', exact: true }).click()
  await box.getByText('등록할 고객을 선택해주세요.').waitFor()
  await box.getByRole('button', { name: /매칭 불가/ }).click()
  await box.getByText('매장판매').waitFor()
  expect(await box.getByRole('button', { name: '등록', exact: true }).count()).toBe(0)
  await box.getByRole('button', { name: /신규 등록 대상/ }).click()

  // A filter ticks the rows that it shows and unticks the others.
  await box.getByRole('row', { name: /330710-1000001/ }).click()
  await box.getByRole('button', { name: '급여', exact: true }).click()
  await box.getByText('선택 1명').waitFor()
  // Playwright refuses to click when several elements match, so the first 전체 is chosen explicitly.
  await box.getByRole('button', { name: '전체', exact: true }).first().click()
  await box.getByRole('row', { name: /한가을/ }).click()
  // A click on a row toggles it. After these clicks only this customer is still ticked, as the
  // message about 1명 and the stored rows confirm.
  await box.getByRole('row', { name: /560225-2000002/ }).click()
  await box.getByLabel('자격유형').selectOption('기초')
  await box.getByRole('button', { name: '등록', exact: true }).click()
  await dialog('등록 완료').getByText('1명의 고객이 등록되었습니다.').waitFor()
  await dialog('등록 완료').getByRole('button', { name: '확인' }).click()
  await expect.poll(answer).toBe(true)
  expect(stored('정새봄').map(({ digits, sub_type }) => [digits, sub_type])).toEqual([
    ['5602252000002', '기초'],
  ])
  expect(stored('한가을')).toEqual([])
})

test('the class of only one of two namesakes is changed; a refusal keeps the input', async () => {
  const { records } = server.as()
  records.add('clients', {
    name: '정새봄',
    number: people[0][1],
    customer_type: '보장구',
    sub_type: '의료급여',
  })
  await open('bulk-target-change')
  const box = dialog('대상 일괄 변경')
  await box.getByRole('row', { name: /정새봄 330710-1000001/ }).click()
  // The search hides the ticked row but does not untick it: the change below still reaches that
  // client.
  await box.getByPlaceholder('고객명 검색').fill('없는 이름')
  await box.getByText('검색 결과가 없습니다.').waitFor()
  await box.getByRole('button', { name: '변경', exact: true }).click()
  await box.getByText('카테고리 또는 자격유형 중 하나 이상을 선택해주세요.').waitFor()

  const [category, subType] = [1, 2].map((at) => box.locator('.change select').nth(at - 1))
  await subType.selectOption('의료급여')
  await category.selectOption('산소')
  // The category decides which types can be chosen: 의료급여, selected just before, is no longer
  // offered for 산소.
  expect(await subType.locator('option').allInnerTexts()).toEqual(['변경안함', '일반', '기초', '차상위'])
  await subType.selectOption('차상위')
  // Only the next request is refused. The second click succeeds without new input, which shows
  // that the dialog kept its selection.
  server.next('PUT /bulkUpdateTarget', { refused: 409, reply: { message: '잠시 후 다시 시도해주세요.' } })
  await box.getByRole('button', { name: '변경', exact: true }).click()
  await dialog('변경 실패').getByText('잠시 후 다시 시도해주세요.').waitFor()
  await dialog('변경 실패').getByRole('button', { name: '확인' }).click()
  await box.getByRole('button', { name: '변경', exact: true }).click()
  await dialog('변경 완료').waitFor()
  const classes = stored('정새봄').map((row) => [row.digits, row.customer_type, row.sub_type])
  // Sorting compares the rows as text, starting with the digits, so the order in which the server
  // lists them does not matter.
  expect(classes.sort()).toEqual([
    ['3307101000001', '산소', '차상위'],
    ['5602252000002', '일반', '기초'],
  ])
})
