/*
 * Operates the client page as a user would and compares what appears with the records on the test
 * server. All tests share one page and one server, so each starts from the list, filters and
 * records that the previous ones left behind. Delayed responses and direct changes to the records
 * create the overlaps under test: input during loading, edits by a colleague and refused rows.
 */
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

const { page, server, button, dialog, row, notice } = await startPage({
  at: '/manage/client',
  // Adds 손님01 to 손님30. The phone number ends in the two digits of the name: 손님12 has 01077770012,
  // which the keyboard test searches for.
  records: (server) => {
    const { records } = server.as()
    const fields = { customer_type: '보장구', sub_type: '의료급여', manager: '김담당', address: '서울 1' }
    for (let number = 1; number < 31; number++) {
      const name = `손님${String(number).padStart(2, '0')}`
      const phone1 = `010777700${name.slice(-2)}`
      records.add('clients', {
        ...fields,
        name,
        phone1,
        number: `50010110000${number}`,
        address_num: '04524',
      })
    }
  },
})
/**
 * Looks the record up anew on each call, so it shows what the server holds at that moment. The
 * name must exist.
 */
const stored = (name: string) => server.as().records.first('clients', { name })!

/** Replaces the external address search, and finds this address at once. */
const found = { address: '부산 해운대구 2', zonecode: '48094', buildingName: '' }
// The function runs inside the browser and cannot see variables of the test, so the address is
// passed as an argument and the class is declared within.
await page.evaluate((found) => {
  class Postcode {
    constructor(readonly options: { oncomplete: (address: typeof found) => void }) {}
    open = () => this.options.oncomplete(found)
  }
  Object.assign(window, { daum: { Postcode } })
}, found)

test('filters chosen while the list loads are applied afterwards', async () => {
  await row('손님30').waitFor()
  // Holds the next list response back, so that the filter, page size and page number are chosen
  // while it is still pending.
  server.next('GET /getClients/:companykey', { late: 800 })
  await page.getByTitle('클릭하여 고객명 정렬').click()
  await button('보장구').click()
  await page.getByLabel('한 페이지의 고객 수').selectOption({ label: '20개씩 보기' })
  await button('2').click()
  await row('손님21').waitFor()
  // `count()` does not wait, so the row above has to appear first.
  expect(await page.locator('tr[data-row]').count()).toBe(11)
  await page.getByPlaceholder('고객명 또는 인정번호를 입력하세요').fill('아무도')
  await page.keyboard.press('Enter')
  const nothing = dialog('검색 결과 없음')
  // The message names both the search and the class filter, which shows that the filter chosen
  // during loading is still in force.
  await nothing.getByText('검색어: "아무도", 보장구 조건에 맞는 고객이 없습니다.').waitFor()
  await nothing.getByRole('button', { name: '확인' }).click()
  // Leaves an unfiltered list for the tests that follow.
  await button('모든 필터 초기화').click()
  await row('손님30').waitFor()
})

test('a client is found and opened by keyboard', async () => {
  await button('거래처 관리').press('Enter')
  await page.waitForURL('**/manage/company')
  await button('고객 관리').press('Enter')
  await page.locator('main:focus', { hasText: '고객 목록' }).waitFor()
  const search = page.getByRole('searchbox')
  await search.focus()
  // A paste event made by script inserts nothing by itself, so the value checked below comes from
  // the page's own handler, which turns "+82 10" into "010".
  await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text', '+82 10-7777-0012')
    document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  })
  expect(await search.inputValue()).toBe('010-7777-0012')
  // The visible rows are still the old ones.
  server.next('GET /getClients/:companykey', { late: 300 })
  // Both keys arrive before the delayed result. Opening 손님12 shows that they apply to the new rows
  // and not to those still visible.
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key)
  const edit = dialog('고객 정보 수정')
  await edit.waitFor()
  expect(await edit.getByLabel('고객명').inputValue()).toBe('손님12')
  await page.keyboard.press('Escape')
  // Closing the dialog returns the focus to its row; from the first row, ArrowUp leads back to the
  // search box.
  await page.locator('tr:focus', { hasText: '손님12' }).waitFor()
  await page.keyboard.press('ArrowUp')
  await page.locator('[role=searchbox]:focus').fill('')
  await page.keyboard.press('Enter')
  await row('손님30').waitFor()
})

test('an unfinished registration is kept; a new address brings its postcode', async () => {
  await button('고객 등록').click()
  const form = dialog('고객 등록')
  await form.getByLabel('고객명').fill('새봄')
  await form.getByLabel('카테고리').selectOption('보장구')
  await form.getByLabel('자격유형').selectOption('의료급여')
  // Changing the category after choosing 의료급여 discards that choice: the record is stored with 일반.
  await form.getByLabel('카테고리').selectOption('산소')
  await form.getByRole('button', { name: '취소' }).click()
  await button('고객 등록').click()
  expect(await form.getByLabel('고객명').inputValue()).toBe('새봄')
  // Without `exact`, the name would also match longer button names that contain it.
  await form.getByRole('button', { name: '등록', exact: true }).click()
  await notice('"새봄"고객이 성공적으로 등록되었습니다.').waitFor()
  expect(stored('새봄')).toMatchObject({ type: '비급여', customer_type: '산소', sub_type: '일반' })

  await row('손님30').click()
  const edit = dialog('고객 정보 수정')
  await edit.getByRole('button', { name: '주소 검색' }).first().click()
  // A colleague writes to the same client meanwhile.
  server.as().records.change('clients', stored('손님30').id, { remark: '동료의 메모' })
  await edit.getByRole('button', { name: '수정', exact: true }).click()
  await notice('"손님30" 고객 정보가 수정되었습니다.').waitFor()
  const moved = { address: found.address, address_num: found.zonecode, remark: '동료의 메모' }
  expect(stored('손님30')).toMatchObject(moved)
})

test('the grid saves hidden rows, keeps input made meanwhile, and shows refused rows', async () => {
  await button('고객 일괄수정').click()
  const grid = dialog('고객 일괄수정')
  const search = grid.getByPlaceholder('고객명 · 주민번호 · 연락처 검색')
  // The newest clients come first.
  const cell = (number: number, label: string) =>
    grid
      .locator('tr[data-row]')
      .nth(9 - number)
      .getByLabel(label, { exact: true })
  await search.fill('손님0')
  // The search matches 손님01 to 손님09. With the newest first, `cell(9)` is row 0 and `cell(1)` is
  // row 8.
  await expect.poll(() => grid.locator('tr[data-row]').count()).toBe(9)
  await cell(1, '주소').fill('대구 3')
  await cell(2, '비고').fill('하나')
  await cell(3, '비고').fill('둘')
  // Prepares two conflicts with unsaved input: one edited client disappears, another gets a
  // different phone number.
  server.as().records.remove('clients', { name: '손님03' })
  server.as().records.change('clients', stored('손님02').id, { phone1: '0101' })
  // Hides two of the three edited rows; the counter must still show 3.
  await search.fill('손님02')
  await expect.poll(() => grid.locator('tr[data-row]').count()).toBe(1)
  await grid.getByText('변경 3건').waitFor()

  server.next('PUT /bulkUpdateRecipients', { late: 1000 })
  await grid.getByRole('button', { name: '변경사항 저장' }).click()
  await dialog('변경사항 저장').getByText('3명의 고객 정보를 수정하시겠습니까?').waitFor()
  await dialog('변경사항 저장').getByRole('button', { name: '저장' }).click()
  await grid.getByText('저장 중...').waitFor()
  // Only 손님02 is visible now, so row 0, addressed as `cell(9)`, is that client. This input comes
  // after its first remark was sent.
  await cell(9, '비고').fill('하나 반')
  await dialog('일부 저장 실패').getByText('2명의 고객 정보가 수정되었습니다.').waitFor()
  await dialog('일부 저장 실패').getByRole('button', { name: '확인' }).click()
  // The refused row appears although the search for 손님02 would hide it. Two changes remain: this
  // one and the remark typed during saving.
  await grid.getByText('다른 사용자가 이미 삭제한 내용입니다.').waitFor()
  await grid.getByText('변경 2건').waitFor()
  // An address typed by hand clears the old postcode; the client whose address was untouched keeps
  // 04524.
  expect(stored('손님01')).toMatchObject({ address: '대구 3', address_num: null })
  expect(stored('손님02')).toMatchObject({ remark: '하나', phone1: '0101', address_num: '04524' })

  await grid.getByRole('button', { name: '닫기' }).last().click()
  const question = dialog('저장하지 않은 변경사항 2건이 있습니다. 닫으시겠습니까?')
  await question.getByRole('button', { name: '닫기' }).click()
  await grid.waitFor({ state: 'detached' })
})

test('deleting a client with a running rental shows a warning', async () => {
  const { records } = server.as()
  // The first order is tied to its client by name and phone, the second by name and care number,
  // so both ways of matching are covered.
  const { phone1, name } = stored('손님29')
  records.add('orders', { name, phone1, rental_type: 'o', delivery_status: 1 })
  const benefit = { name: '급여손님', number: 'L0011113333' }
  records.add('clients', { ...benefit, type: '급여', target: '일반' })
  records.add('orders', { ...benefit, line_kinds: 'rental', delivery_status: 1 })
  for (const [name, count] of [
    ['손님28', 0],
    ['손님29', 1],
    ['급여손님', 1],
  ] as const) {
    await page.getByRole('searchbox').fill(name)
    await page.keyboard.press('Enter')
    await row(name).getByRole('button', { name: '삭제' }).click()
    const question = dialog('고객 삭제')
    // The warning belongs to the same text as the question. Once that is visible, a count of 0
    // really means no warning.
    await question.getByText(`"${name}" 고객을 삭제하시겠습니까?`).waitFor()
    expect(await question.getByText('대여 중인 주문서가 1건 있습니다.').count()).toBe(count)
    // Cancelling closes the dialog for the next search and keeps the client.
    await question.getByRole('button', { name: '취소' }).click()
  }
})
