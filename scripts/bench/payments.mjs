// Payments: 10,000 ledger entries, 5,000 bank transactions and 1,000 members with direct debit. Time until the first rows of
// each list are painted, and to type a letter.
import { load } from '../load.mjs'
import { baselineTime, median, signInAgain, startProgram, timeOfRows } from './program.mjs'

const ROUNDS = 7
const ENTRIES = 10_000
const MOVEMENTS = 5000
const MEMBERS = 1000

/**
 * The date in UTC+9, `ago` days back. At 20:00 UTC on March 1, `day(0)` is already March 2.
 */
const day = (ago) => new Date(Date.now() + 9 * 3_600_000 - ago * 86_400_000).toISOString().slice(0, 10)
/**
 * Keeps only the digits: 2024-03-05 becomes 20240305.
 */
const plain = (text) => text.replace(/\D/g, '')

function fill({ records }) {
  for (let index = 0; index < ENTRIES; index++) {
    // Spreads the entries over 700 days, with 14 or 15 on each.
    const paid_at = day(index % 700)
    const fields = {
      type: '입금',
      status: '완료',
      method: '무통장',
      memo: `대여료 ${index}`,
      amount: 1000 + index,
    }
    records.add('ledger_entries', { ...fields, paid_at, billing_month: paid_at.slice(0, 7) })
  }
  records.save('service_connections', { apiType: 'barobill' }, { barobillId: 'hanbit' })
  // Takes the account that the records already have, or else a number of its own. The transactions
  // below carry the same number, so they belong to this account.
  const BankAccountNum = records.first('bank_accounts', {})?.account_no ?? '1112223'
  records.save('bank_accounts', { account_no: BankAccountNum }, { bank_nm: '농협' })
  for (let index = 0; index < MOVEMENTS; index++) {
    // Today's date and the index in six digits, so index 42 ends in 000042. Each value is unique
    // and they sort in the order of creation.
    const TransDT = plain(day(0)) + String(index).padStart(6, '0')
    const amounts = { Deposit: '30000', Withdraw: '0', Balance: String(30_000 * index) }
    const words = { TransType: '입금', TransRemark1: `고객 ${index}`, TransOffice: '타행이체' }
    records.add('bank_transactions', {
      BankAccountNum,
      TransDT,
      TransRefKey: `R${index}`,
      ...amounts,
      ...words,
    })
  }
  for (let index = 0; index < MEMBERS; index++) {
    const member = { member_id: `B${index}`, member_name: `회원 ${index}` }
    records.add('cms_members', { ...member, status: 1 })
    // No month has more than 31 days, so 32 days ago is never in the current month.
    const past = { withdraw_date: plain(day(32)), message_no: `P${index}`, req_amt: 30_000, status: 1 }
    records.add('cms_withdrawals', { ...member, ...past })
  }
}

/** Runs in the page. Milliseconds to type a digit into an amount and update everything that depends on it. */
async function timeOfLetter(digit) {
  const field = document.querySelector('.BulkForm tr[data-row] td[data-typed="reqAmt"] input')
  // Focus comes first, with a pause, so that what the page does on focus is not counted as typing.
  field.focus()
  await new Promise((done) => setTimeout(done, 50))
  const start = performance.now()
  // Appends to what is there, so the digits 1, 2 and 3 of one round make the amount longer each
  // time.
  field.value += digit
  field.dispatchEvent(new Event('input', { bubbles: true }))
  await Promise.resolve()
  // One more turn of the microtask queue, for updates that the first ones have caused. The layout
  // is forced only after them.
  await new Promise((done) => queueMicrotask(done))
  document.body.getBoundingClientRect()
  return performance.now() - start
}

export async function benchPayments() {
  const { startForTest } = await load('server/testing/server.ts')
  const server = await startForTest()
  // The records are complete before the program starts, so no measurement runs while they are
  // being added.
  fill(server.as())
  const program = await startProgram({ settings: { server: server.url } })
  try {
    const { page } = program
    const times = { ledger: [], log: [], draft: [], letter: [] }
    const baseline = { ledger: [], log: [], draft: [] }
    const logOf = {
      startDate: plain(day(0)).slice(0, 6) + '01',
      endDate: plain(day(0)),
      currentPage: 1,
      countPerPage: 100,
    }
    // Whole months as text: on July 15, 2024, 100 days back is April 6, which gives 20240401 to
    // 20240731.
    const draftOf = {
      startDate: plain(day(100)).slice(0, 6) + '01',
      endDate: plain(day(0)).slice(0, 6) + '31',
    }
    // Method, path and fields of the requests behind each list. `baselineTime` sends them one
    // after another, because `atOnce` is not set. A change in what the pages request belongs here
    // too, or the limits no longer fit.
    const asked = {
      ledger: [['get', '/payment/getDeposits']],
      log: [
        ['get', '/barobill/getBarobillInfo'],
        ['get', '/barobill/getBarobillAccounts'],
        ['post', '/barobill/GetPeriodBankAccountTransLog', { ...logOf, orderDirection: 2 }],
      ],
      draft: [
        ['get', '/thebill/getCmsMembers?status=1'],
        ['get', '/thebill/getScheduleInfo'],
        ['get', '/thebill/getCmsWithdrawals'],
        ['get', `/thebill/getCmsWithdrawals?${new URLSearchParams(draftOf)}`],
      ],
    }
    for (let round = 0; round < ROUNDS; round++) {
      // Resets the pages, so each round measures a list that opens afresh.
      await signInAgain(program)
      const pause = () => page.waitForTimeout(500)
      const rows = '.MainContent tr[data-row]'
      times.ledger.push(await page.evaluate(timeOfRows, { to: '/payment', rows }))
      await pause()
      baseline.ledger.push(await page.evaluate(baselineTime, { asked: asked.ledger }))
      await pause()
      // Has no route, because its button is on the payment page that the step before has opened.
      // The steps of a round therefore depend on their order.
      times.log.push(
        await page.evaluate(timeOfRows, { press: ['계좌 관리'], rows: '.MainContent .CellLink' }),
      )
      // Longer than the other pauses, so that work still going on after the first rows does not
      // slow the baseline.
      await page.waitForTimeout(2500)
      baseline.log.push(await page.evaluate(baselineTime, { asked: asked.log }))
      await page.getByRole('tab', { name: 'CMS 관리' }).click()
      await pause()
      const draft = { press: ['출금 관리', '일괄 등록'], rows: '.BulkForm tr[data-row]' }
      times.draft.push(await page.evaluate(timeOfRows, draft))
      await page.waitForTimeout(1500)
      // Three samples in each round, 21 in all.
      for (const digit of '123') times.letter.push(await page.evaluate(timeOfLetter, digit))
      // Copies the open dialog, so it has to run before Escape is pressed.
      baseline.draft.push(await page.evaluate(baselineTime, { asked: asked.draft, content: '.DialogSheet' }))
      await page.keyboard.press('Escape')
      await page.getByRole('button', { name: '닫기' }).last().click()
      await pause()
    }
    const row = (name, key) => ({
      name: `${name}: 첫 줄, 서버 응답과 HTML만 ${Math.round(median(baseline[key]))}ms`,
      took: median(times[key]),
      limit: 1.5 * median(baseline[key]),
    })
    return [
      row(`입출금현황 ${ENTRIES.toLocaleString()}건`, 'ledger'),
      row(`계좌 입출금내역 ${MOVEMENTS.toLocaleString()}건`, 'log'),
      row(`일괄 출금 초안 ${MEMBERS.toLocaleString()}명`, 'draft'),
      { name: '일괄 출금 초안: 금액에 한 글자', took: median(times.letter), limit: 16 },
    ]
  } finally {
    await program.close()
    // The server goes last, because the program uses it until it is closed.
    await server.close()
  }
}
