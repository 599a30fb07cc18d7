/*
 * Drives the intake page in a browser: a new customer is taken through to a stored record and an
 * order form, is then found again by telephone number, and a registered client's card is corrected
 * from a consultation. The tests share one page and one server and must run in order, because the
 * second one deletes the consultation and searches for the client that the first one stored.
 */
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

const { page, server, dialog } = await startPage({ at: '/intake' })
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
const consultations = () => server.as().records.list('intake_records')
const clients = () => server.as().records.list('clients', { name: '오새롬' })

test('a consultation creates a record and a client, and fills in an order', async () => {
  await press('응대 시작')
  await press(/^신규 손님/)
  await page.getByRole('button', { name: '다음' }).and(page.locator(':disabled')).waitFor()
  const typed = { 이름: '오새롬', 주민등록번호: '650101-2000001', 연락처: '01022223333' }
  for (const [label, text] of Object.entries(typed))
    await page.getByRole('textbox', { name: new RegExp(`^${label}`) }).fill(text)
  await press('다음')
  await press(/^산소발생기/)
  await press(/^기초생활수급자/)
  // A new customer with oxygen and basic livelihood needs six documents. Marking the first and the
  // sixth as ready gives 2 of 6 here and four missing ones on the last step.
  const ready = page.getByRole('tab', { name: '준비완료' })
  await ready.first().click()
  await ready.nth(5).click()
  await page.getByText('준비 2 / 6건').waitFor()
  await press('다음')
  await page.getByText('서류 4건 미비').waitFor()
  await page.getByText('010-2222-3333').waitFor()

  // The response is lost, but the record is stored, and only once.
  const before = consultations().length
  server.next('POST /intake/save', { lost: true })
  await press('응대 기록 저장')
  await page.getByRole('button', { name: '저장 완료 · 이력에 추가됨' }).waitFor()
  expect(consultations()).toHaveLength(before + 1)
  // The number is stored without its hyphen, and the answers `oxygen` and `basic` become the
  // category 산소 and the class 기초.
  expect(clients()).toMatchObject([{ digits: '6501012000001', customer_type: '산소', sub_type: '기초' }])

  // Other pages don't end a consultation.
  await page.getByRole('link', { name: '재고' }).first().click()
  await page.waitForURL(/productlist/)
  await page.goBack()
  await page.getByRole('button', { name: '저장 완료 · 이력에 추가됨' }).waitFor()

  // The finished consultation stays in the history with its four missing documents. Opening it
  // there and going back one step shows that the two ready marks were stored too.
  await press('신규 고객 응대 이동')
  await page.getByRole('button', { name: /오새롬.*미비 4/ }).click()
  await press('이전')
  await page.getByText('준비 2 / 6건').waitFor()
  await press('다음')
  await press('주문서 입력 이동')
  const fields = dialog('주문서 입력').locator('input')
  await fields.first().waitFor()
  // What a field contains is a property and not text on the page, so the values are read from the
  // elements.
  const values = await fields.evaluateAll((all) => all.map((one) => (one as HTMLInputElement).value))
  expect(values).toEqual(expect.arrayContaining(['오새롬', '650101-2000001']))
  await page.keyboard.press('Escape')
  await dialog('작성 중인 주문서를 닫을까요?').getByRole('button', { name: '닫기' }).click()
  await page.goBack()
  // Moving on to the order ends the consultation, unlike the visit to another page above, so going
  // back leads to the start.
  await page.getByRole('button', { name: '응대 시작' }).waitFor()
})

test('a client is found by telephone number; deleting a stored consultation does not open it', async () => {
  await page.goto(new URL('/intake', page.url()).href)
  await page.locator('.HistoryPanel li').first().hover()
  await page.getByTitle('삭제').first().click()
  await dialog('삭제 확인').getByRole('button', { name: '삭제' }).click()
  await dialog('안내').getByText('기록이 삭제되었습니다.').waitFor()
  await dialog('안내').getByRole('button', { name: '확인' }).click()
  await page.getByRole('button', { name: /오새롬/ }).waitFor({ state: 'detached' })

  // Pressing the start button works only if the start view is still there, so this also proves
  // that the deletion opened nothing.
  await press('응대 시작')
  await press(/^기존 등록 손님/)
  await page.getByPlaceholder('이름 · 연락처 검색').fill('010-2222-3333')
  // The client outlives the deleted consultation. The row shows the birth date 65.01.01, taken
  // from the number 650101.
  await press(/오새롬 ?65.01.01/)
  expect(await page.getByRole('textbox', { name: /^이름/ }).inputValue()).toBe('오새롬')
})

test('what a consultation says about a registered client is stored after a question', async () => {
  const { records } = server.as()
  const client = { name: '한결', phone1: '010-5555-0000', customer_type: '일반', sub_type: '일반' }
  const { id } = records.add('clients', client)
  // The membership is linked by `client_id`, so that the change to 기초 has a transfer to report
  // below.
  records.add('cms_members', { member_id: 'M-9', member_name: '한결', client_id: id, status: 1 })
  await page.goto(new URL('/intake', page.url()).href)
  await press('응대 시작')
  await press(/^기존 등록 손님/)
  await page.getByPlaceholder('이름 · 연락처 검색').fill('한결')
  await press(/한결/)
  await page.getByRole('textbox', { name: /^주민등록번호/ }).fill('480302-1000009')
  await page.getByRole('textbox', { name: /^연락처/ }).fill('010-5555-1111')
  await press('다음')
  await press(/^산소발생기/)
  await press(/^기초생활수급자/)
  await press('다음')
  await press('주문서 입력 이동')
  const question = dialog('고객 카드도 수정할까요?')
  // The card was 일반, a category that allows no other class, so it takes 산소 from the chosen item
  // along with the new class.
  await question.getByRole('row', { name: '자격유형 일반 산소 · 기초' }).waitFor()
  await question.getByRole('button', { name: '카드 수정' }).click()
  await page.getByText('CMS 자동이체가 남아 있습니다').waitFor()
  await dialog('주문서 입력').waitFor()
  expect(records.list('clients', { name: '한결' })).toMatchObject([
    { number: '480302-1000009', phone1: '010-5555-1111', customer_type: '산소', sub_type: '기초' },
  ])
})
