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
  isDemoAccount,
  isOutcomeUnknown,
  pendingWrites,
  showFailure,
} from '@/core'
import { dayOf } from '@/core/days'
import { nameWithPhone } from './issue-rules'
import { accountKey, amountOf, customerKey, stateOf } from './record'

/** What is asked before the bank opens an account or a customer gets a message. */

export async function maySend(): Promise<boolean> {
  if (!isDemoAccount()) return true
  await $dialog.alert('info', '시연용 계정', '시연용 계정에서는 가상계좌와 문자를 발송하지 않습니다.')
  return false
}

const tableOf = (rows: readonly VirtualAccountRecord[]) =>
  dialogTable(
    rows.map((row) => [
      dayOf(row.PAYMASDT),
      row.PAYITEMNM,
      row.VANO,
      `${$format.price(amountOf(row))}원`,
      stateOf(row),
    ]),
    ['등록일', '항목명', '가상계좌번호', '금액', '입금여부'],
  )

/** An earlier press or a colleague has sent it already: only the user knows whether one more is meant. */
async function isOneMoreMeant(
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

/** Nobody has said what became of the last try, and the bank may still be at it. */
async function isTriedAgain(customer: VirtualAccountRecord): Promise<boolean> {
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

/** An account that waits for the bank may have only one of its two numbers yet. */
const numbersOf = ({ REGSEQ, TRNO }: VirtualAccountRecord) =>
  [REGSEQ || TRNO || '', TRNO || REGSEQ || ''].map(String)
const without = (known: readonly string[], rows: readonly VirtualAccountRecord[]) =>
  rows.filter((row) => !numbersOf(row).some((number) => known.includes(number)))

type Find = () => Promise<readonly VirtualAccountRecord[]>

/**
 * A colleague has sent the same in the same moment: the customer has two numbers now and might pay into both. Both computers
 * offer to take back the later one.
 */
async function offerToTakeBack(
  customer: VirtualAccountRecord,
  came: readonly VirtualAccountRecord[],
  find: Find,
): Promise<void> {
  const place = ({ REGSEQ }: VirtualAccountRecord) => Number(REGSEQ) || Number.MAX_SAFE_INTEGER
  const [first, ...later] = came.toSorted((one, other) => place(one) - place(other))
  const name = escapeHtml(nameWithPhone(customer))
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
    const there = (await find()).map(accountKey)
    for (const vkey of later.map(accountKey).filter((key) => there.includes(key))) {
      await ask('POST /virtualaccount/delete', { vkey, thebill_id, company }, { silent: true })
    }
  } catch (error) {
    await showFailure(error, '삭제실패', '가상계좌 삭제 요청에 실패했습니다.')
  }
  emitPageEvent('refresh-virtual-accounts')
}

/**
 * Has an account opened for an amount, once: where `find` knows one for the same money, or there may be one, the user is asked.
 * One that has come since a try without an answer is what that try was for. Answers whether it was sent.
 */
export async function sendOnce(
  wanted: Pick<VirtualAccountRecord, 'CUSNM' | 'MOBILENO' | 'PAYITEMAMT'>,
  find: Find,
  send: () => Promise<unknown>,
): Promise<boolean> {
  const mark = fingerprintOf(companyKey(), 'virtual account', customerKey(wanted), amountOf(wanted))
  const tried = pendingWrites.noteOf<string[]>(mark)
  /** What the user has seen: while a question stands, colleagues go on. */
  let seen: string[] | undefined
  for (;;) {
    const earlier = await find()
    if (tried && without(tried, earlier).length) {
      pendingWrites.forget(mark)
      return true
    }
    const isNew = without(seen ?? [], earlier).length > 0
    if (isNew && !(await isOneMoreMeant(wanted, earlier))) return false
    const isUnclear = tried && !earlier.length && !seen
    if (isUnclear && !(await isTriedAgain(wanted))) return false
    seen = earlier.flatMap(numbersOf)
    if (!isNew && !isUnclear) break
  }

  const known = seen
  const busy = $dialog.busy('가상계좌 발송 중...')
  pendingWrites.keep(mark, known)
  try {
    await send()
    pendingWrites.forget(mark)
  } catch (error) {
    if (!isOutcomeUnknown(error)) pendingWrites.forget(mark)
    throw error
  } finally {
    busy.close()
  }
  find().then(
    (rows) => {
      const came = without(known, rows)
      if (came.length > 1) void offerToTakeBack(wanted, came, find)
    },
    (error: Error) => console.warn('가상계좌 발송 확인 실패:', error.message),
  )
  return true
}
