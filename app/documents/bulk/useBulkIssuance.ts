/*
 * Holds the state behind the bulk dialog: claims are the source, and editable rows are built from
 * them for one kind of document at a time. Issuing checks the selected rows, asks the user where
 * needed, hands them to issueRows and reports the outcome. Changing the kind rebuilds the rows,
 * and splitting or joining replaces them, so both drop the selection first. Issued rows can be
 * viewed but not selected here. Opening a claim's form reads that claim again afterwards, since
 * documents may have changed there.
 */
import { computed, markRaw, reactive, toRaw, watch } from 'vue'
import {
  $dialog,
  $format,
  createLimiter,
  dialogInfoBox,
  dialogParagraph,
  escapeHtml,
  openScreen,
  showFailure,
  withBusyDialog,
} from '@/core'
import { digitsOf } from '@/core/text/digits'
import { today } from '@/core/text/today'
import { useList } from '@/shell/ui'
import { createLine, type InvoiceLine } from '../claim/invoice-lines'
import type { BulkIssuanceRow } from '../screens'
import {
  amountsOf,
  blankFilter,
  BULK_NAMES,
  bulkClaims,
  bulkInvoice,
  isIssued,
  joinRows,
  matchesFilter,
  ownRentsOf,
  rowOf,
  setDate,
  splitRow,
  type BulkKind,
  type BulkRow,
  type IssuedSlots,
} from './bulk-rows'
import { limitDates } from '../claim/invoice-lines'
import { confirmWriteDates, issuedDocuments } from '../issuing'
import { blankSettings } from './bulk-paper'
import { clearCancelled } from './clear-cancelled'
import { issueRows, type BulkOutcome } from './issue-rows'
import { lookUpResult } from './look-up-result'
import { hasPoints } from './points'
import { readClaim } from './read-claim'
import type { Submission } from './submission'

/** State of the dialog that issues tax invoices and cash receipts for many claims. */
export function useBulkIssuance(offered: readonly BulkIssuanceRow[], onIssued: () => void) {
  // The copies keep the caller's objects apart from this dialog, and markRaw stops Vue from making
  // each offered claim deeply reactive.
  const claims = reactive(bulkClaims(offered.map((claim) => markRaw({ ...claim }))))
  // Not awaited, so the dialog is usable at once and a failure is only logged.
  clearCancelled(claims).catch((error: Error) => console.error('팝빌 취소 내역 조회 실패:', error.message))
  const rowsFor = (kind: BulkKind) => claims.map((claim) => rowOf(claim, kind, today.value))

  const state = reactive({
    kind: 'taxInvoice' as BulkKind,
    /** Two devices of a claim get separate invoices. */
    isSplit: false,
    rows: rowsFor('taxInvoice') as BulkRow[],
    settings: blankSettings(),
    isRunning: false,
    /** Key of the row that was last clicked or edited. If null, the last selected row is current. */
    touched: null as string | null,
  })
  // Compares the open rows with rows built anew from the claims, so an edit that was undone by
  // hand doesn't count. The fresh rows are split too when the dialog is, because keys must match.
  function isTouched(): boolean {
    const fresh = rowsFor(state.kind)
    const before = new Map(
      (state.isSplit ? fresh.flatMap(splitRow) : fresh).map((row) => [row.key, contentOf(row)]),
    )
    return state.rows.some((row) => !isIssued(row) && contentOf(row) !== before.get(row.key))
  }
  const list = useList<BulkRow, ReturnType<typeof blankFilter>>({
    key: 'key',
    // A function, because state.rows is replaced as a whole when the kind, the split or a claim
    // changes.
    rows: () => state.rows,
    filter: blankFilter(),
    where: matchesFilter,
    searchIn: ({ claim }) => [claim.name, claim.orderId],
    sort: byName('asc'),
    ticks: 'kept',
  })
  const current = computed(() => {
    // If the touched row has left the list, find gives undefined and the last selected row takes
    // over.
    const touched = state.touched && state.rows.find(({ key }) => key === state.touched)
    return touched || list.selected.at(-1) || null
  })
  const total = computed(() => list.selected.reduce((sum, row) => sum + amountsOf(row).total, 0))

  function clear() {
    list.selected = []
    state.touched = null
  }
  function setKind(kind: BulkKind) {
    clear()
    Object.assign(list.filter, blankFilter())
    list.search = ''
    // Edits and settings made for the previous kind are lost here, because rows are rebuilt from
    // the claims.
    Object.assign(state, { kind, isSplit: false, rows: rowsFor(kind), settings: blankSettings() })
  }
  function setSplit(isSplit: boolean) {
    clear()
    Object.assign(state, { isSplit, rows: isSplit ? state.rows.flatMap(splitRow) : joinRows(state.rows) })
    if (isSplit) void readParts()
  }
  /** Only the invoice itself shows which device it is for. Until it was read, neither half can be selected. */
  async function readParts(): Promise<void> {
    const limit = createLimiter()
    // The home half stands for its claim, so each invoice is requested once and not again for the
    // mobile half.
    const unknown = state.rows.filter(
      ({ part, issued }) => part === 'home' && issued.taxInvoice && issued.taxInvoice.part === undefined,
    )
    await Promise.all(
      unknown.map(({ of, issued }) =>
        limit(async () => {
          const documents = await issuedDocuments(of)
          // An unread document can't tell its device, so the row keeps what it has and stays
          // blocked.
          if (documents.some(({ isUnread }) => isUnread)) return
          replaceIssued(issued, Object.fromEntries(documents.map((one) => [one.slot, bulkInvoice(one)])))
        }).catch((error: Error) => console.error('발행 내역 로드 실패:', error.message)),
      ),
    )
  }
  /** Editing a row also selects it. */
  function touch(row: BulkRow) {
    if (!isIssued(row)) list.select([row], true)
    state.touched = row.key
  }
  // Clicking an issued row only makes it current, so its details can be seen. Clicking a ticked
  // row unticks it and gives up its place as the current one.
  function toggle(row: BulkRow) {
    const isTicked = list.isSelected(row)
    if (!isIssued(row)) list.select([row], !isTicked)
    state.touched = isTicked ? null : row.key
  }
  watch(
    () => list.selected.length,
    () => {
      // Without this, a row that was deselected elsewhere would stay current through touched.
      // Issued rows are exempt, as they are never ticked by a click.
      if (current.value && !isIssued(current.value) && !list.isSelected(current.value)) state.touched = null
    },
  )

  const addLine = (row: BulkRow) =>
    row.lines.push(createLine({ date: row.writeDate, itemName: '산소발생기 임대료' }, row.taxType))
  // The line must belong to this row: for a foreign one indexOf gives -1, and splice would then
  // remove the last line.
  const removeLine = (row: BulkRow, line: InvoiceLine) => row.lines.splice(row.lines.indexOf(line), 1)

  /** Opens the claim's own form. */
  async function openClaim({ claim }: BulkRow): Promise<void> {
    const { orderId, num } = claim
    if (!orderId) {
      return $dialog.alert('warning', '주문 정보 없음', '주문 ID가 없어 청구 이력을 열 수 없습니다.')
    }
    let isSaved = false
    await openScreen('oxygen-claim', {
      orderId,
      initialClaimId: num,
      onClaimInfoSaved: () => void (isSaved = true),
      onClaimDeleted: ({ claimId }) => removeClaim(claimId),
    })
    // Looked up only after the form has closed, because the claim may have been deleted in it.
    // Then nothing is found and nothing is read.
    const one = claims.find((each) => each.claim.num === num)
    if (one && isSaved) await reloadClaim(num)
    // Documents can be issued and cancelled there, too.
    else if (one)
      await readClaim(one).then(
        (stored) => stored && replaceIssued(one.issued, stored.issued),
        (error: Error) => console.error('발행 내역 로드 실패:', error.message),
      )
  }
  function removeClaim(claimId: number) {
    const isOther = (row: BulkRow) => row.claim.num !== claimId
    // Changed in place because claims is a constant that other functions here share. Rows and
    // selection must lose the claim as well, or a deleted claim could still be issued.
    claims.splice(0, claims.length, ...claims.filter(({ claim }) => claim.num !== claimId))
    state.rows = state.rows.filter(isOther)
    list.selected = list.selected.filter(isOther)
  }
  /** Rebuilds the row after its claim was saved in the form. */
  async function reloadClaim(claimId: number): Promise<void> {
    const one = claims.find(({ claim }) => claim.num === claimId)!
    try {
      const saved = await withBusyDialog('청구 정보를 다시 읽고 있습니다', '', () => readClaim(one))
      if (!saved) return removeClaim(claimId)
      // The new row is built from the stored claim, so unsaved edits to this claim's row in the
      // dialog are dropped.
      Object.assign(one, saved)
      const row = rowOf(one, state.kind, today.value)
      const fresh = state.isSplit ? splitRow(row) : [row]
      // The first row of the claim gives the position, and rows before it belong to other claims,
      // so the index also fits the shortened list. For A, B1, B2, C it is 1, and the new halves go
      // between A and C.
      const at = state.rows.findIndex(({ claim }) => claim.num === claimId)
      const others = state.rows.filter(({ claim }) => claim.num !== claimId)
      state.rows = others.toSpliced(at, 0, ...fresh)
      const keys = new Set(state.rows.filter((each) => !isIssued(each)).map(({ key }) => key))
      // The rebuilt rows are new objects, so ticks are carried over by key. A row whose document
      // was issued in the form loses its tick.
      const ticked = new Set(list.selected.map(({ key }) => key))
      list.selected = state.rows.filter(({ key }) => keys.has(key) && ticked.has(key))
    } catch (error) {
      await showFailure(error, '저장한 청구 정보를 다시 읽지 못했습니다.')
    }
  }

  /** Submissions of this dialog, newest first. */
  const submissions: Submission[] = []
  async function issue(): Promise<void> {
    const rows = list.selected
    // Blocks a second run while one is going, including the time when its questions are open.
    if (state.isRunning || !rows.length) return
    state.isRunning = true
    try {
      if (!(await confirmRun(rows, state))) return
      const outcome = await runWithProgress(rows, state, (submission) => {
        submissions.unshift(submission)
        // Only the ten newest submissions stay available for looking up results.
        submissions.splice(10)
      })
      // After an error, the remaining rows stay selected for a retry.
      if (outcome.fault) list.selected = rows.filter((row) => !isIssued(row))
      else clear()
      // Also called after a fault, because part of the batch may have been issued by then.
      onIssued()
      await showOutcome(outcome, BULK_NAMES[state.kind], rows.length)
    } finally {
      state.isRunning = false
    }
  }

  return reactive({
    state,
    list,
    current,
    total,
    setKind,
    setSplit,
    touch,
    toggle,
    addLine,
    removeLine,
    issue,
    openClaim,
    lookUp: () => lookUpResult(submissions, onIssued),
    clear,
    isTouched,
    // Takes the rows that match the current search and filter, not the whole list.
    selectAll: () => void (list.selected = list.found.filter((row) => !isIssued(row))),
  })
}
export type BulkIssuance = ReturnType<typeof useBulkIssuance>

function replaceIssued(issued: IssuedSlots, stored: IssuedSlots): void {
  // Writes into the given object, so its other holders see the change. Slots missing from the
  // stored documents become undefined, which removes cancelled ones.
  for (const slot of ['taxInvoice', 'taxInvoice2', 'cashReceipt'] as const) issued[slot] = stored[slot]
}

/** The editable content of a row. */
function contentOf(row: BulkRow): string {
  const { writeDate, taxType, lines, buyer, itemName } = toRaw(row)
  // Line ids are blanked, so two builds of the same row compare equal even if their ids differ.
  return JSON.stringify([writeDate, taxType, lines.map((line) => ({ ...line, id: 0 })), buyer, itemName])
}

export const byName = (dir: 'asc' | 'desc') => ({ key: 'name', dir, by: ({ claim }: BulkRow) => claim.name })

type Run = Pick<BulkIssuance['state'], 'kind' | 'settings'>

/** Names rows that can't be issued. False: there are none. */
async function refuseRows(rows: readonly BulkRow[], title: string, fault: string): Promise<boolean> {
  if (!rows.length) return false
  const names = rows.slice(0, 10).map(({ claim }) => claim.name)
  const text = `${fault} 항목이 ${rows.length}건 있습니다.\n${names.join(', ')}${rows.length > 10 ? ' 등' : ''}`
  await $dialog.alert('warning', title, text)
  return true
}

/**
 * Runs the checks that need no request first and the relay's balance last. The first refusal ends
 * the run with the selection unchanged, so the user can correct the rows and try again.
 */
async function confirmRun(rows: readonly BulkRow[], { kind, settings }: Run): Promise<boolean> {
  if (kind === 'cashReceipt' && settings.tradeType === '취소거래') {
    const text = '이미 발행한 현금영수증은 각 청구의 [발행 취소]로 취소해주세요.'
    await $dialog.alert('warning', '취소거래', text)
    return false
  }
  const free = rows.filter((row) => amountsOf(row).total <= 0)
  if (await refuseRows(free, '금액 없음', '금액이 0원인')) return false
  const anonymous = kind === 'cashReceipt' ? rows.filter(({ buyer }) => !digitsOf(buyer.number)) : []
  if (await refuseRows(anonymous, '식별번호 없음', '식별번호(전화, 주민번호)가 없는')) return false
  if (!(await confirmOwnRents(rows))) return false
  const day = kind === 'taxInvoice' ? await confirmWriteDates(rows.map(({ writeDate }) => writeDate)) : ''
  if (day === null) return false
  // Null has ended the run above, and an empty day changes nothing. With the day 2026-01-10, an
  // invoice dated 2026-01-31 moves back to it and one dated 2026-01-05 stays. The lines are
  // limited to the same day.
  for (const row of rows.filter(({ writeDate }) => day && writeDate > day)) {
    setDate(row, day)
    limitDates(row.lines, day)
  }
  return hasPoints(kind, rows.length)
}

/** Asks about amounts that were computed from the rent in the order. */
async function confirmOwnRents(rows: readonly BulkRow[]): Promise<boolean> {
  // Rows without such a rent give an empty array, which flatMap drops. Names are escaped because
  // the info box takes HTML.
  const lines = rows.flatMap((row) => {
    const rents = ownRentsOf(row).map($format.won)
    return rents.length
      ? escapeHtml(`${row.claim.name}: ${$format.won(amountsOf(row).total)} (대여료 ${rents.join(', ')})`)
      : []
  })
  if (!lines.length) return true
  const answer = await $dialog.confirm({
    kind: 'question',
    title: '대여료가 기준 금액과 다릅니다',
    html:
      dialogParagraph(
        `다음 ${lines.length}건은 주문서의 대여료로 계산한 금액입니다. 이대로 발행하시겠습니까?`,
      ) + dialogInfoBox(lines),
    ok: '발행',
    cancel: '닫기',
  })
  return answer === 'ok'
}

async function runWithProgress(
  rows: readonly BulkRow[],
  { kind, settings }: Run,
  onSubmit: (submission: Submission) => void,
): Promise<BulkOutcome> {
  const title = `${BULK_NAMES[kind]} 대량 발행 중...`
  const startedAt = Date.now()
  let step = `선택된 ${rows.length.toLocaleString()}건을 팝빌에 접수하고 있습니다.`
  const progress = $dialog.busy(title, step)
  const update = () => {
    const seconds = Math.round((Date.now() - startedAt) / 1000)
    progress.update(title, `${step}\n경과 시간: ${seconds}초`)
  }
  // Repeats the latest step each second, so the elapsed time moves on between progress reports.
  const clock = setInterval(update, 1000)
  try {
    return await issueRows(rows, settings, {
      onSubmit,
      onProgress: (text) => {
        step = text
        update()
      },
    })
  } finally {
    // Also runs when issuing throws. Otherwise the timer would go on and the busy dialog would
    // stay open.
    clearInterval(clock)
    progress.close()
  }
}

async function showOutcome(outcome: BulkOutcome, name: string, count: number): Promise<void> {
  const { issued, existing, failures, unsent, fault } = outcome
  const isComplete = !fault && !failures.length
  // Documents that existed before count as partly done. With 7 issued, 1 existing and 2 failures
  // this is a warning that says 7 succeeded and 2 failed, and a note names the existing one.
  const kind = isComplete ? 'success' : issued + existing ? 'warning' : 'error'
  const title = fault
    ? '대량 발행 실패'
    : `${name} 발행 ${{ success: '완료', warning: '일부 완료', error: '실패' }[kind]}`
  const [done, failed, all] = [issued, failures.length, count].map((each) => each.toLocaleString())
  // The Korean particle depends on the last sound: a name ending in 서 has no final consonant and
  // takes 가, others take 이.
  const results = {
    success: issued
      ? `${done}건의 ${name}${name.endsWith('서') ? '가' : '이'} 발행되었습니다.`
      : `새로 발행한 ${name}${name.endsWith('서') ? '가' : '이'} 없습니다.`,
    warning: `성공: ${done}건 / 실패: ${failed}건`,
    error: `${failed}건의 발행에 실패했습니다.`,
  }
  const summary = fault ? `전체 ${all}건 중 ${done}건의 발행이 확인되었습니다.` : results[kind]
  const notes = [
    existing && `이미 발행되어 있던 ${existing.toLocaleString()}건은 다시 보내지 않았습니다.`,
    unsent && `국세청 즉시 전송 일부 실패: ${unsent}건은 익일 자동 전송됩니다.`,
    fault && '다시 발행을 누르면 먼저 확인하므로 이중으로 발행되지 않습니다.',
  ]
  const html = [
    dialogParagraph([fault && escapeHtml(fault), summary].filter(Boolean).join('<br>')),
    ...notes.flatMap((note) => (note ? dialogInfoBox([note]) : [])),
    failures.length && dialogInfoBox(['실패 사유:', ...failures.map(escapeHtml)], 'warn'),
  ]
  await $dialog.alert(kind, title, undefined, {
    html: html.filter(Boolean).join(''),
    closeOnBackdrop: false,
  })
}
