/*
 * Carries out the user's actions on inspection targets and on returned units. Changes go to the
 * server first; then the loaded list is patched or reloaded, and the cards are computed from it.
 * Edits of a date or status read the stored row again before writing, because colleagues work on
 * the same records. Completing a visit needs the most care, since repeating that request would
 * move the date again.
 */
import { $dialog, ask, dialogInfoBox, editText, escapeHtml, openScreen, saveCompared } from '@/core'
import { dayOf } from '@/core/text/days'
import { nextVisit } from '../visit-cycles'
import { visitsOf } from '../sheet/inspection-sheet'
import { attempt, confirmAndDelete, showSuccess } from './actions'
import type { Retrieval, Target } from './inspections'
import RetrievalForm from './RetrievalForm.vue'
import type { CareBoard } from './useCareBoard'

/** Actions of the cards "점검대상" (due inspections) and "회수제품점검" (returned units). */

const silent = { silent: true }
const nameOf = ({ name, barcodes }: Target) => `${name || '-'} (${barcodes.join(', ') || '-'})`

export async function addTargets(board: CareBoard): Promise<void> {
  // Taken from all targets rather than the visible rows, so those on other pages or hidden by a
  // filter are excluded too.
  const excludeOxyNumbers = [...new Set(board.lists.filter.all.flatMap(({ barcodes }) => barcodes))]
  const added = await openScreen('inspection-targets', { list: 'inspection', excludeOxyNumbers })
  if (added !== null) await board.targets.reload()
}

export function openSheet({ targets }: CareBoard, target: Target) {
  const { num, name, productNames, barcodes, visitCycle } = target
  return openScreen('inspection-sheet', {
    target: { num, name, productName: productNames.join(', '), barcode: barcodes.join(', '), visitCycle },
    // Without a cycle the row keeps its present one, from which `setStatus` computes the expected
    // date.
    onSaved: (cycle) => cycle && targets.patch(num, { visit_cycle: cycle }),
  })
}

export async function editReplaceDate({ targets }: CareBoard, target: Target): Promise<void> {
  const { num } = target
  const replaceDate = await editText({
    title: '교체예정일 수정',
    text: nameOf(target),
    type: 'date',
    value: target.replaceDate,
    // An empty date is refused, so this dialog can move a date but not clear it.
    check: (day) => (day ? null : '날짜를 선택해주세요.'),
    async read(request) {
      // `dayOf` brings the stored date into the form of `target.replaceDate`; otherwise equal days
      // could look like a change. A target that is gone gives undefined.
      const stored = (await ask('GET /getInspectionList', {}, request)).data.find((one) => one.num === num)
      return stored && dayOf(stored.replace_date)
    },
    save: (replaceDate, request) => ask('PUT /updateInspectionReplaceDate', { num, replaceDate }, request),
    failed: '교체예정일 수정 중 오류가 발생했습니다.',
  })
  if (replaceDate) targets.patch(num, { replace_date: replaceDate })
}

/** Shows the next date, which the server sets on completion. */
async function confirmCompletion({ replaceDate, visitCycle }: Target): Promise<boolean> {
  // The values end up in `html`, so they are escaped and only the bold tags added here count as
  // markup.
  const day = (label: string, value: string, more = '') =>
    `${label}: <b>${escapeHtml(value || '-')}</b>${escapeHtml(more)}`
  // Computed here only for display: 2027-01-10 with "3개월" shows 2027-04-10. The date that is kept
  // later comes from the server's reply.
  const next = nextVisit(replaceDate, visitCycle)
  const answer = await $dialog.confirm({
    title: '점검 완료 처리',
    html: dialogInfoBox([
      day('현재 교체예정일', replaceDate),
      day('변경 교체예정일', next, ` (+ ${visitCycle || '-'})`),
    ]),
    ok: '완료 처리',
  })
  return answer === 'ok'
}

/**
 * The server moves the date by one cycle for each "완료". The request is sent only if the stored date is still the one that the
 * user saw: a colleague may have been faster, or an earlier response may have been lost.
 */
export async function setStatus(
  { targets, pinned }: CareBoard,
  target: Target,
  status: string,
): Promise<void> {
  // `replaceDate` is the date the user saw. It is the reference for the check before sending and
  // for the expected date afterwards.
  const { num, replaceDate, visitCycle } = target
  if (status === '완료' && !(await confirmCompletion(target))) return
  let isSent = false
  async function read() {
    const { data } = await ask('GET /getInspectionList', {}, silent)
    return { current: data.find((one) => one.num === num), conflicts: [] }
  }
  await attempt(
    async () => {
      // This callback can run again after a lost reply, with a freshly read row. If the first
      // request took effect, 2027-01-10 has become 2027-04-10, so the stored row is returned and
      // nothing is sent twice.
      const changes = await saveCompared(read, async ({ current }, request) => {
        // The check holds for every status, not just "완료". A target that is no longer in the list
        // passes it, which leaves the answer to the server.
        if (current && dayOf(current.replace_date) !== replaceDate) return current
        // Set before the request, so a change whose reply was lost still counts as ours and isn't
        // reported as a colleague's.
        isSent = true
        const reply = await ask('PUT /updateInspectionStatus', { num, status }, request)
        const { newReplaceDate, newStatus } = reply
        // A new date in the reply means that a cycle was completed, and the status starts over.
        // Otherwise only the chosen status changes.
        return newReplaceDate ? { replace_date: newReplaceDate, status: newStatus || '대기' } : { status }
      })
      if (!changes) return
      // Without a new date the row may drop out of the chosen statuses at once, so it is pinned.
      if (!('replace_date' in changes)) pinned.add(num)
      targets.patch(num, changes)
      const next = dayOf(changes.replace_date)
      // Dates as "YYYY-MM-DD" compare correctly as text. If 2027-04-10 was expected and the server
      // answers 2027-07-10, someone else completed the visit in between. Without an expected date
      // there is no warning.
      const expected = nextVisit(replaceDate, visitCycle)
      if (!isSent) {
        const text = '그 사이 교체예정일이 바뀌어 상태를 변경하지 않았습니다.\n현재 내용을 확인해주세요.'
        await $dialog.alert('info', '이미 변경된 점검입니다', text)
      } else if (expected && next > expected) {
        const text = `다른 사용자가 동시에 완료 처리하여 교체예정일이 ${next}까지 넘어갔습니다.\n날짜를 확인해주세요.`
        await $dialog.alert('warning', '점검이 두 번 완료되었습니다', text)
      }
    },
    '상태 변경 실패',
    '점검대상 상태 변경 중 오류가 발생했습니다.',
  )
}

/** The server also deletes the target's sheet, so the question shows how many visits it has. */
export async function deleteTarget({ targets }: CareBoard, target: Target): Promise<void> {
  // Filled by `count`, because `attempt` only tells whether it succeeded.
  let visits = 0
  const count = async () => {
    const { sheetNum } = await ask(
      'GET /findOrCreateInspectionSheet/:targetNum',
      { targetNum: target.num },
      silent,
    )
    const { data } = await ask('GET /getInspectionSheetDetail/:sheetNum', { sheetNum }, silent)
    visits = visitsOf(data).length
  }
  // If the visits can't be counted, nothing is deleted, as the question would be incomplete. The
  // reload also removes a target that a colleague has already deleted.
  if (!(await attempt(count, '삭제 실패', '점검표를 확인하지 못해 삭제하지 않았습니다.')))
    return targets.reload()
  const sheet = visits ? `\n점검표의 방문 기록 ${visits}건도 함께 삭제됩니다.` : ''
  await confirmAndDelete({
    title: '점검대상 삭제',
    text: `${nameOf(target)}님을 점검대상에서 삭제하시겠습니까?${sheet}`,
    list: targets,
    remove: () => ask('DELETE /deleteInspectionTarget/:num', { num: target.num }, silent),
    failed: '점검대상 삭제 중 오류가 발생했습니다.',
  })
}

export const openRetrieval = ({ retrievals }: CareBoard, { record }: Retrieval) =>
  openScreen('returned-device', { item: record, onUpdated: () => void retrievals.reload() })

export async function addRetrieval({ retrievals }: CareBoard): Promise<void> {
  const isStored = await $dialog.form(
    RetrievalForm,
    {},
    { title: '회수제품점검 추가', ok: '추가', width: '720px' },
  )
  if (!isStored) return
  showSuccess('추가 완료')
  // The new record isn't in the list yet, so there is no row to patch.
  await retrievals.reload()
}

export async function deleteRetrieval({ retrievals }: CareBoard, retrieval: Retrieval): Promise<void> {
  const { num, productName, productBarcode } = retrieval
  await confirmAndDelete({
    title: '점검 기록 삭제',
    text: `${productName || '-'} (${productBarcode || '-'}) 점검 기록을 삭제하시겠습니까?`,
    list: retrievals,
    remove: () => ask('DELETE /deleteRetrievalInspection', { num }, silent),
    failed: '회수제품점검 삭제 중 오류가 발생했습니다.',
  })
}
