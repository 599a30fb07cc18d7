/*
 * Drives the administration pages in a browser against a test server whose records the tests read
 * and change directly. One page and one server serve the whole run, so the tests depend on their
 * order: records, logins and open dialogs that one test leaves are what the next one finds.
 * `server.next` prepares the reply to a coming request, which lets a test show a refusal first and
 * a successful retry after it. The first tests work with the login from `startPage`; later ones
 * switch it with `enter`.
 */
import { expect, test } from 'vitest'
import { todayInKorea } from '@/core/text/format'
import { signIn } from '@/testing/sign-in'
import { startPage } from '@/testing/start-page'

const { page, server, origin, open, dialog } = await startPage({
  at: '/manage/system',
  // Adds a second company whose sharing request is still waiting. The sharing test approves it,
  // and the retry test later looks for the same name in the reloaded list.
  records: (server) => {
    const { allRecords, company } = server.as()
    const other = allRecords.add('companies', { name: '은빛의료기', ceo_name: '김은빛', bnum: '1108600448' })
    allRecords.add('company_shares', { requester: other.num, target: company, status: 'waiting' })
  },
})
/**
 * Names must match exactly, so '등록' does not hit '문서 등록'. Without `within` the whole page is
 * searched, and `first()` decides if several buttons share the name.
 */
const press = (name: string, within: Pick<typeof page, 'getByRole'> = page) =>
  within.getByRole('button', { name, exact: true }).first().click()
/**
 * Finds a card by the heading inside it, so the helper keeps working if the cards change places.
 */
const card = (title: string) => page.locator('.Card', { has: page.getByRole('heading', { name: title }) })

test('a colleague can become an administrator; the last administrator stays one', async () => {
  const staff = card('담당자 목록')
  // The name is a pattern because a row's accessible name also holds the text of its other cells.
  const mark = (name: string) => staff.getByRole('row', { name: new RegExp(name) }).locator('.role')
  // This attempt has to come before the promotion below: as soon as there are two administrators,
  // 한지우 is no longer the last one and the refusal would not appear.
  await mark('한지우').click()
  await press('확인', dialog('권한 변경'))
  await dialog('오류').getByText('마지막 관리자입니다').waitFor()
  await press('확인', dialog('오류'))
  await mark('박도윤').click()
  await press('확인', dialog('권한 변경'))
  await press('확인', dialog('성공'))
  // Looks at the stored record, not at the page, so a change that is merely displayed would fail
  // here.
  expect(server.as().records.first('staff', { userId: 'staff' })!.role).toBe('admin')
})

test('a service has one connection, and an edit updates it', async () => {
  // A function, because each call must read the records anew; the poll below would otherwise
  // compare the same old list again and again.
  const stored = () => server.as().records.list('service_connections', { apiType: 'thebill' })
  const before = stored()
  await card('회사 정보')
    .getByRole('button', { name: /관리|서비스 등록/ })
    .last()
    .click()
  const services = dialog('서비스 연결 관리')
  await services
    .getByRole('listitem')
    .filter({ hasText: '더빌' })
    .getByRole('button', { name: '수정' })
    .click()
  await services.getByLabel('더빌 API Key').fill('another-key')
  await services.locator('[type=submit]').click()
  // The save runs on after the click, hence the poll. A list with exactly one key proves two
  // things: the new key is stored, and no second connection was added.
  await expect.poll(() => stored().map(({ thebillApiKey }) => thebillApiKey)).toEqual(['another-key'])
  // The same id shows that the record was updated in place, not deleted and registered again.
  expect(stored()[0].id).toBe(before[0].id)

  await services
    .getByRole('listitem')
    .filter({ hasText: '바로빌' })
    .getByRole('button', { name: '연결 확인' })
    .click()
  await dialog('연결 확인 완료').getByText('등록된 계정 목록').waitFor()
  await press('확인', dialog('연결 확인 완료'))
  await press('닫기', services)
})

test('a company that is already a member of Barobill is told how to connect', async () => {
  const { records } = server.as()
  // Without a stored connection, saving takes the path that first joins Barobill and then
  // registers.
  records.remove('service_connections', { apiType: 'barobill' })
  await card('회사 정보')
    .getByRole('button', { name: /관리|서비스 등록/ })
    .last()
    .click()
  const services = dialog('서비스 연결 관리')
  await services.getByLabel('서비스 선택').selectOption({ label: '바로빌 (통장내역조회, 계좌조회)' })
  // The form must hold the company's own number. After a refused registration, membership is
  // looked up only if the typed number has the same digits as the company's.
  const { bnum } = server.as().allRecords.get('companies', server.as().company)!
  const typed = {
    사업자번호: bnum,
    회사명: '한빛',
    대표자명: '한지우',
    이름: '한지우',
    아이디: 'hanbit',
    비밀번호: 'x',
  }
  for (const [name, value] of Object.entries(typed))
    await services.getByLabel(new RegExp(name)).first().fill(value)
  // The joining request is refused. The form then asks whether the company is a member and shows
  // its own hint in place of this message.
  server.next('POST /barobill/RegistCorp', { refused: 200, reply: { message: '이미 가입된 회원사입니다.' } })
  await press('등록', services)
  await dialog('오류').getByText('"연결 확인"을 누르면').waitFor()
  await press('확인', dialog('오류'))
  // The check finds a membership but no stored connection, so it stores one itself. The next
  // expectation makes sure that it is exactly one.
  await press('연결 확인', services.getByRole('listitem').filter({ hasText: '바로빌' }))
  await press('확인', dialog('연결 확인 완료'))
  expect(records.list('service_connections', { apiType: 'barobill' })).toHaveLength(1)
  await press('닫기', services)
  // The check does not refill a form with unsaved input. The typed values are still there, so
  // closing asks first.
  await press('닫기', dialog('저장하지 않고 닫을까요?'))
})

test('documents are uploaded one by one; a refused one can be sent again', async () => {
  await press('문서 등록', card('회사 정보'))
  const papers = dialog('보장구 문서 관리')
  const names = ['통장사본.pdf', '허가증.pdf', '신고증.pdf']
  await papers
    .locator('[type=file]')
    .setInputFiles(names.map((name) => ({ name, mimeType: 'application/pdf', buffer: Buffer.from('%PDF') })))
  // Affects one of the three uploads, hence two successes and one failure below.
  server.next('POST /uploadAssistiveDocument', { refused: 409, reply: { message: '읽을 수 없습니다.' } })
  await press('업로드 (3개)', papers)
  await dialog('완료').getByText('성공: 2개, 실패: 1개', { exact: true }).waitFor()
  await press('확인', dialog('완료'))
  // The button now counts one file: the two that were stored must not be sent again.
  await press('업로드 (1개)', papers)
  await press('확인', dialog('성공'))
  const stored = await papers.getByRole('listitem').allInnerTexts()
  // Both lists are sorted because the repeated file may come last. A file stored twice would make
  // the list longer and fail.
  expect(stored.filter((name) => names.includes(name.trim())).sort()).toEqual([...names].sort())
  await press('닫기', papers)
})

test('after the company has approved a sharing request, the header lists the other company', async () => {
  const shares = card('공유 업체 관리')
  await press('승인', shares)
  await press('승인', dialog('공유 요청 승인'))
  await press('확인', dialog('승인 완료'))
  expect(await shares.getByText('수신된 공유 요청').count()).toBe(0)
  // The name has to exist in the header but need not be visible, for which 'attached' is enough.
  await page.locator('header').getByText('은빛의료기').first().waitFor({ state: 'attached' })

  await press('공유 요청', shares)
  const asking = dialog('공유 업체 요청')
  // No company has this name, so the request fails. The typed text must survive, so that it can be
  // corrected.
  await asking.getByRole('textbox').fill('없는 업체')
  await press('요청 전송', asking)
  await press('확인', dialog('등록 실패'))
  await expect.poll(() => asking.getByRole('textbox').inputValue()).toBe('없는 업체')
  await press('취소', asking)
})

test('two administrators edit the company at once; a new own password does not end the session', async () => {
  await press('수정', card('회사 정보'))
  const company = dialog('거래처 정보 수정')
  await company.getByLabel('팩스 번호').fill('02-1')
  const { allRecords, company: num } = server.as()
  // Plays the second administrator, who saves while the dialog is already open. The save below may
  // change the fax number but must leave these two values alone.
  allRecords.change('companies', num, { phone: '02-777', certificate_pw: 'renewed' })
  await press('저장하기', company)
  await expect
    .poll(() => allRecords.get('companies', num))
    .toMatchObject({ fax: '02-1', phone: '02-777', certificate_pw: 'renewed' })
  await press('취소', company)

  // Changes the record behind the page's back. The dialog has to show the stored department, not
  // the one from the list loaded earlier.
  allRecords.change('staff', allRecords.first('staff', { userId: 'admin' })!.id, { department: '팀장' })
  await card('담당자 목록').getByText('한지우').click()
  const account = dialog('담당자 수정')
  await expect.poll(() => account.getByLabel('부서').locator('option:checked').innerText()).toBe('팀장')
  await account.getByLabel('담당자 비밀번호').fill('another')
  await account.getByLabel('예금계좌번호').fill('301-77')
  await press('수정하기', account)
  await page.getByText('담당자 정보가 수정되었습니다.').waitFor()
  await press('취소', account)
  // Documents name the new account at once.
  await open('contract-documents', { orderId: 1, kind: 'diabetes', customer: {}, lines: [] })
  await dialog('계약 서류').getByText('301-77').waitFor()
  // Loading the page again after the password change proves that the session still works, since
  // the staff list needs a login.
  await page.reload()
  await card('담당자 목록').getByText('한지우').waitFor()
})

test('unreadable parts are not shown as empty, and one retry reloads them all', async () => {
  const refused = { refused: 409, reply: { message: '점검 중입니다.' } }
  // Both refusals are prepared before the reload, so that two cards fail in the same page load.
  server.next('GET /getApiList', refused)
  server.next('GET /getShareRequests', refused)
  await page.reload()
  const firm = card('회사 정보')
  await firm.getByText('점검 중입니다.').waitFor()
  expect(await firm.getByText('서비스 등록').count()).toBe(1)
  await card('공유 업체 관리').getByText('점검 중입니다.').waitFor()
  // The button is pressed in one card, yet the other card must recover too.
  await press('다시 시도', firm)
  await firm.getByText(/서비스 연결 \(\d+개\)/).waitFor()
  await card('공유 업체 관리').getByText('은빛의료기').waitFor()
})

/**
 * Clears local storage before loading the start page, so that nothing kept there by the previous
 * login affects the new one. The path is opened after signing in.
 */
const enter = async (id: string, path: string) => {
  await page.evaluate(() => localStorage.clear())
  await page.goto(origin)
  await signIn(page, id)
  await page.goto(origin + path)
}

test('the operator writes an announcement; others read it and download its file', async () => {
  await enter('operator', '/announcement')
  await press('공지 추가')
  const form = dialog('공지사항 작성')
  // The text is entered before the type is chosen, so the switch to an update has to turn it into
  // a list of changes, without the bullet.
  await form.getByRole('textbox', { name: '내용' }).fill('• 달력이 열립니다\n속도')
  await form.getByText('새 버전의 변경 사항 안내').click()
  await expect
    .poll(() => form.getByRole('textbox', { name: '제목' }).inputValue())
    .toMatch(/^v\d+\.\d+\.\d+ 업데이트 안내$/)
  const lines = form.getByRole('textbox', { name: '변경 사항' })
  // Enter adds a line below the first and moves the focus there, which is why the next word is
  // typed on the keyboard and not into a located field.
  await lines.nth(0).press('Enter')
  await page.keyboard.type('인쇄')
  expect(await lines.evaluateAll((all) => all.map((one) => (one as HTMLInputElement).value))).toEqual([
    '달력이 열립니다',
    '인쇄',
    '속도',
  ])
  const file = { name: '안내.PDF', mimeType: 'application/pdf', buffer: Buffer.from('%PDF') }
  await form.locator('[type=file]').setInputFiles(file)
  await press('작성', form)
  await form.waitFor({ state: 'detached' })
  const { allRecords } = server.as()
  const stored = allRecords.list('announcements', { type: 'update' })
  // None of the lines had a category, so each is stored as '개선'. The stored text has CRLF line
  // ends.
  expect(stored.map(({ content }) => content.split('\r\n'))).toEqual([
    ['[개선] 달력이 열립니다', '[개선] 인쇄', '[개선] 속도'],
  ])

  await enter('staff', '/announcement')
  expect(await page.getByRole('button', { name: '공지 추가' }).count()).toBe(0)
  await page.getByRole('row', { name: /업데이트 안내/ }).click()
  const reading = dialog('공지사항 수정')
  expect(await reading.getByRole('textbox', { name: '제목' }).isDisabled()).toBe(true)
  // Waiting for the download starts together with the click; after the click, the event could
  // already be over.
  const [saved] = await Promise.all([page.waitForEvent('download'), press('다운로드', reading)])
  expect(saved.suggestedFilename()).toBe('안내.PDF')
})

test('the button of a shop without a login opens its form', async () => {
  await enter('operator', '/manage/system')
  const shop = card('카탈로그 사이트 계정').getByRole('listitem').filter({ hasText: '가하' })
  await shop.getByRole('button', { name: '계정 등록' }).click()
  await page.getByRole('heading', { name: '가하 계정 등록' }).waitFor()
  // The `:focus` in the selector waits until the field has the focus, not just until it is there.
  await page.locator('[placeholder="사이트 아이디를 입력하세요"]:focus').waitFor()
  // The next test does not sign in, so it goes on with this login.
  await enter('staff', '/announcement')
})

test('if the figures of a year cannot be loaded, those of another are not shown', async () => {
  await page.goto(`${origin}/manage/data`)
  const trend = card('매출 추이')
  await trend.getByText('이 기간에 매출 데이터가 없습니다').waitFor()
  server.next('GET /statistics/dashboard', { refused: 409, reply: { message: '집계 중입니다.' } })
  await page.getByLabel('연도').selectOption({ index: 1 })
  await page.getByText('집계 중입니다.').waitFor()
  // Neither the old figures nor "no data" is shown.
  await trend.waitFor({ state: 'detached' })
})

test('each filter of a manufacturer sends one request, and a refused payment mark is reset', async () => {
  const { records } = server.as()
  // Today's date puts the order inside the default range and '당일', but outside '전월'.
  const order = { name: '남궁솔', orderdate: todayInKorea(), delivery_method: 3, delivery_status: 2 }
  const { num } = records.add('orders', { ...order, logistics_order_number: 'L1' })
  records.add('order_lines', { order_id: num, company: '다온침대', quantity: 1 })
  await enter('maker', '/partner/orders')
  const paid = page.getByRole('row', { name: /남궁솔/ }).getByRole('checkbox')
  await paid.waitFor()

  // Recording starts after the first load, so that request is not counted. The pattern also leaves
  // out the POST for the payment mark.
  const asked: string[] = []
  page.on(
    'request',
    (request) =>
      void (/GET .*orders\?/.test(`${request.method()} ${request.url()}`) && asked.push(request.url())),
  )
  await press('전월')
  await page.getByText('표시할 주문이 없습니다').waitFor()
  await press('전체')
  await paid.waitFor()
  // One request for '전월' and one for '전체'. A filter that also triggered a second load would make
  // it more.
  expect(asked).toHaveLength(2)
  const box = page.getByPlaceholder('고객명 · 연락처 · 물류 주문번호')
  await box.fill('다른 고객')
  await press('당일')
  await page.getByText('표시할 주문이 없습니다').waitFor()
  await box.fill('남궁')
  await box.press('Enter')
  await paid.waitFor()
  // Two more: '당일' takes the typed search text along, and Enter sends the changed text. Filling
  // the box adds none of its own.
  expect(asked).toHaveLength(4)

  server.next(`POST /partner/orders/${num}/depositCheck`, {
    refused: 409,
    reply: { message: '마감된 달입니다.' },
  })
  await paid.click()
  await page.getByText('마감된 달입니다.').waitFor()
  // The mark appears at the click and must be taken back when the server refuses. The second click
  // is not refused and stays.
  expect(await paid.isChecked()).toBe(false)
  await paid.click()
  await page.getByText('입금완료로 표시했습니다.').waitFor()
  expect(await paid.isChecked()).toBe(true)

  await page.evaluate(() => Object.assign(localStorage, { saveIdChecked: 'true', savedLoginId: 'maker' }))
  await press('로그아웃')
  await page.waitForURL('**/login')
  expect(await page.evaluate(() => localStorage.getItem('savedLoginId'))).toBe(null)
})
