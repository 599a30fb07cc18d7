/*
 * Runs the payment page in a browser against a test server: deposits, withdrawals by the bank, and
 * the bank log. Page and server are started once, so records, chosen accounts and open windows
 * carry over from one test to the next, and the order of the tests matters. Failures are staged in
 * two ways: `page.route` answers in the browser before a request reaches the server, while
 * `server.next` sets how the server treats a coming request. Orders by a colleague go straight to
 * the server through `server.ask`, without the page knowing.
 */
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

/**
 * The index gives the ID, W0 to W3. Two members share a name, so a row or an option is unique by
 * name only for 이바다 and 박누리.
 */
const MEMBERS = ['김하늘', '김하늘', '이바다', '박누리']
const ACCOUNTS = ['111222', '333444']

const { page, server, open, dialog, button, notice } = await startPage({
  at: '/payment',
  records: (server) => {
    const { records } = server.as()
    // No month has more than 31 days, so 35 days back is always in an earlier month, and these
    // withdrawals never count for the current one.
    const lastMonth = new Date(Date.now() - 35 * 86_400_000).toISOString().slice(0, 10).replaceAll('-', '')
    for (const [index, member_name] of MEMBERS.entries()) {
      const member_id = `W${index}`
      records.add('cms_members', { member_id, member_name, status: 1 })
      const past = { member_id, member_name, withdraw_date: lastMonth, req_amt: 30_000, status: 1 }
      records.add('cms_withdrawals', { ...past, message_no: `P${index}` })
    }
    records.save('service_connections', { apiType: 'barobill' }, { barobillId: 'hanbit' })
    // Other accounts would add to the totals that the tests of the bank log expect.
    for (const { id } of records.list('bank_accounts')) records.remove('bank_accounts', { id })
    // `toISOString` gives the date in UTC. Nine hours more make it the date in Korea, which is a
    // day ahead of UTC from 0:00 to 9:00 there.
    const now = new Date(Date.now() + 9 * 3_600_000).toISOString().slice(0, 10).replaceAll('-', '')
    for (const [index, account_no] of ACCOUNTS.entries()) {
      records.add('bank_accounts', { account_no, bank_nm: '농협' })
      // Two accounts with 120 rows each give the 240 and 120 rows that later tests wait for.
      for (let row = 0; row < 120; row++) {
        const time = String(row).padStart(6, '0')
        const fields = { TransDT: now + time, TransRefKey: `${index}-${row}`, Deposit: '1000', Withdraw: '0' }
        // The account number also serves as the remark, so a row on the page shows which account
        // it came from.
        records.add('bank_transactions', { ...fields, BankAccountNum: account_no, TransRemark1: account_no })
      }
    }
  },
})

/** Number of withdrawals ordered from the bank for each member. */
const drawn = () => {
  const journal = server.as().records.list('journal', { kind: 'bank' })
  return MEMBERS.map((_, index) => {
    const mine = journal.filter(({ receiver }) => receiver === `W${index}`)
    // An order counts 1 and a cancellation takes 1 away, so a member whose only order was
    // cancelled ends at 0.
    return mine.reduce((sum, { text }) => sum + (text === '출금 취소' ? -1 : 1), 0)
  })
}

test('many entries are stored together, and errors from the server are shown at their lines', async () => {
  await button('입금등록').click()
  await page.getByText('대량 입력').click()
  await button('선택').click()
  const form = dialog('입출금 대량 입력')
  const lines = form.locator('tr[data-row]')
  for (const index of [0, 1]) {
    await lines.nth(index).getByLabel('입금방법').click()
    await page.getByRole('option', { name: '현금' }).click()
    await lines
      .nth(index)
      .getByLabel('입금액')
      .fill(`${index + 1}000`)
  }
  // Only two of the three lines are filled in. The third is refused for its missing method and
  // then deleted, which leaves the two that the next button counts.
  await button('3건 등록').click()
  await form.getByText('3번째 줄: 입금방법을 선택해주세요.').waitFor()
  await form.getByText('1줄이 아직 비었거나 잘못됐습니다.').waitFor()
  await lines.nth(2).getByRole('button', { name: '이 줄 지우기' }).click()

  const no = { success: false, message: '확인해주세요.', rowErrors: ['2번째 줄: 마감된 달입니다.'] }
  // With `times: 1` only this request gets the prepared refusal, and the next one passes. The
  // server never sees it, so nothing is stored.
  await page.route('**/registerDeposits', (route) => route.fulfill({ status: 400, json: no }), { times: 1 })
  await button('2건 등록').click()
  await form.getByText('2번째 줄: 마감된 달입니다.').waitFor()
  expect(await lines.count()).toBe(2)

  // The outcome is unknown: changed lines would be stored as new entries.
  await page.route('**/registerDeposits', (route) => route.fulfill({ status: 502 }), { times: 1 })
  await button('2건 등록').click()
  await page.getByText('이미 처리되었을 수 있으니').waitFor()
  await page.keyboard.press('Escape')
  await lines.nth(1).getByLabel('입금액').fill('3000')
  await button('2건 등록').click()
  // The second line now differs from the one that was sent, so the page asks first. After
  // cancelling, the old amount is put back and the lines equal the earlier ones again.
  await dialog('앞서 보낸 줄의 결과를 알 수 없습니다').getByRole('button', { name: '취소' }).click()
  await lines.nth(1).getByLabel('입금액').fill('2000')

  // This time the server does store the lines, but the page gets no response. The user recognizes
  // them as their own, and the ledger must end with one pair and not two.
  server.next('POST /payment/registerDeposits', { lost: true })
  await button('2건 등록').click()
  await button('방금 등록한 내역입니다').click()
  await notice('2건이 등록되었습니다').waitFor()
  expect(
    server
      .as()
      .records.list('ledger_entries')
      .map(({ amount }) => amount),
  ).toEqual([1000, 2000])
})

test('after an unknown outcome the user decides whether an equal new entry is their own', async () => {
  // The limit of 5000 leaves out the 1000 and 2000 stored by the test before.
  const amounts = () =>
    server
      .as()
      .records.list('ledger_entries', { amount: { from: 5000 } })
      .map(({ amount }) => amount)
  await button('입금등록').click()
  await page.getByText('단건 입력').click()
  await button('선택').click()
  const form = dialog('입출금 등록')
  const register = () => form.getByRole('button', { name: '등록', exact: true }).click()
  await form.getByLabel(/^입금방법/).selectOption('현금')
  for (const [typed, fault] of [
    ['-5', '입금액은 0보다 큰 숫자여야 합니다.'],
    ['12.5', '입금액은 원 단위 정수로 입력해주세요.'],
  ]) {
    await form.getByLabel(/^입금액/).fill(typed)
    await register()
    await form.getByText(fault).waitFor()
  }
  await form.getByLabel(/^입금액/).fill('5000')
  server.next('POST /payment/registerDeposit', { refused: 503 })
  await register()
  await dialog('입금 등록 실패').getByRole('button', { name: '확인' }).click()
  // Taken from the form, so that the colleague's entry below equals the one about to be sent. A
  // date such as 2026-01-05 gives the billing month 2026-01.
  const paidAt = await form.getByLabel(/^입금일자/).inputValue()
  const entry = {
    type: '입금',
    status: '대기',
    paidAt,
    method: '현금',
    billingMonth: paidAt.slice(0, 7),
    memo: '',
  }
  // The refused request stored nothing. This entry of a colleague is the equal one that the next
  // attempt finds.
  await server.ask('POST /payment/registerDeposit', { ...entry, amount: 5000 }, 'staff')
  await register()
  const question = dialog('같은 내역이 등록되어 있습니다')
  await question.getByRole('row', { name: /5,000원/ }).waitFor()
  await question.getByRole('button', { name: '추가로 등록' }).click()
  await notice('입금이 등록되었습니다').waitFor()
  // One entry is the colleague's, the other was added after the question.
  expect(amounts()).toEqual([5000, 5000])

  // The list still shows 5,000.
  const { num } = server.as().records.first('ledger_entries', { amount: 5000 }, { sort: 'num desc' })!
  // Changed behind the page's back, in the newest of the two entries. The question before deleting
  // must show 7,000, so it can't rely on the amount in the list.
  server.as().records.change('ledger_entries', num, { amount: 7000 })
  await page.getByRole('row', { name: /5,000/ }).first().getByRole('button', { name: '삭제' }).click()
  await dialog('입금 삭제').getByText('7,000원').waitFor()
  await dialog('입금 삭제').getByRole('button', { name: '취소' }).click()
})

test('a run continues after its window is closed, and a new draft leaves out its members', async () => {
  const window = dialog('CMS 출금 관리')
  // The two settings apply to the first two orders of the run: one is answered after 1.5 seconds,
  // the other gets no response.
  server.next('POST /thebill/registerWithdrawal', { late: 1500 })
  server.next('POST /thebill/registerWithdrawal', { lost: true })
  // At the end of a month, the bank accepts orders for the next one only.
  const { body } = await server.ask('GET /thebill/getScheduleInfo', {}, 'admin')
  // Turns a date of eight digits into a month: 20260205 becomes 2026-02.
  const draftMonth = body.data.withdraw.dates[0].date.replace(/^(....)(..).*/, '$1-$2')
  await open('cms-withdrawal', { draftMonth })
  const amount = window.getByRole('row', { name: /박누리/ }).locator('[data-typed=reqAmt] input')
  // One won more than last month's 30,000 is enough for the hint with the earlier amount and for
  // the mention in the question. Back at 30,000, the hint must disappear.
  await amount.fill('30001')
  await window.getByText(/^\d+월 30,000원/).waitFor()
  await window.getByRole('button', { name: '일괄 등록' }).click()
  await dialog('일괄 출금 등록')
    .getByText(/월 30,000원.*: 박누리$/)
    .waitFor()
  await button('취소').click()
  await amount.fill('30000')
  await window.getByText(/^\d+월 30,000원/).waitFor({ state: 'hidden' })
  // Four members at 30,000 each. Without 박누리, three orders remain for the run.
  await window.getByText('선택 4건 · 합계 120,000원').waitFor()
  await window
    .getByRole('row', { name: /박누리/ })
    .getByRole('checkbox')
    .uncheck()
  await window.getByRole('button', { name: '일괄 등록' }).click()
  await button('등록').click()
  // The late first response keeps the counter at 0 long enough to close the window in the middle
  // of the run.
  await window.getByText('등록 중... (0/3)').waitFor()
  await page.keyboard.press('Escape')
  await window.waitFor({ state: 'hidden' })

  await open('cms-withdrawal', { draftMonth })
  // The run is still going, yet the draft offers only 박누리. The members whose turn hasn't come yet
  // are left out as well.
  await window.getByText('선택 1건 · 합계 30,000원').waitFor()
  await page.getByText('3건의 출금을 등록했습니다.').waitFor()
  await button('확인').click()
  await window.getByText('이번 달에 이미 등록된 3명은 목록에서 뺐습니다.').waitFor()
  // One order for each member of the run. The order without a response must not have been sent
  // twice.
  expect(drawn()).toEqual([1, 1, 1, 0])

  // A withdrawal that could not be cancelled stays in the list.
  const mine = window.getByRole('row', { name: /W2/ }).filter({ hasText: '대기' })
  // No `times` here, so the route isn't used up by its first answer. The refusal comes with a
  // normal status and is told only by `success: false`.
  await page.route('**/thebill/deleteWithdrawal?*', (route) =>
    route.fulfill({ json: { success: false, message: '마감되었습니다.' } }),
  )
  await mine.getByRole('button', { name: '삭제' }).click()
  await button('출금 취소').click()
  await dialog('출금 취소 실패').getByText('마감되었습니다.').waitFor()
  await button('확인').click()
  await mine.waitFor()
  await page.keyboard.press('Escape')

  // The draft still leaves out a member whose completed withdrawal was deleted from the list.
  const { records } = server.as()
  // The seeded withdrawal of W2 has status 1, so status 0 singles out the one ordered by the run.
  const [{ id }] = records.list('cms_withdrawals', { member_id: 'W2', status: 0 })
  records.change('cms_withdrawals', id, { status: 1 })
  await open('cms-withdrawal', { draftMonth })
  // W2 now has two completed rows, this one and the seeded one. The question about the current
  // month shows that the right one was taken.
  const record = window.getByRole('row', { name: /W2/ }).filter({ hasText: '출금완료' }).first()
  await record.getByRole('button', { name: '삭제' }).click()
  await dialog('출금 이력 삭제').getByText('이번 달에 이미 출금된 건입니다.').waitFor()
  await dialog('출금 이력 삭제').getByRole('button', { name: '삭제' }).click()
  await page.getByText('출금 이력이 삭제되었습니다.').waitFor()
  await button('확인').click()
  await page.keyboard.press('Escape')
  await open('cms-withdrawal', { draftMonth })
  await window.getByText('이번 달에 이미 등록된 3명은 목록에서 뺐습니다.').waitFor()
  await page.keyboard.press('Escape')
})

// W3 was unchecked in the run above, so this member comes here without an order for the month.
test('two withdrawals ordered at the same moment are reported to the user', async () => {
  const register = 'POST /thebill/registerWithdrawal'
  const { body } = await server.ask('GET /thebill/getScheduleInfo', {}, 'admin')
  const { date } = body.data.withdraw.dates[0]
  await open('cms-withdrawal')
  const window = dialog('CMS 출금 관리')
  await window.getByLabel(/^회원 선택/).selectOption({ label: '박누리 (W3)' })
  await window
    .getByRole('textbox', { name: /^출금일/ })
    .first()
    .fill(date)
  await window
    .getByRole('textbox', { name: /^출금 금액/ })
    .first()
    .fill('30000')
  server.next(register, { late: 1500 })
  // Set up before the key is pressed, as a request sent earlier than this would be missed.
  const sent = page.waitForRequest('**/thebill/registerWithdrawal')
  await page.keyboard.press('Enter')
  await sent
  // The colleague's order follows 300 ms after the page's request, well within the 1.5 seconds
  // that the page waits for its response. Its amount differs, so the warning rests on the month
  // and not on equal amounts.
  await new Promise((done) => setTimeout(done, 300))
  await server.ask(register, { memberId: 'W3', withdrawDate: date, reqAmt: 25_000 }, 'staff')
  await dialog('출금 등록 완료').getByText('같은 달에 두 번 등록된 회원이 있습니다').waitFor()
  await button('확인').click()
  await page.keyboard.press('Escape')
})

test("a failed withdrawal can't be repeated for a former member", async () => {
  const failed = { withdraw_date: '20260105', message_no: '90000001', req_amt: 30_000, status: 2 }
  // W9 has a withdrawal but no record among the members.
  server.as().records.add('cms_withdrawals', { member_id: 'W9', member_name: '한나래', ...failed })
  await open('cms-withdrawal')
  await dialog('CMS 출금 관리')
    .getByRole('row', { name: /W9/ })
    .getByRole('button', { name: '재등록' })
    .click()
  await dialog('출금할 수 없는 회원입니다').getByRole('button', { name: '확인' }).click()
  // The amount of the failed withdrawal must not have been copied into the form.
  expect(
    await page
      .getByRole('textbox', { name: /^출금 금액/ })
      .first()
      .inputValue(),
  ).toBe('')
  await page.keyboard.press('Escape')
})

test('a failed withdrawal is repeated after a question, if the member has a later one', async () => {
  const fields = { member_id: 'W1', member_name: '김하늘', req_amt: 41_000 }
  const { records } = server.as()
  // The failed withdrawal comes first and a completed one of the same amount a week later, so the
  // failed one may already have been made up for. The message numbers tell the two rows apart.
  records.add('cms_withdrawals', { ...fields, withdraw_date: '20260205', message_no: '91000001', status: 2 })
  records.add('cms_withdrawals', { ...fields, withdraw_date: '20260212', message_no: '91000002', status: 1 })
  const { body } = await server.ask('GET /thebill/getScheduleInfo', {}, 'admin')
  const { date } = body.data.withdraw.dates.at(-1)
  // Counts only orders of W1 on the chosen date, so the other withdrawals of W1 don't matter. It
  // has to start at 0.
  const count = () => records.count('cms_withdrawals', { member_id: 'W1', withdraw_date: date })
  await open('cms-withdrawal')
  const window = dialog('CMS 출금 관리')
  await window
    .getByRole('row', { name: /91000001/ })
    .getByRole('button', { name: '재등록' })
    .click()
  const amount = window.getByRole('textbox', { name: /^출금 금액/ }).first()
  // Polled, because the form is filled some time after the click.
  await expect.poll(() => amount.inputValue()).toBe('41,000')
  await window
    .getByRole('textbox', { name: /^출금일/ })
    .first()
    .fill(date)
  await page.keyboard.press('Enter')
  const question = dialog('이미 재등록한 출금일 수 있습니다')
  await question.getByText('2026-02-12 · 41,000원 · 출금완료 (91000002)').waitFor()
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'detached' })
  // Escape answers the question with no: nothing is ordered and the form keeps its amount.
  expect([await amount.inputValue(), count()]).toEqual(['41,000', 0])

  // A colleague repeats it while the question is open.
  await window.getByRole('button', { name: '출금 등록' }).click()
  await question.waitFor()
  await server.ask(
    'POST /thebill/registerWithdrawal',
    { memberId: 'W1', withdrawDate: date, reqAmt: 41_000 },
    'staff',
  )
  // Confirming isn't enough here. The colleague's order is new since the question was opened, so
  // the question comes back with that order in it.
  await button('한 번 더 등록').click()
  await question.getByText(/41,000원 · 대기/).waitFor()
  await button('취소').click()
  // The one order is the colleague's.
  expect(count()).toBe(1)
  await page.keyboard.press('Escape')
  await button('닫기').last().click()
})

test('the tabs of the bank service do not wait for its response', async () => {
  // Three seconds are long enough to see the page without this response.
  server.next('GET /barobill/getBarobillInfo', { late: 3000 })
  await page.reload()
  await page.getByRole('tab', { name: 'CMS 관리' }).waitFor()
  // `allInnerTexts` doesn't wait, so all four tabs must be there as soon as the first one is seen.
  expect(await page.getByRole('tab').allInnerTexts()).toHaveLength(4)
})

test('the bank log has all rows of the chosen accounts, and no others', async () => {
  await page.getByRole('tab', { name: '계좌 관리' }).click()
  await page.getByText('240건').waitFor()
  // The delay hits the rows of the first account chosen. Those of the second arrive sooner, and
  // the late ones must not replace or join them.
  server.next('POST /barobill/GetPeriodBankAccountTransLog', { late: 1500 })
  await page.getByLabel('계좌', { exact: true }).selectOption('농협 111222')
  await page.getByLabel('계좌', { exact: true }).selectOption('농협 333444')
  await page.getByText('120건').waitFor()
  // Longer than the delay of 1.5 seconds, so the late response has arrived before the rows are
  // examined.
  await page.waitForTimeout(1600)
  const remarks = page.locator('tr[data-row] td:nth-child(7)')
  // The seventh column shows the remark, which the seed filled with the account number.
  expect(new Set(await remarks.allTextContents())).toEqual(new Set(['333444']))
})

test('a memo written while older rows load is kept, even if it is refused at first', async () => {
  const path = 'POST /barobill/GetPeriodBankAccountTransLog'
  // The rows come in two requests. The short delay only takes up the first one, so that the long
  // delay falls on the older rows and leaves time to write the memo.
  server.next(path, { late: 10 })
  server.next(path, { late: 6000 })
  await button('입출금내역 조회').click()
  await page.getByText('이전 내역을 불러오는 중...').waitFor()
  const first = page.locator('tr[data-row]').first()
  await first.getByRole('button', { name: '메모 작성' }).click()
  await dialog('거래메모 작성').getByRole('textbox').fill('3월분')
  // The older rows arrive while the dialog is open. It must still hold the text and belong to the
  // same row.
  await page.getByText('120건').waitFor()
  server.next('POST /barobill/RegistBankAccountLogMemo', { refused: 400, reply: { message: '점검 중' } })
  await dialog('거래메모 작성').getByRole('button', { name: '저장', exact: true }).click()
  await dialog('거래메모 작성').getByText('점검 중').waitFor()
  // Saved again without typing, so the refusal must have left the text in the dialog.
  await dialog('거래메모 작성').getByRole('button', { name: '저장', exact: true }).click()
  await first.getByRole('button', { name: '3월분' }).waitFor()

  // The same two requests once more, now with the older rows refused. The error must also end the
  // message that they are being loaded.
  server.next(path, { late: 10 })
  server.next(path, { refused: 500 })
  await button('입출금내역 조회').click()
  await page.getByText('입출금내역을 조회하지 못했습니다.').waitFor()
  expect(await page.getByText('이전 내역을 불러오는 중...').count()).toBe(0)
})

test('the demo login sees the texts of the bank log blurred, memos included', async () => {
  // The import runs in the browser, where a module is loaded only once per URL. It therefore
  // yields the `$globalState` that the running page uses.
  const core = await page.evaluateHandle<any>(`import('/core/index.ts')`)
  const setUser = (id: string) => core.evaluate(({ $globalState }, id) => void ($globalState.id = id), id)
  await button('입출금내역 조회').click()
  const row = page.locator('tr[data-row]').first()
  // Either label may appear, depending on whether the first row carries the memo from the test
  // before.
  await row.getByRole('button', { name: /3월분|메모 작성/ }).waitFor()
  const blurred = row.locator('td.blurred')
  // The comparison with the normal login: without it, the test would also pass if the cells were
  // blurred for everyone.
  expect(await blurred.count()).toBe(0)
  await setUser('test')
  await blurred.getByRole('button', { name: /3월분|메모 작성/ }).waitFor()
  // Puts the normal login back, as the page is shared.
  await setUser('admin')
})
