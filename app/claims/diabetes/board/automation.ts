/*
 * Leads the user from a list of waiting diabetes claims through a check to a batch that sends
 * them. `runDiabetesClaimAutomation` tests the preconditions, `choose` collects the patients and
 * calls `check`, and `run` starts the batch with the rows that passed. Going back from the check
 * reopens the selection, and a change in the waiting claims repeats the check. The rows live in
 * the shared `diabetesOrders` and the sending history in `claimLog`; both change while screens are
 * open, so they are reloaded between the steps and `readClaim` reads each claim once more before
 * it is sent.
 */
import { shallowReactive } from 'vue'
import { $dialog, $globalState, $toast, ask, crawler, openScreen, NO_CERTIFICATE } from '@/core'
import { readOrders } from '@/core/order/read-orders'
import { claimBatch, type BatchClaim } from '../../batch/claim-batch'
import { alertNoPatients, mayStart, runOrReport } from '../../batch/may-start'
import { sortChecked, whyBlocked, type CheckedPatient } from '../../batch/run-check'
import { readClaimedOrders } from '../../checks/claimed-orders'
import { claimLog } from '../../run/claim-log'
import { claimRun } from '../../run/claim-run'
import { clientInfoOf } from '../../run/claim-task'
import { askAboutSent, findEarlierAttempts, sentStateOf } from '../../run/sent-before'
import { checkDiabetesClaim } from './check'
import { diabetesOrders } from './diabetes-orders'
import { diabetesStageOf } from '../record'
import { claimText, isWaiting, withClaim, type DiabetesRow } from './rows'

const STEP = '청구등록'
/**
 * Needs a row with a claim. Callers either set one, test for it or work on rows already filtered
 * by it.
 */
const claimOf = ({ id: orderId, claim, name }: DiabetesRow) => ({
  kind: 'diabetes' as const,
  step: STEP as typeof STEP,
  id: claim!.num,
  orderId,
  name,
})

/**
 * Keeps a second start from opening another selection while one is open. It does not cover the
 * sending, for which `run` takes hold of the batch.
 */
let isChoosing = false

/** Lets the user select and check patients, then sends their claims. */
export async function runDiabetesClaimAutomation(): Promise<void> {
  if (!(await crawler()) || isChoosing || !(await mayStart())) return
  const { company_certificate_id: name, company_certificate_pw: password } = $globalState
  if (!name || !password) return $dialog.alert('info', '공단 청구 불가능', NO_CERTIFICATE)
  isChoosing = true
  // Resets the flag even after a failure or a cancelled dialog; otherwise no further selection
  // could open.
  const chosen = await runOrReport(choose).finally(() => (isChoosing = false))
  if (chosen) await run(chosen, { name, password })
}

/** A row for each claim to send. An order without any keeps its row, so that the check says why. */
const rowsOf = (ids: readonly number[]) =>
  diabetesOrders.rows
    .filter(({ id }) => ids.includes(id))
    .flatMap((row) => (row.waiting.length ? row.waiting.map((claim) => withClaim(row, claim)) : [row]))
/** Identifies a row of the check. */
const keyOf = ({ id, claim }: DiabetesRow) => claim?.num ?? -id

/**
 * Returns null if the user cancels or nothing can be sent. The loop goes round only when the user
 * comes back from the check.
 */
async function choose(): Promise<readonly DiabetesRow[] | null> {
  let earlier: number[] | undefined
  for (;;) {
    // The complete list is loaded only if the rows were left or cover just a part.
    if (diabetesOrders.left || !diabetesOrders.isWhole) {
      const busy = $dialog.busy('자동화 대상 확인 중...', '청구 대상 환자를 확인하고 있습니다.')
      await diabetesOrders.whole().finally(() => busy.close())
    }
    // If a colleague has sent one claim of an order, only the other one is left.
    await claimLog.load('diabetes')
    // The list shows one row per order, represented by its first waiting claim. `rowsOf` later
    // splits the chosen orders into all their waiting claims.
    const patients = diabetesOrders.rows
      .filter(({ waiting }) => waiting.length)
      .map((row) => ({ ...row, claim: row.waiting[0], stage: diabetesStageOf(row.waiting[0]) }))
    if (!patients.length) {
      await alertNoPatients('위임내역등록·청구등록 단계의 건이 없습니다.')
      return null
    }
    const attempts = await findEarlierAttempts(patients.map(claimOf))
    // An order is in this map if there was any earlier attempt; the value tells whether it was
    // accepted.
    const sent = new Map([...attempts].map(([{ orderId }, { state }]) => [orderId, state === 'accepted']))
    // At first, all orders without an earlier attempt are selected. After a return from the check,
    // the user's own selection is kept.
    const initialSelection = earlier ?? patients.map(({ id }) => id).filter((id) => !sent.has(id))
    const ids = await openScreen('diabetes-run-patients', { patients, initialSelection, sent })
    if (!ids?.length) return null
    const answer = await check(ids)
    if (answer !== 'back') return answer
    earlier = ids
  }
}

/**
 * Shows what the check finds until the user continues. Each check reads the claims and the log again: a colleague may send one
 * claim of an order meanwhile.
 */
async function check(ids: readonly number[]): Promise<readonly DiabetesRow[] | null | 'back'> {
  // A function, because the rows change with each refresh and the claims must be listed anew.
  const claimIds = () => rowsOf(ids).map(({ claim }) => claim?.num)
  let checked: ReturnType<typeof claimIds>
  const validate = async () => {
    // The rows may be read only after all three have finished, since the findings below combine
    // them.
    const [unread, orders] = await Promise.all([
      diabetesOrders.refresh(ids),
      readClaimedOrders('diabetes', ids),
      claimLog.load('diabetes'),
    ])
    // Remembers the claims that the shown result is based on, for the comparison after the
    // decision.
    checked = claimIds()
    return sortChecked(
      rowsOf(ids).map((row) => {
        // The history is made up of all claims of the order, so that goods covered by its other
        // claim are not reported as unclaimed.
        const issues = checkDiabetesClaim(row.claim, {
          ...orders.get(row.id),
          claimHistory: row.claims ?? [],
        })
        // Comes first, because the stage of a row that could not be refreshed may be outdated and
        // proves nothing.
        if (unread.has(row.id)) {
          const message = '최신 청구 정보를 읽지 못해 마지막으로 읽은 내용을 확인했습니다'
          issues.push({ level: 'warning', field: '청구정보', message })
        } else if (row.claim && !isWaiting(row.claim)) {
          const message = `청구 단계가 '${row.stage}'(으)로 바뀌어 보내지 않습니다`
          issues.unshift({ level: 'error', field: '청구단계', message })
        } else if (row.claim && sentStateOf(claimOf(row))) {
          const message = '이미 공단에 보낸 청구라 다시 보내기 전에 확인합니다'
          issues.unshift({ level: 'warning', field: '접수', message })
        }
        const name = row.name || row.claim?.name || '이름 없음'
        // The id is the claim's number, or the negative order number without a claim: order 12
        // becomes -12. The edit handlers find the row by it again.
        const patient = { id: keyOf(row), name, infoLabel: claimText(row) }
        return { patient, step: row.stage as typeof STEP, issues }
      }),
    )
  }
  const busy = $dialog.busy('청구 정보 확인 중...', `선택한 ${ids.length}건의 청구 정보를 확인하고 있습니다.`)
  // The open screen holds this object, so `refresh` assigns into it instead of replacing it.
  const validationResult = shallowReactive(await validate().finally(() => busy.close()))
  const refresh = async () => Object.assign(validationResult, await validate())
  const decision = await openScreen('run-check', {
    validationResult,
    async onEditClaim({ id }: CheckedPatient) {
      // Looked up at the time of the click, as the row may have changed since. If it is gone, no
      // screen opens, but the check is still repeated.
      const row = rowsOf(ids).find((one) => keyOf(one) === id)
      if (row) await openScreen('diabetes-claim', { orderId: row.id, initialClaimId: row.claim?.num })
      await refresh()
    },
    async onEditOrder({ id }: CheckedPatient) {
      const row = rowsOf(ids).find((one) => keyOf(one) === id)
      if (row) await openScreen('order-detail', { orderId: row.id })
      await refresh()
    },
  })
  if (!decision) return null
  if (!decision.continues) return 'back'
  await claimLog.load('diabetes')
  // If 41 and 42 were shown and only 41 is left, the decision was made on an outdated list, so the
  // check starts again.
  if (claimIds().join() !== checked!.join()) {
    $toast.info('다른 컴퓨터에서 보낸 청구가 있습니다', '검증 결과를 다시 확인해주세요.')
    return check(ids)
  }
  // A row without a claim was there only to show its finding and cannot be sent.
  const passed = rowsOf(ids).filter((row) => row.claim && !decision.without.includes(keyOf(row)))
  if (passed.length) return passed
  await alertNoPatients('검증을 통과한 건이 없습니다.')
  return null
}

async function run(rows: readonly DiabetesRow[], certificate: { name: string; password: string }) {
  const sent = await runOrReport(() => askAboutSent(rows.map(claimOf)))
  if (!sent) return
  if (!sent.claims.length) return alertNoPatients('선택된 환자 중 처리할 환자가 없습니다.')
  const batch = claimBatch.hold()
  // Without a hold on the batch nothing is sent, and `mayStart` is asked again.
  if (!batch) return void (await mayStart())
  claimRun.prewarm('diabetes')
  try {
    $toast.info('청구 자동화가 시작되었습니다')
    await batch.start(
      sent.claims.map((claim): BatchClaim => ({
        ...claim,
        papers: { id: crypto.randomUUID(), paths: [] },
        sendAgain: sent.again.has(claim),
        stage: STEP,
        // Passed as a function, so that the claim is read when the batch gets to it and not at the
        // start.
        read: () => readClaim(claim, certificate),
        onDone() {
          // Not awaited, so the refresh does not delay the batch.
          void diabetesOrders.refresh([claim.orderId])
        },
      })),
    )
  } finally {
    // Released before the reloads, so that a failure in one of them cannot leave the batch held.
    batch.release()
    await diabetesOrders.refresh(sent.claims.map(({ orderId }) => orderId))
    await claimLog.load('diabetes')
  }
}

/** Reads the claim again, because it can be hours since the user selected the patient. */
async function readClaim(
  { id, orderId }: ReturnType<typeof claimOf>,
  certificate: { name: string; password: string },
): ReturnType<BatchClaim['read']> {
  // Claim and order are independent of each other and are read at the same time.
  const [{ data }, orders] = await Promise.all([
    ask('GET /diabetesClaimData/:orderId', { orderId }, { silent: true }),
    readOrders([orderId]),
  ])
  const claim = data.find(({ num }) => num === id)
  // A returned text is the reason why the claim is not sent; an object is what the batch sends.
  if (!claim) return '청구 정보가 삭제되어 보내지 않았습니다.'
  if (!isWaiting(claim)) return `청구 단계가 '${claim.status || '미등록'}'(으)로 바뀌어 보내지 않았습니다.`
  // Repeats the blocking test on the fresh data, since the earlier check may be outdated by now.
  const blocked = whyBlocked('diabetes', STEP, claim, { order: orders.get(orderId)?.order ?? undefined })
  if (blocked) return blocked
  // `clientInfoOf` expects an order, but for this claim only its id is filled in; the oxygen and
  // rental fields stay empty.
  const order = {
    id: orderId,
    oxygenType: '',
    oxygenStart: '',
    oxygenEnd: '',
    rentalStart: '',
    diabetesStart: '',
    products: [],
  }
  return { products: [], info: clientInfoOf('diabetes', STEP, claim, order), certificate }
}
