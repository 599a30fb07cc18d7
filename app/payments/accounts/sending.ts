import type { VirtualAccountRecord } from '@bridge/server'
import {
  $dialog,
  $format,
  $globalState,
  ask,
  companyKey,
  dialogParagraph,
  dialogTable,
  emitPageEvent,
  escapeHtml,
  fingerprintOf,
  isOutcomeUnknown,
  pause,
  pendingWrites,
  session,
  showFailure,
  todayInKorea,
} from '@/core'
import { dayOf } from '@/core/text/days'
import { isOfSentAccount, isUnidentified, matchAccounts } from './account-payments'
import { deleteAccountPayment, readAccountPayments } from './customer-payments'
import { accountsOfAmount, nameWithPhone, possibleDuplicates, type IssueFields } from './issue-rules'
import { accountKey, amountOf, customerKey, stateOf } from './record'

/** Sends virtual accounts, and prevents duplicates. */

const tableOf = (rows: readonly VirtualAccountRecord[]) =>
  dialogTable(
    rows.map((row) => [
      dayOf(row.PAYMASDT),
      row.PAYITEMNM,
      row.VANO,
      $format.won(amountOf(row)),
      stateOf(row),
    ]),
    ['등록일', '항목명', '가상계좌번호', '금액', '입금여부'],
  )

/** The customer already has an account for this amount. Only the user knows whether another one is wanted. */
async function confirmDuplicate(
  customer: VirtualAccountRecord,
  earlier: readonly VirtualAccountRecord[],
): Promise<boolean> {
  const name = escapeHtml(nameWithPhone(customer))
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '이미 발송한 가상계좌가 있습니다',
    html: dialogParagraph(`<b>${name}</b> 고객에게 같은 금액으로 발송한 내역입니다.`) + tableOf(earlier),
    ok: '한 번 더 발송',
    cancel: '취소',
    focus: 'cancel',
    width: '600px',
  })
  return answer === 'ok'
}

/** The outcome of the last attempt is unknown: the bank may still create the account. */
async function confirmRetry(customer: VirtualAccountRecord): Promise<boolean> {
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '앞선 발송의 결과를 아직 모릅니다',
    text: `${nameWithPhone(customer)} 고객에게 같은 금액으로 보낸 발송이 발송내역에 늦게 나타날 수 있습니다.\n지금 다시 발송하면 계좌가 두 번 발급될 수 있습니다.`,
    ok: '다시 발송',
    cancel: '취소',
    focus: 'cancel',
  })
  return answer === 'ok'
}

/** A pending account may have only one of its two keys. */
const numbersOf = ({ REGSEQ, TRNO }: VirtualAccountRecord) =>
  [REGSEQ || TRNO || '', TRNO || REGSEQ || ''].map(String)
const excludeKnown = (known: readonly string[], rows: readonly VirtualAccountRecord[]) =>
  rows.filter((row) => !numbersOf(row).some((number) => known.includes(number)))

type Wanted = Pick<IssueFields, 'cusnm' | 'mobile' | 'vano' | 'payamt'>
const holderOf = ({ cusnm, mobile }: Wanted) => ({ name: cusnm, phone1: mobile, number: '' })

/** Reads every account of the customer. */
type Read = () => Promise<readonly VirtualAccountRecord[]>

/**
 * Two users have sent the same amount at the same moment, and the customer might pay into both accounts. Both computers offer to
 * delete the later account with its payment.
 */
async function offerToDeleteLater(
  wanted: Wanted,
  appeared: readonly VirtualAccountRecord[],
  read: Read,
): Promise<void> {
  const place = ({ REGSEQ }: VirtualAccountRecord) => Number(REGSEQ) || Number.MAX_SAFE_INTEGER
  const [first, ...later] = appeared.toSorted((one, other) => place(one) - place(other))
  const name = escapeHtml(nameWithPhone(first))
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '가상계좌가 동시에 두 번 발송되었습니다',
    html:
      dialogParagraph(
        `다른 사용자도 <b>${name}</b> 고객에게 같은 금액을 발송했습니다. 나중 계좌를 삭제하면 ${escapeHtml(first.VANO)} 계좌만 남습니다.`,
      ) + tableOf([first, ...later]),
    ok: '나중 계좌 삭제',
    cancel: '모두 유지',
    danger: true,
    width: '600px',
  })
  if (answer !== 'ok') return
  try {
    const { thebill_id, company } = $globalState
    const [rows, payments] = await Promise.all([read(), readAccountPayments(holderOf(wanted))])
    const accounts = matchAccounts(payments, { rows, others: [] })
    for (const row of rows.filter((row) => later.some((one) => accountKey(one) === accountKey(row)))) {
      await ask(
        'POST /virtualaccount/delete',
        { vkey: accountKey(row), thebill_id, company },
        { silent: true },
      )
      for (const [payment, account] of accounts) if (account === row) await deleteAccountPayment(payment)
    }
  } catch (error) {
    await showFailure(error, '삭제실패', '가상계좌 삭제 요청에 실패했습니다.')
  }
  emitPageEvent('refresh-virtual-accounts')
}

/**
 * Without the accounts that already pay something: they are not the result of a request with unknown outcome. Those of `ownOrder`
 * stay.
 */
async function excludePaying(
  wanted: Wanted,
  appeared: readonly VirtualAccountRecord[],
  rows: readonly VirtualAccountRecord[],
  ownOrder?: number,
): Promise<readonly VirtualAccountRecord[]> {
  if (!appeared.length) return appeared
  const today = todayInKorea()
  const payments = (await readAccountPayments(holderOf(wanted))).filter(
    (payment) => !isUnidentified(payment) || (isOfSentAccount(payment) && payment.day === today),
  )
  const accounts = matchAccounts(payments, { rows, others: [] })
  const paying = payments
    .filter(({ orderId }) => orderId !== ownOrder)
    .map((payment) => accounts.get(payment))
  return appeared.filter((row) => !paying.includes(row))
}

/** The bank may list a new account minutes later. */
const LISTING_DELAYS_MS = [0, 1, 2, 4, 8, 15, 30, 60, 120, 240].map((seconds) => seconds * 1000)

/** Waits for the row of the account that was just sent. Undefined if it is not listed in time, or could be a colleague's. */
async function findSent(
  wanted: Wanted,
  before: readonly VirtualAccountRecord[],
  read: Read,
  orderId?: number,
): Promise<VirtualAccountRecord | undefined> {
  const known = before.flatMap(numbersOf)
  const { number } = session
  let hasWaited = false
  for (const ms of LISTING_DELAYS_MS) {
    if (ms) await pause(ms)
    if (session.number !== number) return undefined
    const rows = await read()
    const all = excludeKnown(known, accountsOfAmount(wanted, rows))
    // The account of another order, such as a second rental, may be listed first.
    const appeared = orderId ? await excludePaying(wanted, all, rows, orderId) : all
    const open = appeared.filter((row) => stateOf(row) !== '등록실패')
    // A colleague's payment for another order is stored a moment after its account.
    if (open.length > 1 && !hasWaited) {
      hasWaited = true
      continue
    }
    if (open.length > 1) await offerToDeleteLater(wanted, open, read)
    if (appeared.length) return appeared.length === 1 ? appeared[0] : undefined
  }
  return undefined
}

export interface SentAccount {
  /** Its row, once the bank lists it; see `findSent`. */
  row: Promise<VirtualAccountRecord | undefined>
}

/**
 * Opens an account for an amount once. If the customer has one for the same money, or may have one, the user is asked. An account
 * that has appeared since a request with unknown outcome, and pays nothing else, is the result of that request. Undefined: the
 * user cancelled.
 */
export async function sendOnce(
  wanted: Wanted,
  read: Read,
  send: () => Promise<unknown>,
  orderId?: number,
): Promise<SentAccount | undefined> {
  const customer = { CUSNM: wanted.cusnm, MOBILENO: wanted.mobile }
  const fingerprint = fingerprintOf(
    companyKey(),
    'virtual account',
    customerKey(customer),
    wanted.payamt,
    ...(orderId ? [orderId] : []),
  )
  const tried = pendingWrites.getNote<string[]>(fingerprint)
  /** Accounts that the user has seen. Colleagues may send others while a question is shown. */
  let seen: string[] | undefined
  let rows: readonly VirtualAccountRecord[]
  for (;;) {
    rows = await read()
    const earlier = possibleDuplicates(wanted, rows, todayInKorea())
    const [appeared] = tried ? await excludePaying(wanted, excludeKnown(tried, earlier), rows) : []
    if (appeared) {
      pendingWrites.remove(fingerprint)
      return { row: Promise.resolve(appeared) }
    }
    const isNew = excludeKnown(seen ?? [], earlier).length > 0
    if (isNew && !(await confirmDuplicate(customer, earlier))) return undefined
    const isUnclear = tried && !earlier.length && !seen
    if (isUnclear && !(await confirmRetry(customer))) return undefined
    seen = earlier.flatMap(numbersOf)
    if (!isNew && !isUnclear) break
  }

  const busy = $dialog.busy('가상계좌 발송 중...')
  pendingWrites.add(fingerprint, seen)
  try {
    await send()
    pendingWrites.remove(fingerprint)
  } catch (error) {
    if (!isOutcomeUnknown(error)) pendingWrites.remove(fingerprint)
    throw error
  } finally {
    busy.close()
  }
  const row = findSent(wanted, rows, read, orderId).catch((error: Error) => {
    console.warn('가상계좌 발송 확인 실패:', error.message)
    return undefined
  })
  return { row }
}
