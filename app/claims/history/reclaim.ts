/*
 * Sends claims to the insurer again through the desktop host, either a single row or all refused
 * oxygen claims in turn. Both ways check the certificate and the host, load the common list of
 * re-claims, ask what to correct and collect tax data or files into a `Reclaim`. `send` then
 * reserves the claim, lets the host submit it and closes the reservation with the result.
 * `bulkReclaim` is the shared state of the one run that may be active: `runAll` fills it, the page
 * can show it, and `stopReclaims` sets the flag that the loop checks between steps.
 */
import type { ClaimOutcome, ClaimTab, CrawlResult } from '@bridge/index'
import { reactive } from 'vue'
import {
  $dialog,
  $globalState,
  $notify,
  $toast,
  companyKey,
  desktop,
  failureReason,
  showFailure,
  session,
  useUnsaved,
  withBusyDialog,
  type HttpError,
  NO_CERTIFICATE,
} from '@/core'
import { readOrderDocuments, type OrderDocument } from '@/core/order/order-documents'
import { storeUnsentCount } from '../batch/interrupted-runs'
import { repeatWhileAway } from '../batch/repeat-while-away'
import { describeCertificate } from '../batch/run-messages'
import { claimLog, LOOK_FIRST } from '../run/claim-log'
import { confirmCrawlingFiles, prepareCrawlingFiles, type PreparedFiles } from '../run/claim-files'
import { formatClaimDate, type HistoryRow } from './history-row'
import { orderFinder } from './order-of-row'
import {
  readIssuedPapers,
  RECLAIM_CATEGORIES,
  reclaimRefusal,
  reclaimTask,
  taxFields,
  type Reclaim,
  type ReclaimCategory,
} from './reclaim-task'
import {
  beginReclaim,
  endReclaim,
  isReclaiming,
  reclaimEntriesOf,
  reclaimStateOf,
  wasReclaimedSince,
} from './pending-reclaims'
import ReclaimPapers, { type PapersOfPatient } from './ReclaimPapers.vue'
import ReclaimTargets from './ReclaimTargets.vue'

/**
 * A function, so that each run starts with its own object instead of the counts of the last one.
 */
const nothingDone = () => ({ done: 0, failed: 0, skipped: 0 })
/** A run of many re-claims. It continues when the page is left. */
export const bulkReclaim = reactive({
  active: false,
  stopRequested: false,
  total: 0,
  counts: nothingDone(),
  /** `claimId` and patient of the current re-claim. */
  run: '',
  patient: '',
  /** The session that started the run. The next user does not see it. */
  session: 0,
})
/**
 * A run started in an earlier session may still be finishing; it does not count as work of the
 * present user.
 */
export const isReclaimingAll = (): boolean => bulkReclaim.active && bulkReclaim.session === session.number
useUnsaved({ isSaving: isReclaimingAll })

const labelOf = (category: ReclaimCategory | null) =>
  RECLAIM_CATEGORIES.find(({ value }) => value === category)?.label ?? ''

/**
 * Shows the reason itself, so callers just return on false. `send` relies on this check when it
 * uses the host without testing for it.
 */
function mayReclaim(): boolean {
  const { company_certificate_id: certificate, company_certificate_pw: password } = $globalState
  if (!certificate || !password) {
    $toast.warning('공인인증서 정보 없음', NO_CERTIFICATE)
    return false
  }
  if (desktop()) return true
  $toast.warning('데스크탑 앱 필요', '재청구는 데스크탑 앱에서만 가능합니다.')
  return false
}

const askCategory = (ok: string) =>
  $dialog.choose({
    title: '재청구 카테고리 선택',
    text: '재청구 카테고리를 선택해주세요.',
    options: [...RECLAIM_CATEGORIES],
    ok,
    cancel: '취소',
  }) as Promise<ReclaimCategory | null>

/**
 * What a run needs to know after each claim: how to count it, and whether going on makes sense.
 */
interface Sent {
  /** "skipped": a colleague has sent it. */
  outcome: ClaimOutcome | 'skipped'
  isCertificateRefused?: boolean
  /** Our server does not respond, so nothing can be sent. */
  isServerAway?: boolean
}

/** Sends one claim again and reports the result. `place` is its position in a run, such as " (2/5)". */
async function send(reclaim: Reclaim, place = ''): Promise<Sent> {
  const { claimId, row, tab, category } = reclaim
  const user = session.number
  // A single claim has no `place` and so ignores the stop flag, which belongs to the bulk run. A
  // change of session ends both.
  const isOver = () => session.number !== user || (place !== '' && bulkReclaim.stopRequested)
  // Gives true when reserved, false when a colleague was first, and the error as a value when the
  // request failed. It also gives true once the run is over, which ends the waiting below.
  const begin = async () =>
    isOver() || beginReclaim(claimId, row, tab, labelOf(category)).catch((error: HttpError) => error)
  // Only a bulk run repeats the reservation. The test passes on the error and turns both true and
  // false into false, so just errors lead to another attempt.
  const begun = place ? await repeatWhileAway(begin, (one) => one !== true && one) : await begin()
  // Must come before `begun` is read, because true can also mean that the run is over. Ending the
  // re-claim here covers a stop that came after the reservation was made.
  if (isOver()) return { outcome: endReclaim(claimId, { success: false, outcome: 'stopped' }) }
  if (begun === false) return { outcome: 'skipped' }
  if (begun !== true) {
    const reason = failureReason(begun, '서버에 연결할 수 없습니다. 잠시 후 다시 시도하세요.')
    $notify('error', `재청구 실패${place}`, `${row.name}님의 청구를 보내지 않았습니다. (${reason})`)
    return { outcome: 'not-sent', isServerAway: true }
  }
  // Without a result from the host, the outcome is unknown.
  const lost = (): CrawlResult => ({ success: false })
  // The claim is reserved before the host starts, so other computers can see it even if this one
  // never gets a result.
  const result = await desktop()!.startCrawling(reclaimTask(reclaim)).catch(lost)
  const { isCertificateRefused } = result
  return { outcome: endReclaim(claimId, result, place), isCertificateRefused }
}

/** Asks before a claim that was or may have been sent again is sent once more. */
async function confirmResend(row: HistoryRow): Promise<boolean> {
  // Undefined means that nothing is known of an earlier re-claim, and then no question is needed.
  const state = reclaimStateOf(row)
  if (!state) return true
  const [title, text] = {
    sent: ['이미 재청구한 항목입니다', '이미 다시 보냈습니다. 공단 처리 결과는 다음 조회 후에 보입니다.'],
    unknown: ['접수 여부를 모르는 항목입니다', `다시 보냈지만 접수되었는지 모릅니다. ${LOOK_FIRST}`],
  }[state]
  const answer = await $dialog.confirm({
    kind: 'warning',
    title,
    text: `${row.name}님의 이 청구는 ${text}`,
    ok: '다시 재청구',
    cancel: '취소',
    focus: 'cancel',
  })
  return answer === 'ok'
}

/** Sends one row again. For an oxygen claim it first asks which part to correct. */
export async function reclaimOne(row: HistoryRow, tab: ClaimTab): Promise<void> {
  if (!mayReclaim()) return
  const refusal = reclaimRefusal(tab, row)
  if (refusal) return $toast.warning('재청구 불가', refusal)
  // The list is loaded before the checks below, so that they take account of what colleagues have
  // sent.
  await claimLog.load('reclaim')
  if (isReclaiming(row)) return
  // Collected before the question is asked. `allowAgain` then covers just the entries that the
  // user knew of, and one that arrives while a dialog is open still holds the claim back.
  const seen = reclaimEntriesOf([row])
  if (!(await confirmResend(row))) return
  claimLog.allowAgain(seen)
  const category = tab === 'oxygen' ? await askCategory('재청구 진행') : null
  if (tab === 'oxygen' && !category) return
  const reclaim: Reclaim = { row, tab, category, claimId: row.id || `reclaim_${Date.now()}` }

  if (category === 'tax') {
    try {
      const issued = await readIssuedPapers(row)
      const tax = taxFields(issued)
      // `taxFields` gives null both when nothing is registered and when the documents have no
      // number; `issued` tells the two apart for the message.
      if (!tax) {
        const description = issued
          ? '세금계산서 또는 현금영수증 정보가 없어 국세청자료 재청구를 진행할 수 없습니다.'
          : '해당 환자의 국세청자료(세금계산서/현금영수증)가 등록되어 있지 않습니다.'
        return $toast.warning('국세청자료 없음', description)
      }
      reclaim.tax = tax
    } catch {
      return $toast.error('조회 실패', '국세청자료 조회 중 오류가 발생했습니다.')
    }
  }
  if (category === 'document') {
    // A cancelled or failed choice gives null, which leaves `files` undefined and ends the
    // re-claim before anything is reserved.
    const [files] = (await chooseFiles([reclaim])) ?? []
    if (!files) return
    reclaim.files = files
  }
  const { outcome } = await send(reclaim)
  if (outcome === 'skipped')
    $toast.warning('재청구하지 않았습니다', `${row.name}님의 이 청구는 다른 컴퓨터에서 먼저 다시 보냈습니다.`)
}

/** Asks which documents of the rows' orders to attach. Returns their paths on the host; null: send nothing. */
async function chooseFiles(reclaims: readonly Reclaim[]): Promise<string[][] | null> {
  // The lists stay in the order of `reclaims` throughout: `found`, `chosen`, `prepared` and the
  // result are matched by index alone.
  const isOne = reclaims.length === 1
  const found = await withBusyDialog(
    '첨부 파일 정보 조회 중...',
    '환자별 첨부 파일 정보를 확인하고 있습니다.',
    () => papersOf(reclaims.map(({ row }) => row)),
  ).catch((error) => showFailure(error, '첨부 파일 조회 실패', '첨부 파일 정보를 불러오지 못했습니다.'))
  if (!found) return null
  // Null papers mean that no order was found, while an empty list means an order without usable
  // documents. In a bulk run a patient without an order does not hold up the others.
  if (isOne && !found[0].papers) {
    const description = '해당 환자의 주문서를 찾지 못해 서류를 첨부할 수 없습니다.'
    $toast.warning('주문서를 찾을 수 없습니다', description)
    return null
  }
  if (!found.some(({ papers }) => papers?.length)) {
    const whose = isOne ? '주문서에' : '선택한 환자들의 주문서에'
    $toast.info('첨부 가능한 파일이 없습니다', `${whose} 등록된 첨부 파일이 없습니다.`)
    return null
  }
  const chosen = await $dialog.form<OrderDocument[][]>(
    ReclaimPapers,
    { patients: found },
    {
      title: isOne ? '첨부할 서류 선택' : '첨부할 서류 선택 (전체)',
      width: isOne ? '560px' : '640px',
      ok: '첨부 진행',
      cancel: '취소',
    },
  )
  if (!chosen) return null
  const prepared: PreparedFiles[] = []
  await withBusyDialog('서류 준비 중...', '선택한 서류를 다운로드하고 있습니다.', async () => {
    // Downloads run one after the other, each under the `claimId` of its own claim.
    for (const [index, papers] of chosen.entries())
      prepared.push(await prepareCrawlingFiles(papers, reclaims[index].claimId))
  })
  const all = {
    saved: prepared.flatMap(({ saved }) => saved),
    failed: prepared.flatMap(({ failed }) => failed),
  }
  // Gives up only if everything failed. If some files were saved, the user decides in the next
  // step whether to go on.
  if (!all.saved.length && all.failed.length) {
    const description = '선택한 서류를 가져오지 못했습니다. (다운로드 오류)'
    $toast.error('서류 준비 실패', description)
    return null
  }
  if (!(await confirmCrawlingFiles(chosen.flat().length, all))) return null
  return prepared.map(({ saved }) => saved.map(({ path }) => path))
}

async function papersOf(rows: readonly HistoryRow[]): Promise<PapersOfPatient[]> {
  // One finder serves all rows of the call.
  const findOrder = orderFinder()
  const found: PapersOfPatient[] = []
  for (const row of rows) {
    const order = await findOrder(row)
    const papers = order ? await readOrderDocuments(order, { silent: true }) : null
    const period = `${formatClaimDate(row.start)} ~ ${formatClaimDate(row.end)}`
    // Documents without a URL are left out, and null is kept so that the caller can still
    // recognise a missing order.
    found.push({ name: row.name, period, papers: papers && papers.filter(({ url }) => url) })
  }
  return found
}

/** Asks which refused claims to send again and what to correct, then sends them one after the other. */
export async function reclaimRefused(rows: readonly HistoryRow[], fault = ''): Promise<void> {
  if (!mayReclaim()) return
  // A list that could not be loaded does not show whether there are refused claims.
  if (fault) return $toast.error('청구내역 조회 실패', fault)
  if (bulkReclaim.active) {
    const description = '앞선 재청구가 끝난 뒤 다시 시작해 주세요.'
    return $toast.warning('재청구 진행 중', description)
  }
  await claimLog.load('reclaim')
  const refused = rows.filter((row) => row.status.includes('지급불가') && !isReclaiming(row))
  if (!refused.length) {
    const description = '처리상태가 "지급불가"인 청구내역이 없습니다.'
    return $toast.info('재청구 대상 없음', description)
  }
  const seen = reclaimEntriesOf(refused)
  const chosen = await $dialog.form<HistoryRow[]>(
    ReclaimTargets,
    { rows: refused, sent: refused.filter(reclaimStateOf) },
    { title: `전체 재청구 대상 (${refused.length}건)`, ok: '재청구 진행', cancel: '취소', width: '900px' },
  )
  if (chosen) claimLog.allowAgain(seen)
  const category = chosen && (await askCategory('시작'))
  if (!category) return
  // One time for the whole run; the index keeps the ids of rows without their own apart, such as
  // `reclaim_bulk_1000_0` and `reclaim_bulk_1000_1`.
  const at = Date.now()
  const reclaims = chosen.map((row, index): Reclaim => {
    return { row, tab: 'oxygen', category, claimId: row.id || `reclaim_bulk_${at}_${index}` }
  })
  if (category === 'document') {
    const files = await chooseFiles(reclaims)
    if (!files) return
    reclaims.forEach((reclaim, index) => (reclaim.files = files[index]))
  }
  // Checked again because another run may have started while the dialogs were open.
  if (!bulkReclaim.active) await runAll(reclaims, category)
}

async function runAll(reclaims: readonly Reclaim[], category: ReclaimCategory) {
  const [user, company] = [session.number, companyKey()]
  const startedAt = Date.now()
  const total = reclaims.length
  Object.assign(bulkReclaim, {
    active: true,
    stopRequested: false,
    total,
    session: user,
    counts: nothingDone(),
  })
  // Read back from the reactive object after the assignment, so that counting up is noticed by
  // whoever displays it.
  const { counts } = bulkReclaim
  const isOver = () => bulkReclaim.stopRequested || session.number !== user
  let unsent: readonly Reclaim[] = []
  let sentElsewhere = 0
  for (const [index, reclaim] of reclaims.entries()) {
    if (isOver()) break
    const { row, claimId } = reclaim
    // Counts the claims after the current one: with five in total, the second (index 1) stores 3.
    storeUnsentCount(total - index - 1, 'reclaims')
    Object.assign(bulkReclaim, { run: claimId, patient: row.name })
    if (category === 'tax') {
      // A failed lookup is treated like missing documents: the claim is skipped and the run goes
      // on.
      reclaim.tax = taxFields(await readIssuedPapers(row).catch(() => null)) ?? undefined
    }
    // The lookup takes time, in which the user may have stopped the run or signed out.
    if (isOver()) break
    const hasNothingToSend =
      (category === 'tax' && !reclaim.tax) || (category === 'document' && !reclaim.files?.length)
    // The user may have sent it separately meanwhile.
    if (hasNothingToSend || wasReclaimedSince(row, startedAt)) {
      counts.skipped++
      continue
    }
    // Skipped claims do not move the position: after two sent and one skipped out of five, the
    // next is " (3/5)".
    const place = counts.done + counts.failed + 1
    const { outcome, isCertificateRefused, isServerAway } = await send(reclaim, ` (${place}/${total})`)
    // A stopped claim is not counted, so it appears among the remaining ones in the report.
    if (outcome === 'stopped') break
    // Every other outcome, including an unconfirmed one, counts as failed.
    counts[outcome === 'done' || outcome === 'skipped' ? outcome : 'failed']++
    if (outcome === 'skipped') sentElsewhere++
    // The same certificate would serve for the other claims too, so the run ends and the report
    // names their patients.
    if (isCertificateRefused) unsent = reclaims.slice(index + 1)
    if (isCertificateRefused || isServerAway) break
  }
  bulkReclaim.active = false
  storeUnsentCount(0, 'reclaims')
  // The report contains patient data and must not reach a user of another company.
  if (companyKey() !== company) return
  const { done, failed, skipped } = counts
  // With five claims, two sent, one failed and none skipped, two remain and the run is reported as
  // stopped.
  const rest = total - done - failed - skipped
  const others = skipped ? ` / 건너뜀 ${skipped}건` : ''
  const summary = `성공 ${done}건 / 실패 ${failed}건${others} · ${labelOf(category)}`
  const notes = [
    sentElsewhere ? `다른 컴퓨터에서 먼저 보낸 ${sentElsewhere}건은 다시 보내지 않았습니다.` : [],
    unsent.length ? describeCertificate(unsent.map(({ row }) => row.name)) : [],
  ].flat()
  const [title, text] = rest
    ? ['전체 재청구 중지됨', `${summary} · 남은 ${rest}건은 진행하지 않았습니다.`]
    : ['전체 재청구 완료', summary]
  $notify(done < total ? 'warning' : 'success', title, [text, ...notes].join('\n'))
}

/** Stops this run only, not other work of the host. */
export async function stopReclaims(): Promise<void> {
  // Set before the host is called, so that the loop does not go on to the next claim once the
  // current one is cancelled.
  bulkReclaim.stopRequested = true
  $toast.info('중지 요청됨', '진행 중인 재청구를 중지합니다.')
  await desktop()?.stopCrawling(bulkReclaim.run)
}
