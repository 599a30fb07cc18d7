/*
 * Reads the bank log, pairs its deposits with claims and keeps the outcome by order id. The search
 * builds its targets from the shared orders, matches them, and hands paid matches to a save step
 * that copies the confirmed ones back into those orders. What the board shows comes from the
 * stored fields of a claim first, and from the latest match otherwise. The orders must be loaded
 * before a search, because it takes the rows as they are at that moment.
 */
import { reactive, shallowRef, watch } from 'vue'
import { $dialog, $format, $toast, ask, isReported, abortPrevious, showFailure, session } from '@/core'
import { sameDay, dayOf } from '@/core/text/days'
import { today } from '@/core/text/today'
import { readBankService, readDeposits } from '@/payments'
import { DONE } from '../../board/board-row'
import {
  birthOf,
  DEPOSIT_STATES,
  isDepositPaid,
  keysOf,
  matchDeviceDeposits,
  storedDeposit,
  type DepositMatch,
} from '../deposits'
import { assistiveOrders } from './assistive-orders'
import type { AssistiveRow } from './rows'

interface Found extends DepositMatch {
  /** The deposit belongs to another claim, staff have removed it, or it could not be saved. */
  note?: 'duplicate' | 'cleared' | 'save_failed'
}
interface DepositResult extends Pick<Found, 'state' | 'note'> {
  /** Date of the deposit; "" without one. */
  day: string
  amount: number
  /** The bank's remark, or "저장됨". */
  source: string
}

/**
 * Limits how far back the bank log is read, even if an unpaid claim is older.
 */
const MONTHS_BACK = 6
const NO_SERVICE = '바로빌 서비스에 가입하지 않아 입금을 확인할 수 없습니다.'
const NO_ACCOUNT = '바로빌에 등록된 계좌가 없어 입금을 확인할 수 없습니다.'
const UNREAD = '바로빌 입출금 내역을 불러오지 못했습니다.'

/** Finds the insurer's payments for completed claims in the bank log, and stores them with the claims. */
export function useDeposits() {
  // The first day of the last successful search is kept in from, because explain names the
  // searched period when no deposit was found.
  const check = reactive({
    status: 'loading' as 'loading' | 'ready' | 'unavailable',
    message: '',
    from: '',
  })
  // A shallowRef reacts to a new Map but not to a change inside the current one, so each update
  // must replace the Map.
  const results = shallowRef<ReadonlyMap<number, Found>>(new Map())
  const begin = abortPrevious()
  // Matches belong to one session number. The sync flush drops them and ends the running search at
  // once, before later code can read them under the new number.
  watch(
    () => session.number,
    () => {
      begin()
      results.value = new Map()
    },
    { flush: 'sync' },
  )

  const setResult = (id: number, result: Found) => {
    results.value = new Map(results.value).set(id, result)
  }

  async function find(): Promise<void> {
    const signal = begin()
    const { rows } = assistiveOrders
    // Claims with a stored deposit date are left out. Open claims stay in, because the matcher
    // reserves a deposit of exactly their amount for them. An amount of 0 stands for a claim
    // without an amount, which takes the first deposit that fits.
    const targets = rows.flatMap(({ id, claim, stage, residentNumber }) =>
      claim && !claim.deposit_date
        ? [
            {
              id,
              residentNumber: claim.number || residentNumber,
              since: dayOf(claim.purchase_date || claim.prescription_date || claim.claim_completed_date),
              amount: Number(claim.claim_amount) || 0,
              refusedKeys: keysOf(claim).refused,
              isOpen: stage !== DONE,
            },
          ]
        : [],
    )
    // Without a completed claim there is nothing to look up, so the bank is not asked. This also
    // covers an empty list, for which every() is true.
    if (targets.every(({ isOpen }) => isOpen)) {
      results.value = new Map()
      check.status = 'ready'
      return
    }
    // A repeated search keeps the status 'ready', so resultOf does not fall back to "checking"
    // while it runs.
    if (check.status !== 'ready') check.status = 'loading'
    const floor = sameDay(today.value, -MONTHS_BACK)
    const [earliest = floor] = targets.flatMap(({ since }) => since || []).sort()
    // The later of the two days wins. With a floor of 2024-03-10, a first claim of 2024-01-05
    // starts the search at 2024-03-10, and one of 2024-05-02 starts it at 2024-05-02. ISO days
    // sort correctly as text.
    const start = earliest > floor ? earliest : floor
    try {
      const options = { silent: true, signal }
      const service = await readBankService(options)
      // Checked after each wait, so that a replaced search does not overwrite the results of the
      // newer one.
      if (signal.aborted) return
      if (!service?.accounts.length) {
        const message = service ? NO_ACCOUNT : NO_SERVICE
        return void Object.assign(check, { status: 'unavailable', message })
      }
      const deposits = await readDeposits(service, start, options)
      if (signal.aborted) return
      // Deposits that are already stored with a claim must not be matched to a second one.
      const used = rows.flatMap(({ claim }) => (claim && keysOf(claim).own) || [])
      results.value = matchDeviceDeposits(targets, deposits, new Set(used))
      Object.assign(check, { status: 'ready', from: start })
      // While the orders report an error, matches are shown but not saved, because the list of
      // claims may be incomplete.
      if (!assistiveOrders.error) await store(signal)
    } catch (error) {
      if (signal.aborted) return
      console.error('보장구 입금 확인 실패:', (error as Error).message)
      Object.assign(check, { status: 'unavailable', message: UNREAD })
    }
  }

  async function store(signal: AbortSignal): Promise<void> {
    // The deposit may belong to another claim of the patient that could not be read.
    const unread = new Set(assistiveOrders.rows.filter(({ stage }) => !stage).map(birthOf))
    // Each item keeps the order id beside the data to send: the server answers with claim ids,
    // while results and rows are found by order id.
    const items = assistiveOrders.rows.flatMap((row) => {
      const { id, claim } = row
      const { state, deposit } = results.value.get(id) ?? {}
      if (!claim || !deposit?.key || !state || !isDepositPaid(state) || unread.has(birthOf(row))) return []
      // The claim's own key comes first and the refused ones follow, the order in which keysOf
      // reads them back. K3 with the refused K2 and K1 becomes "K3 K2 K1". Without the refused
      // keys, a removed deposit could be matched to this claim again.
      const stored = {
        depositDate: deposit.time.slice(0, 10),
        depositAmount: deposit.amount,
        refKey: [deposit.key, ...keysOf(claim).refused].join(' '),
      }
      return [{ id, item: { claimId: claim.num, ...stored } }]
    })
    if (!items.length) return
    try {
      const sent = { action: 'save' as const, items: items.map(({ item }) => item) }
      const { data } = await ask('POST /assistanceDeposit', sent, { silent: true })
      if (signal.aborted) return
      // Holds just the claims that the server has confirmed, so the rows below do not show a
      // deposit that was not saved.
      const saved = new Map(
        items.filter(({ item }) => data?.saved?.includes(item.claimId)).map(({ id, item }) => [id, item]),
      )
      for (const { id, item } of items) {
        const skipped = data?.skipped?.find(({ claimId }) => claimId === item.claimId)
        // The server knows this deposit from another claim, so the match is withdrawn. Other
        // reasons for skipping leave the match as it is.
        if (skipped?.reason === 'duplicate')
          setResult(id, { state: DEPOSIT_STATES.UNPAID, deposit: null, note: 'duplicate' })
      }
      // Copies the saved fields into the shared rows. From then on resultOf reads the deposit from
      // the claim, and the next search leaves the claim out.
      assistiveOrders.change((row, known) => {
        const item = saved.get(row.id)
        if (!item || !known.claim) return known
        const { depositDate: deposit_date, depositAmount: deposit_amount, refKey: deposit_ref_key } = item
        return { ...known, claim: { ...known.claim, deposit_date, deposit_amount, deposit_ref_key } }
      })
    } catch (error) {
      if (signal.aborted || isReported(error)) return
      console.error('보장구 입금 저장 실패:', (error as Error).message)
      // The match itself stays visible. The claim still has no deposit date, so the next search
      // finds and sends it again.
      for (const { id } of items) setResult(id, { ...results.value.get(id)!, note: 'save_failed' })
    }
  }

  // The order of the checks matters. A stored deposit is shown even if the bank cannot be read,
  // and an unfinished claim has no deposit state, whatever the search says.
  function resultOf({ id, claim, stage }: AssistiveRow): DepositResult {
    const nothing = { day: '', amount: 0, source: '' }
    const stored = claim && storedDeposit(claim)
    if (stored) return { ...stored, day: dayOf(claim.deposit_date), source: '저장됨' }
    if (stage !== DONE) return { ...nothing, state: DEPOSIT_STATES.NONE }
    if (check.status === 'unavailable') return { ...nothing, state: DEPOSIT_STATES.UNKNOWN }
    const found = results.value.get(id)
    // A missing entry means "not searched yet" before the first search is done, and "could not be
    // matched" after it.
    if (!found)
      return {
        ...nothing,
        state: check.status === 'ready' ? DEPOSIT_STATES.UNKNOWN : DEPOSIT_STATES.CHECKING,
      }
    const { state, deposit, note } = found
    if (!deposit) return { ...nothing, state, note }
    return { state, note, day: deposit.time.slice(0, 10), amount: deposit.amount, source: deposit.remark }
  }

  const won = (amount: unknown) => `${$format.price(Number(amount) || 0) || 0}원`
  function explain(row: AssistiveRow): string {
    const { state, note, day, amount, source } = resultOf(row)
    if (state === DEPOSIT_STATES.CHECKING) return '바로빌 입출금 내역을 확인하는 중입니다.'
    if (state === DEPOSIT_STATES.UNKNOWN)
      return check.status === 'unavailable'
        ? check.message
        : '주민번호 또는 구입일이 없어 입금을 짝지을 수 없습니다.'
    if (!day && note === 'duplicate') return '짝지은 입금이 이미 다른 청구에 저장돼 있습니다.'
    if (!day && note === 'cleared') return '입금 기록을 해제했습니다. 다음 조회부터 다른 입금을 찾습니다.'
    if (!day) return `${check.from} ~ ${today.value} 사이에 '보조기기 + 생년월일' 공단 입금이 없습니다.`
    return [
      `${day} ${won(amount)} 입금 (${source})`,
      state === DEPOSIT_STATES.MISMATCH && `청구금액 ${won(row.claim?.claim_amount)}`,
      note === 'save_failed' && '저장 실패(다음 조회 때 다시 저장합니다)',
    ]
      .filter(Boolean)
      .join(' · ')
  }

  /** Removes a wrong deposit from a claim. The next search can match it to another claim. */
  async function clear({ id, claim }: AssistiveRow): Promise<void> {
    if (!claim) return
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '입금 기록 해제',
      text: '이 입금은 이 청구에서 떨어지고 다시 붙지 않습니다.\n맞는 청구가 있으면 다음 조회 때 그 청구에 붙습니다. 해제하시겠습니까?',
      ok: '해제',
      cancel: '취소',
    })
    if (answer !== 'ok') return
    try {
      await ask('POST /assistanceDeposit', { action: 'clear', claimId: claim.num }, { silent: true })
    } catch (error) {
      return showFailure(error, '오류', '입금 기록을 해제하지 못했습니다.')
    }
    // This note lasts until the next search replaces the Map.
    setResult(id, { state: DEPOSIT_STATES.UNPAID, deposit: null, note: 'cleared' })
    // The deposit key stays in the claim. Without a deposit date keysOf counts it as refused, so
    // the next search takes the claim as a target again but does not give it the same deposit.
    assistiveOrders.change((row, known) =>
      row.id === id && known.claim
        ? { ...known, claim: { ...known.claim, deposit_date: null, deposit_amount: null } }
        : known,
    )
    $toast.success('입금 기록 해제', '다음 조회부터 다른 입금을 찾습니다.')
  }

  return { check, find, resultOf, explain, clear }
}
