// @vitest-environment happy-dom
import { createApp } from 'vue'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { $dialog, $globalState, globalMessageSystem, session } from '@/core'
import { clearAllStorage } from '@/core/session/purge'
import { AMOUNT_TOO_HIGH } from '@/core/text/money'
import { startForTest, type TestServer } from '../../../server/testing/server'
import { toDashDate } from './bank-days'
import { bulkRun, registerAll } from './bulk-run'
import { saveNote } from './sent-notes'
import { reportUnsent } from './unsent'
import { useWithdrawals } from './useWithdrawals'
import { cancelDuplicates, DuplicateWithdrawalError, withdraw, type WithdrawalOrder } from './withdraw'

/** The mock server simulates the bank. Its journal lists what was ordered there. */
let server: TestServer
let day: string
/**
 * Makes each member ID unique. The tests share one server and its journal, so a reused ID would
 * mix their counts.
 */
let number = 0
let order: WithdrawalOrder

const REGISTER = 'POST /thebill/registerWithdrawal'

beforeAll(async () => {
  server = await startForTest()
  window.corvantaSettings = { serverOrigin: server.url } as typeof window.corvantaSettings
  localStorage.setItem('token', await server.token('admin'))
  $globalState.company_key = server.as().company
  const { body } = await server.ask('GET /thebill/getScheduleInfo', {}, 'admin')
  // The day comes from the mock bank's own calendar, so orders carry a date that it offers for
  // withdrawals.
  day = toDashDate(body.data.withdraw.dates[0].date)
})
afterAll(() => server.close())
// A new member for each test keeps withdrawals and notes of earlier tests from blocking its order.
beforeEach(() => {
  vi.restoreAllMocks()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  order = member('김하늘')
})

function member(memberName: string): WithdrawalOrder {
  const memberId = `W${++number}`
  // The member is written straight into the server's records. Status 1 matters: a test below sets
  // it to 0 to have the order refused.
  server.as().records.add('cms_members', { member_id: memberId, member_name: memberName, status: 1 })
  return { memberId, memberName, withdrawDate: day, reqAmt: 30_000, accountDesc: '01' }
}

/** Number of withdrawals ordered from the bank for the member. */
function drawn({ memberId }: WithdrawalOrder): number {
  // Journal texts ending in "원" count as orders, and each "출금 취소" takes one off. Two orders and
  // one cancellation give 1.
  const texts = server.as().records.list('journal', { kind: 'bank' })
  const mine = texts.filter(({ receiver }) => receiver === memberId).map(({ text }) => String(text))
  return (
    mine.filter((text) => text.endsWith('원')).length - mine.filter((text) => text === '출금 취소').length
  )
}
/**
 * Posts directly to the server as another user, so neither the duplicate check of `withdraw` nor a
 * note on this computer is involved. The date loses its hyphens, as in 2025-03-10 to 20250310.
 */
const colleague = ({ withdrawDate, ...fields }: WithdrawalOrder) =>
  server.ask(REGISTER, { ...fields, withdrawDate: withdrawDate.replaceAll('-', '') }, 'staff')

test('an order whose response was lost is found and not sent again', async () => {
  server.next(REGISTER, { lost: true })
  // The call resolves with a message number although its response never came, so the number must
  // have been found by other means than that response.
  expect((await withdraw(order)).messageNo).toMatch(/^\d{8}$/)
  await expect(withdraw(order)).rejects.toThrow(DuplicateWithdrawalError)
  expect(drawn(order)).toBe(1)
})

test('after an unknown outcome, another order is sent only if the user has seen the first one', async () => {
  // Nothing reaches the bank here, as the count of 0 below shows, but the caller can't know that
  // from a 502.
  server.next(REGISTER, { refused: 502 })
  await expect(withdraw(order)).rejects.toThrow()
  // Also after a restart, and with another amount.
  const again = await withdraw({ ...order, reqAmt: 25_000 }).catch(
    (error: DuplicateWithdrawalError) => error.twins,
  )
  expect(again).toEqual([`${day} · 30,000원 · 등록 결과를 알 수 없음`])
  expect(drawn(order)).toBe(0)

  // A refusal of the next attempt and a sign-out keep the note of the first one.
  server.next(REGISTER, { refused: 409 })
  // Handing back the twins counts as having seen them, so this attempt gets as far as the server
  // and is refused there. Its own note goes, and the earlier one has to stay.
  await expect(withdraw(order, again as string[])).rejects.toThrow()
  // The token has to be set again after this, while the note must survive and still block the next
  // order.
  clearAllStorage('everything')
  localStorage.setItem('token', await server.token('admin'))
  await expect(withdraw(order)).rejects.toThrow(DuplicateWithdrawalError)

  // The bank has executed the first one meanwhile.
  await colleague(order)
  // The colleague's order has the same member, day and amount, and a number that the note does not
  // know. It therefore confirms the note, and the twin is now described by its real status instead
  // of an unknown outcome.
  const [there] = (await withdraw(order).catch((error: DuplicateWithdrawalError) => error.twins)) as string[]
  expect(there).toContain('대기')
  expect(drawn(order)).toBe(1)
})

test('an order by a colleague is shown, and another one is sent only if the user wants it', async () => {
  await colleague(order)
  // The rejection is turned into a value to get at `twins`. Passing them to the next call is what
  // permits a second withdrawal.
  const { twins } = (await withdraw(order).catch((error) => error)) as DuplicateWithdrawalError
  expect(drawn(order)).toBe(1)
  await withdraw(order, twins)
  expect(drawn(order)).toBe(2)
})

test('a nursing home pays for several residents from one account', async () => {
  const residents = [order, member('김하늘')]
  const { records } = server.as()
  for (const { memberId, memberName } of residents) {
    const { id } = records.first('cms_members', { member_id: memberId })!
    // Account, ID number and holder are now equal for both residents. Only the member ID differs,
    // and that must be enough for both orders to go through.
    records.change('cms_members', id, { account_no: '110-1', id_no: '1208112345', account_name: memberName })
  }
  for (const resident of residents) await withdraw(resident)
  expect(residents.map(drawn)).toEqual([1, 1])
})

test('of equal orders sent at the same moment the first one stays, next to an earlier one that the user has seen', async () => {
  await colleague(order)
  const { twins } = (await withdraw(order).catch((error) => error)) as DuplicateWithdrawalError
  // `sent` remembers the colleague's first order as known, so that one is not a duplicate to be
  // removed.
  const sent = await withdraw(order, twins)
  await Promise.all([colleague(order), colleague(order)])
  expect(drawn(order)).toBe(4)
  // Four were ordered: the known one and three equal later ones. Two clean-ups at once must agree
  // on which of the three stays, leaving 2 in total. If each chose differently, more would be
  // cancelled.
  await Promise.all([cancelDuplicates([sent]), cancelDuplicates([sent])])
  expect(drawn(order)).toBe(2)
})

test('a withdrawal that is being cancelled does not make the new one a duplicate', async () => {
  const { records } = server.as()
  const first = (await colleague(order)).body.data.messageNo
  const { id } = records.first('cms_withdrawals', { message_no: first })!
  // The status is set directly to hold the first withdrawal in the middle of its cancellation,
  // which a normal request might pass through too quickly.
  records.change('cms_withdrawals', id, { status: 3 })
  const { messageNo } = (await colleague(order)).body.data
  // `known` is empty, so the first withdrawal is not excused as already seen. Only its status 3
  // keeps it from counting against the new one, which must stay pending with status 0.
  expect(await cancelDuplicates([{ ...order, messageNo, known: [] }])).toEqual([])
  expect(records.first('cms_withdrawals', { message_no: messageNo })!.status).toBe(0)
})

test('duplicates that arrive while others are cancelled are cancelled, too', async () => {
  const next = member('이바다')
  const sent = [await withdraw(order), await withdraw(next)]
  await colleague(order)
  // The delay keeps the clean-up busy with the first member long enough for a duplicate of the
  // second to arrive.
  server.next('DELETE /thebill/deleteWithdrawal', { late: 300 })
  const ending = cancelDuplicates(sent)
  // A count of 1 shows that the first cancellation has reached the bank. Ordering for `next` any
  // earlier would not test a late arrival.
  await vi.waitFor(() => expect(drawn(order)).toBe(1))
  await colleague(next)
  expect(await ending).toEqual([])
  expect([order, next].map(drawn)).toEqual([1, 1])
})

test('a refusal blocks nothing, even one with status 200', async () => {
  await expect(withdraw({ ...order, reqAmt: 1_012_345_678 })).rejects.toThrow(AMOUNT_TOO_HIGH)
  server.next(REGISTER, { refused: 409 })
  await expect(withdraw(order)).rejects.toThrow()
  // The list request answers with status 200 but `success: false`. This has to count as a failed
  // check before sending, hence `isUnsent`.
  server.next('GET /thebill/getCmsWithdrawals', { reply: { success: false, message: '점검 중' } })
  await expect(withdraw(order)).rejects.toMatchObject({ isUnsent: true })
  // No twins are passed, so this succeeds only if none of the three failed attempts left a note
  // behind.
  await withdraw(order)
  expect(drawn(order)).toBe(1)
})

test('a withdrawal whose record was deleted here still counts in its month', async () => {
  // The server has no withdrawal for this new member, so the note alone must block the order.
  saveNote({ memberId: order.memberId, withdrawDate: day, reqAmt: 30_000, known: [], isDrawn: true })
  await expect(withdraw(order)).rejects.toThrow('출금 후 이력 삭제')
  expect(drawn(order)).toBe(0)
})

function showWithdrawals() {
  let withdrawals!: ReturnType<typeof useWithdrawals>
  // The composable runs inside a mounted component, so its watcher ends when the test unmounts the
  // app.
  const app = createApp({ setup: () => ((withdrawals = useWithdrawals()), () => null) })
  app.mount(document.createElement('div'))
  return { withdrawals, app }
}

test('two users who each cancel one of two withdrawals leave one: the second is asked again', async () => {
  const [first, second] = [await colleague(order), await colleague(order)].map(
    ({ body }) => body.data.messageNo,
  )
  const { withdrawals, app } = showWithdrawals()
  const rowOf = (messageNo: string) => withdrawals.list.all.find((row) => row.message_no === messageNo)!
  await vi.waitFor(() => expect(rowOf(first)).toBeDefined())
  // The second withdrawal is cancelled by another user while the first question is open, and only
  // then is the question answered with "ok". The reload that follows finds a single one left.
  const confirm = vi.spyOn($dialog, 'confirm').mockImplementationOnce(async () => {
    const withdrawDate = day.replaceAll('-', '')
    await server.ask('DELETE /thebill/deleteWithdrawal', { withdrawDate, messageNo: second }, 'staff')
    return 'ok'
  })
  // The second question is declined, so the first withdrawal must remain and the count ends at 1.
  confirm.mockResolvedValueOnce(null)
  await withdrawals.cancel(rowOf(first))
  app.unmount()
  expect(confirm.mock.lastCall?.[0].html).toContain('다른 출금은 이미 취소되었습니다')
  expect(drawn(order)).toBe(1)
})

test('a member ID that arrives as a number is recognised', async () => {
  const theirs = {
    member_id: 77,
    withdraw_date: day.replaceAll('-', ''),
    message_no: '1',
    req_amt: 1,
    status: 0,
  }
  // The ID is the number 77 here and the string "77" in the order. A strict comparison without
  // conversion would miss the match and let a second withdrawal through.
  server.next('GET /thebill/getCmsWithdrawals', { reply: { data: [theirs] } })
  await expect(withdraw({ ...order, memberId: '77' })).rejects.toThrow(DuplicateWithdrawalError)

  // Also after the record was deleted, on a server that then forgets the withdrawal.
  const drawnToday = { ...theirs, status: 1 }
  server.next('GET /thebill/getCmsWithdrawals', { reply: { data: [drawnToday] } })
  // Deletion is reported as successful. The server's own list has no withdrawal for 77, so the
  // last order can be stopped only by the note that `deleteRecord` saved.
  server.next('DELETE /thebill/deleteWithdrawalRecord', { refused: 200, reply: { success: true } })
  vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  const { withdrawals, app } = showWithdrawals()
  await vi.waitFor(() => expect(withdrawals.list.all).toHaveLength(1))
  await withdrawals.deleteRecord(withdrawals.list.all[0])
  app.unmount()
  await expect(withdraw({ ...order, memberId: '77' })).rejects.toThrow('출금 후 이력 삭제')
})

test('a run ends with the session, and the next sign-in names the members whose withdrawals were not sent', async () => {
  const [next, last] = [member('이바다'), member('박누리')]
  const notified = vi.spyOn(globalMessageSystem, 'addMessage').mockImplementation(() => null as never)
  // The callback changes the session number after the first order, which ends the run with two
  // orders left.
  await registerAll([order, next, last], () => void session.number++)
  expect([order, next, last].map(drawn)).toEqual([1, 0, 0])
  clearAllStorage('logout')
  localStorage.setItem('token', await server.token('admin'))
  // The response to this one was lost with the session.
  await colleague(next)
  // The colleague's order for `next` stands in the server's list, so only `last` is named. The
  // first report empties the stored list, and the second must therefore stay silent.
  await reportUnsent()
  await reportUnsent()
  expect(notified.mock.calls.map(([{ text }]) => text)).toEqual([
    `등록이 끝나기 전에 로그아웃되거나 프로그램이 종료되어 1명의 출금을 보내지 않았습니다: 박누리(${last.memberId})`,
  ])
})

test('a run stops after two unknown outcomes in a row, and names the members whose withdrawals were not sent', async () => {
  const orders = ['이바다', '박누리', '최가람', '정하람', '오새벽'].map(member)
  const told = vi.spyOn($dialog, 'alert').mockResolvedValue()
  const ends: string[] = []
  // The answers are used in order: a 502, a normal one, then two 502s. The success in between
  // means the first failure does not add up with the later ones, so the run stops after the fourth
  // order and the fifth is never sent.
  server.next(REGISTER, { refused: 502 })
  server.next(REGISTER, {})
  server.next(REGISTER, { refused: 502, times: 2 })
  await registerAll(orders, (_, end) => void ends.push(end))
  expect(ends).toEqual(['blocked', 'done', 'blocked', 'blocked'])
  expect(told.mock.calls[0][3]?.html).toContain('성공 1건 / 실패 0건 / 결과 모름 3건 / 보내지 않음 1건')
  expect(told.mock.calls[0][3]?.html).toContain('(오새벽)')
  // The dialog has already named the unsent member, so nothing may be left for the next sign-in to
  // report again.
  expect(localStorage.getItem(`cmsUnsent_${server.as().company}`)).toBeNull()
})

test('a run continues after a refusal, and names blocked members and duplicates', async () => {
  const [fine, namesake, blocked, twice] = [order, member('김하늘'), member('이바다'), member('박누리')]
  await colleague(blocked)
  server
    .as()
    .records.change(
      'cms_members',
      server.as().records.first('cms_members', { member_id: namesake.memberId })!.id,
      {
        status: 0,
      },
    )
  const told = vi.spyOn($dialog, 'alert').mockResolvedValue()
  const ends: string[] = []
  // The callback receives the outcome of each order. The colleague's order comes after the run's
  // own one for 박누리 is done, so the check before sending can't catch it and it has to show up in
  // the closing report.
  await registerAll([twice, fine, namesake, blocked], async ({ memberId }, end) => {
    ends.push(end)
    // A colleague orders at the same moment.
    if (memberId === twice.memberId) await colleague({ ...twice, reqAmt: 25_000 })
  })
  expect([ends, bulkRun.isOn]).toEqual([['done', 'done', 'refused', 'blocked'], false])
  // The 1 for `blocked` is the colleague's withdrawal from before the run, not one that the run
  // sent.
  expect([fine, namesake, blocked].map(drawn)).toEqual([1, 0, 1])
  const [kind, title, , options] = told.mock.calls[0]
  expect([kind, title]).toEqual(['warning', '일부 등록 실패'])
  // Refused and blocked orders both count as failures, which gives two of each. 박누리 counts as a
  // success and is still named because of the duplicate.
  expect(options?.html).toContain('성공 2건 / 실패 2건')
  expect(options?.html).toContain(`김하늘(${namesake.memberId}): 정상등록된 회원만 출금할 수 있습니다.`)
  expect(options?.html).toContain(`박누리(${twice.memberId})`)
})

test("a run that can't read existing withdrawals sends nothing, and the next run sends all", async () => {
  const others = [order, member('이바다'), member('박누리')]
  // Only one read fails, yet the run must stop at the first order and report the other two as
  // remaining instead of trying them.
  server.next('GET /thebill/getCmsWithdrawals', { refused: 503 })
  const told = vi.spyOn($dialog, 'alert').mockResolvedValue()
  await registerAll(others, () => {})
  expect(others.map(drawn)).toEqual([0, 0, 0])
  expect(told.mock.calls[0][3]?.html).toContain('나머지 2건')
  // All three go through without twins, so the stopped run left no notes that would block them.
  await registerAll(others, () => {})
  expect(others.map(drawn)).toEqual([1, 1, 1])
})
