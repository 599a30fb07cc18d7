/*
 * Drives the account page in a browser and compares what it shows with the records on the test
 * server. The tests share one page and one set of records and run in order, so each mostly uses
 * customers of its own and closes its windows for the next. `server.next` makes the next request
 * to a route fail, lose its answer or take longer. Records added or changed through `server.as()`
 * stand for events the page has not been told about.
 */
import { readFile } from 'node:fs/promises'
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { readWorkbook, writeWorkbook, type Row } from '../../../server/engine'
import { startPage } from '@/testing/start-page'

const own = { PAYMASDT: '20260105', RCPENDDT: '20991231', RESULTCD: 'D000', PAYITEMNM: '기타' }
const { page, server, open, button, dialog, row } = await startPage({
  at: '/account',
  records: (server) => {
    // `fields` come last, so a test can override the defaults in `own`.
    const add = (fields: Row) => server.as().records.add('virtual_accounts', { ...own, ...fields })
    add({ CUSNM: '이바다', MOBILENO: '01011112222', VANO: '794300000000001', PAYITEMAMT: 7000 })
    add({ CUSNM: '이바다', MOBILENO: '01099998888', VANO: '794300000000002', PAYITEMAMT: 8000 })
  },
})
/**
 * Reads the server's records, not the page: a success message alone would not prove that exactly
 * one account was stored.
 */
const sent = (where: Row) => server.as().records.list('virtual_accounts', where)
/**
 * Accounts without a result yet count as listed; those with any other code than D000 were refused.
 */
const isListed = ({ RESULTCD }: Row) => RESULTCD === null || RESULTCD === 'D000'
/**
 * Without `exact`, "등록" would also match longer names such as "가상계좌 채번 등록".
 */
const press = (name: string, within: Pick<typeof page, 'getByRole'> = page) =>
  within.getByRole('button', { name, exact: true }).click()
const field = (within: Locator, name: string) => within.getByLabel(new RegExp(`^${name}`))
async function fill(within: Locator, name: string, phone: string, amount: string) {
  await field(within, '고객명').fill(name)
  await field(within, '연락처').fill(phone)
  await field(within, '항목명').selectOption('기타')
  await field(within, '입금금액').fill(amount)
}
/**
 * Waits until the dialog is gone, so that a later dialog with the same title is not mistaken for
 * this one.
 */
const close = async (title: string, by = '확인') => {
  await press(by, dialog(title))
  await dialog(title).waitFor({ state: 'detached' })
}

test('an account is sent once although the response is lost, and a second one for the same amount only after a question', async () => {
  await press('가상계좌 발송')
  const window = dialog('가상계좌 발송')
  await press('등록', window)
  await close('입력 확인')
  await window.getByText('입금금액은 최소 500원 이상이어야 합니다.').waitFor()
  await fill(window, '김하늘', '010-1234-5678', '50000')
  // The HTTP status is 200 and the failure is in the body alone. The form must still treat it as a
  // failure, and nothing may be stored.
  server.next('POST /virtualaccount/create', { refused: 200, reply: { code: 503 } })
  await press('등록', window)
  await close('서버 사용량 초과')
  expect(sent({ CUSNM: '김하늘' })).toHaveLength(0)

  // The account is stored but the answer never arrives. The form has to find out by itself that it
  // succeeded, and the double click must not send a second account.
  server.next('POST /virtualaccount/create', { lost: true })
  await window.getByRole('button', { name: '등록', exact: true }).dblclick()
  await close('완료')
  await window.waitFor({ state: 'detached' })
  expect(sent({ CUSNM: '김하늘' })).toMatchObject([{ PAYITEMAMT: 50000, RCPENDDT: '20991231' }])
  await row('김하늘').waitFor()

  // The account exists, but this form does not know it.
  await press('가상계좌 발송')
  // The phone number has no hyphens this time, yet the account sent for 010-1234-5678 must be
  // recognised.
  await fill(window, '김하늘', '01012345678', '50000')
  await press('등록', window)
  await close('이미 발송한 가상계좌가 있습니다', '취소')
  expect(sent({ CUSNM: '김하늘' })).toHaveLength(1)
  await press('등록', window)
  await close('이미 발송한 가상계좌가 있습니다', '한 번 더 발송')
  await close('완료')
  expect(sent({ CUSNM: '김하늘' })).toHaveLength(2)
})

test('after an unknown outcome the next attempt asks, and an account that appears late counts as the first one', async () => {
  const customer = { CUSNM: '최별', MOBILENO: '01077778888' }
  await press('가상계좌 발송')
  const window = dialog('가상계좌 발송')
  await fill(window, '최별', '01077778888', '12000')
  // Nothing is stored here, but the page cannot tell that from a 500, so the next attempt has to
  // ask before sending.
  server.next('POST /virtualaccount/create', { refused: 500 })
  await press('등록', window)
  await close('오류')
  await press('등록', window)
  await close('앞선 발송의 결과를 아직 모릅니다', '취소')
  // Plays the first request arriving late. The next attempt finds this account and reports success
  // instead of sending another, so one record remains.
  server.as().records.add('virtual_accounts', { ...own, ...customer, PAYITEMAMT: 12000 })
  await press('등록', window)
  await close('완료')
  expect(sent(customer)).toHaveLength(1)
})

test('of two accounts sent at the same moment, the later one can be deleted', async () => {
  const customer = { CUSNM: '문보라', MOBILENO: '01066667777' }
  await press('가상계좌 발송')
  const window = dialog('가상계좌 발송')
  await fill(window, '문보라', '01066667777', '15000')
  // Holds back the answer, which leaves time to add a rival account while the form is still
  // waiting.
  server.next('POST /virtualaccount/create', { late: 1500 })
  await press('등록', window)
  await expect.poll(() => sent(customer).length).toBe(1)
  // Added only after the first account is stored, which makes this one the later of the two.
  server
    .as()
    .records.add('virtual_accounts', { ...own, ...customer, VANO: '794300000000077', PAYITEMAMT: 15000 })
  const question = dialog('가상계좌가 동시에 두 번 발송되었습니다')
  await question.getByRole('row', { name: /794300000000077/ }).waitFor()
  await press('나중 계좌 삭제', question)
  await expect.poll(() => sent(customer).map(({ VANO }) => VANO)).not.toContain('794300000000077')
  expect(sent(customer)).toHaveLength(1)
  await page.keyboard.press('Escape')
})

test('an account number stays with its customer, whatever name or phone number is typed next', async () => {
  await press('가상계좌 발송')
  const window = dialog('가상계좌 발송')
  await fill(window, '이바다', '01011112222', '9000')
  await window.getByText('계좌발급내역이 있는 연락처입니다.').waitFor()
  const choose = async () => {
    await press('내역불러오기', window)
    await dialog('가상계좌 고객 불러오기')
      .getByRole('row', { name: /010-1111-2222/ })
      .click()
    // The number is filled in after the click, so it is polled rather than read once.
    await expect.poll(() => field(window, '가상계좌번호').inputValue()).toBe('794300000000001')
  }
  await choose()
  // A different name means a different customer, so the chosen number must give way to a new one.
  await field(window, '고객명').fill('박나무')
  expect(await field(window, '가상계좌번호').inputValue()).toBe('신규생성')

  await choose()
  // Same name, other phone number: this may be the same person, so the form asks whose account it
  // is.
  await field(window, '연락처').fill('01099998888')
  await press('등록', window)
  await dialog('같은 사람이 맞습니까?').getByText('이바다 (010-1111-2222)').waitFor()
  await close('같은 사람이 맞습니까?', '새 계좌로 발송')
  await close('완료')
  // The amount tells the new account from the one of 8000 that this phone number had from the
  // start.
  const [{ VANO }] = sent({ MOBILENO: '01099998888', PAYITEMAMT: 9000 })
  expect(VANO).not.toBe('794300000000001')
})

test("for an order, an oxygen patient pays a tenth, and only the customer's own accounts are listed", async () => {
  const lines = [
    { name: '에버플로', item: { subcategory: '산소발생기' }, trade: '대여', quantity: 1, price: 300_000 },
    { name: '마스크', item: {}, trade: '구입', quantity: 2, price: 5_000 },
  ]
  const customer = { name: '이바다', phone1: '010-1111-2222', number: '' }
  await open('virtual-account', { orderId: 7, customer, lines, isOxygenTherapy: true })
  const window = dialog('가상계좌발송')
  const amount = field(window, '입금금액')
  // A tenth of the whole order: (300,000 + 2 × 5,000) / 10 = 31,000.
  expect(await amount.inputValue()).toBe('31,000')
  // The other account belongs to another customer with the same name.
  await window.getByRole('row', { name: /794300000000001/ }).waitFor()
  expect(await window.getByRole('row', { name: /이바다/ }).count()).toBe(1)
  await window.getByLabel(/에버플로/).uncheck()
  // Without the oxygen generator the reduction no longer applies, and the masks cost their full 2
  // × 5,000.
  expect(await amount.inputValue()).toBe('10,000')
  await field(window, '항목명').selectOption('본인부담금')
  await press('발송', window)
  await close('완료')
  // The account just sent joins the earlier one in the list, and the window stays open.
  await expect.poll(() => window.getByRole('row', { name: /이바다/ }).count()).toBe(2)
  await press('취소', window)
})

test('an account that was paid meanwhile is not deleted, and comments belong to one account', async () => {
  await press('전체', page.locator('.DateRange'))
  await row('010-9999-8888').first().click()
  const window = dialog('계좌 상세정보')
  await window.getByRole('row', { name: /8,000/ }).click()
  await window.getByPlaceholder('댓글을 입력하세요').fill('통화함')
  await press('등록', window)
  await window.getByText('(1건)').waitFor()
  const [{ REGSEQ }] = sent({ VANO: '794300000000002' })
  // The deposit arrives while the window still shows the account as unpaid.
  server.as().records.change('virtual_accounts', REGSEQ, { REGDT: '20260106', PAYDAY: '20260106101112' })
  await press('삭제', window.locator('.ModalFooter'))
  await close('삭제하시겠습니까?', '삭제')
  await close('입금여부가 바뀌었습니다')
  // The window now shows the time of the deposit, so it has taken over the new state as well as
  // stopping the deletion.
  await window.getByText('2026-01-06 10:11:12').waitFor()
  expect(sent({ REGSEQ })).toHaveLength(1)
  await press('닫기', window.locator('.ModalFooter'))
})

test('the account in the question is deleted, even if another one is clicked meanwhile', async () => {
  const customer = { CUSNM: '윤솔', MOBILENO: '01022223333' }
  for (const PAYITEMAMT of [5100, 5200]) {
    server.as().records.add('virtual_accounts', { ...own, ...customer, PAYITEMAMT })
  }
  // The two records were added directly on the server, so the list is queried again.
  await press('날짜조회')
  await row('윤솔').first().click()
  const window = dialog('계좌 상세정보')
  await window.getByRole('row', { name: /5,100/ }).click()
  // Importing the module inside the page gives the instance the page already uses, so changing its
  // `$globalState` changes the current user. A handle is needed because a module cannot be passed
  // out of the browser as a value.
  const core = await page.evaluateHandle<any>(`import('/core/index.ts')`)
  const setUser = (id: string) => core.evaluate(({ $globalState }, id) => void ($globalState.id = id), id)
  // For this user the deletion ends in a notice, and both accounts remain for the attempt as
  // admin.
  await setUser('test')
  await press('삭제', window.locator('.ModalFooter'))
  await close('삭제하시겠습니까?', '삭제')
  await close('시연용 계정')
  await setUser('admin')
  // Slows down the list request made during the deletion, so that the click on the other account
  // falls in between.
  server.next('POST /virtualaccount/getlist', { late: 1000 })
  await press('삭제', window.locator('.ModalFooter'))
  await close('삭제하시겠습니까?', '삭제')
  await window.getByRole('row', { name: /5,200/ }).click()
  await close('삭제완료')
  // An array here must also match in length: 5100 is gone and 5200, selected last, is still there.
  expect(sent(customer)).toMatchObject([{ PAYITEMAMT: 5200 }])
})

test('a refused account is requested again once, although the response is lost', async () => {
  const phone = { CUSNM: '한들', MOBILENO: '01055556666' }
  const refused = { ...own, ...phone, VANO: '794300000000009', PAYITEMAMT: 6000, RESULTCD: 'E211' }
  const { REGSEQ } = server.as().records.add('virtual_accounts', refused)
  await press('날짜조회')
  await page.locator('.AccountTable button', { hasText: '등록실패' }).click()
  await row('한들').click()
  server.next('POST /virtualaccount/resend_and_recreate', { lost: true })
  await press('계좌 재발송')
  await close('재발송하시겠습니까?', '재발송')
  await close('재발송 완료')
  await button('계좌 재발송').waitFor({ state: 'detached' })
  // The same REGSEQ shows that the record was renewed, not joined by a second one.
  expect(sent(phone)).toMatchObject([{ REGSEQ, send_count: 2, RESULTCD: 'D000' }])
  await press('닫기', dialog('계좌 상세정보').locator('.ModalFooter'))
})

test('refused account numbers are reported, and a repeated import asks first', async () => {
  // The label and the empty row are skipped without a report, and the hyphens are not stored.
  const numbers = [['가상계좌'], ['79-7777-000001'], [''], ['79-8888-000002']]
  const choose = async (rows: string[][]) => {
    const buffer = await writeWorkbook({ name: '계좌', headers: ['은행에서 받은 목록'], rows })
    // With no MIME type and an extension in capitals, the file has to be recognised by its name
    // regardless of case.
    const file = { name: '계좌.XLSX', mimeType: '', buffer }
    await page.locator('input[type=file][accept*=".xls"]').setInputFiles(file)
  }
  const count = () =>
    server.as().records.count('virtual_account_numbers', { acc: ['797777000001', '798888000002'] })
  await press('가상계좌 채번 등록')
  // The header is row 1 and `numbers` fill rows 2 to 5, so the three bad values are reported as
  // rows 6 to 8. The last is a long number that lost its digits to scientific notation.
  await choose([...numbers, ['이하여백'], ['2개'], ['7.943E+13']])
  await dialog('계좌번호가 아닌 값이 있습니다')
    .getByText(/6행: 이하여백\s*7행: 2개\s*8행: 7\.943E\+13/)
    .waitFor()
  await close('계좌번호가 아닌 값이 있습니다')
  // One bad value stops the whole import, including the two good numbers.
  expect(count()).toBe(0)
  await choose(numbers)
  await close('가상계좌 채번 등록 완료')
  expect(count()).toBe(2)
  await press('가상계좌 채번 등록')
  await choose(numbers)
  await dialog('이미 등록된 계좌번호가 있습니다').getByText('2개 중 2개').waitFor()
  await close('이미 등록된 계좌번호가 있습니다', '등록')
  const result = dialog('가상계좌 채번 등록 실패')
  await result.getByText('이미 등록된 계좌번호입니다.').first().waitFor()
  // Going on after the question does not store the numbers twice; each stays registered once.
  expect(count()).toBe(2)
  await close('가상계좌 채번 등록 실패')
})

test('the workbook contains all accounts of the chosen state, also those grouped in one row', async () => {
  await press('전체', page.locator('.DateRange'))
  await page.locator('.AccountTable button', { hasText: '전체' }).click()
  await press('가상계좌 엑셀 다운로드')
  // Waiting starts before the click, as the download event could otherwise be missed.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    press('다운로드', dialog('엑셀 다운로드')),
  ])
  expect(download.suggestedFilename()).toMatch(/^가상계좌목록_\d{8}_\d{4}\.xlsx$/)
  const rows = readWorkbook(await readFile(await download.path()))
  // Counts the accounts left by all tests above, such as both of 김하늘, so a workbook with one line
  // per customer would be too short.
  expect(rows).toHaveLength(server.as().records.list('virtual_accounts').filter(isListed).length)
})
