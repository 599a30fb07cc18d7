/*
 * Creates follow-up claims from the board, for one patient or for many, and tells the user how it
 * went. Both ways call `makeNextClaim` and translate the `end` of its result into dialogs or
 * counts, then emit an event so that pages can refresh. `openBulkNextClaimModal` narrows the
 * board's rows to candidates, lets the user choose, and hands the choice to `createNextClaims` or
 * to the caller's `remove`.
 */
import {
  $dialog,
  dialogInfoBox,
  dialogParagraph,
  emitPageEvent,
  escapeHtml,
  failureReason,
  isOutcomeUnknown,
  isReported,
  openScreen,
  todayInKorea,
} from '@/core'
import { oneAtATime } from '../../board/bulk-work'
import { askClaimPatient } from '../../patient'
import type { OxygenPatientRow } from '../board/patient-row'
import { candidatesOf, patientOrderKey, type MonthChoice } from '../board/picking'
import { describeExisting, describeNewType } from '../next-claim-texts'
import { makeNextClaim, type ClaimSource, type NextClaimEnd } from './next-claims'
import { offeredClaims } from './offered-claims'

type Patient = ClaimSource & { name: string }

/** Identifies the board in `refresh-oxygen-patients`. */
const CLAIM_PAGE_SOURCE = 'ClaimPage'
const notifyPages = () => emitPageEvent('refresh-oxygen-patients', { source: CLAIM_PAGE_SOURCE })

/**
 * Shared by the single and the bulk creation, so both go through the same guard.
 */
const once = oneAtATime()

const GONE = '청구 이력을 찾을 수 없습니다.'
const FAILED = '다음 청구 이력 생성에 실패했습니다.'
const SUSPENDED = '청구가 중지된 환자입니다. 재개 후 새로운 청구를 생성할 수 있습니다.'
const CANCELED = "취소된 주문서입니다. 취소 전 기간을 청구하려면 청구 정보 입력에서 '복사'로 만들어주세요."

/** Creates the claim that follows the one of a row, and reports the result. */
export const createNextClaimForPatient = (row: Patient): Promise<void> =>
  once(async () => {
    const notice = $dialog.busy('다음 청구 이력 생성 중...')
    try {
      let result = await makeNextClaim(row)
      // Closed before the result is looked at, because a question or a message may follow.
      notice.close()
      if (result.end === 'unclear') {
        const whose = await askClaimPatient(result.order, result.claim)
        // The user must enter the first claim of another patient.
        if (whose === 'order')
          await openScreen('oxygen-claim', { orderId: row.orderId, initialClaimId: row.id })
        // Only the answer 'claim' goes on. After 'order' the claim screen has been opened and
        // nothing is created here.
        if (whose !== 'claim') return
        // The second attempt can end in any way too, so all checks on `end` come after it.
        result = await makeNextClaim(row, true)
      }
      if (result.end === 'suspended') return await $dialog.alert('warning', '청구 생성 불가', SUSPENDED)
      if (result.end === 'canceled') return await $dialog.alert('warning', '청구 생성 불가', CANCELED)
      // Skipped only for 'over'. Even 'exists' and 'gone' refresh the pages, since their rows may
      // be out of date.
      if (result.end !== 'over') notifyPages()
      if (result.end === 'made') {
        const newType = describeNewType(result.before, result.claim)
        const text = [`${row.name}님의 다음 청구 이력이 생성되었습니다.`, newType].filter(Boolean).join('\n')
        return await $dialog.alert('success', '다음 청구 이력 생성 완료', text, { brief: !newType })
      }
      // 'unclear' can reach this point only from the second attempt.
      if (result.end === 'gone' || result.end === 'unclear')
        return await $dialog.alert('error', '생성 실패', GONE)
      if (result.end === 'exists') {
        const text = `${row.name}님의 ${describeExisting(result.claim)}`
        return await $dialog.alert('info', '이미 같은 청구가 있습니다', text)
      }
      // What remains is 'over': all other ends have returned above.
      const html =
        dialogParagraph('회수가 완료되어 더 이상 청구 이력을 생성할 수 없습니다.') +
        dialogParagraph(`<br>회수일: <b>${result.collectedOn || '-'}</b>`)
      await $dialog.alert('info', '청구 생성 완료', undefined, { html })
    } catch (error) {
      // Also runs if the second attempt fails, when the notice is closed already, so closing twice
      // must be harmless.
      notice.close()
      if (isReported(error)) return
      console.error('다음 청구 이력 생성 실패:', (error as Error).message)
      // The claim may have been stored although the call failed, so the pages have to look again.
      if (isOutcomeUnknown(error)) notifyPages()
      await $dialog.alert('error', '생성 실패', failureReason(error, FAILED))
    }
  })

interface ManyOptions<Row> {
  title?: string
  /** Counts patients whose devices have been returned separately. Otherwise they are failures. */
  skipsReturned?: boolean
  /** Other claims of the patient to continue. They are reported only if a claim follows. */
  othersOf?: (row: Row) => readonly Row[]
}

/** Creates the next claims of many patients, one after the other, and reports the counts. */
export const createNextClaims = <Row extends Patient>(
  rows: readonly Row[],
  { title = '다음 청구 이력 생성 중...', skipsReturned = false, othersOf = () => [] }: ManyOptions<Row> = {},
): Promise<void> =>
  once(async () => {
    // Returns before any notice, so an empty choice shows no dialog.
    if (!rows.length) return
    const progress = (done: number) => `${done} / ${rows.length} 완료`
    const notice = $dialog.busy(title, progress(0))
    // The keys are the ends that are not failures. `counts[end]++` relies on this, so a new end
    // needs either a key here or a branch in `report`.
    const counts = { made: 0, over: 0, exists: 0 }
    const failures: string[] = []
    const newTypes = new Set<string>()
    const fail = ({ name }: Patient, reason: string) => {
      console.error(`${name} 청구 이력 생성 실패: ${reason}`)
      failures.push(`${name}: ${reason}`)
    }
    // With `skipsReturned`, 'over' falls through to the counter. Without it, it is a failure and
    // `counts.over` stays 0, which removes its line from the summary.
    const report = (row: Patient, result: NextClaimEnd) => {
      const { end } = result
      if (end === 'gone') fail(row, GONE)
      else if (end === 'suspended') fail(row, SUSPENDED)
      else if (end === 'canceled') fail(row, CANCELED)
      else if (end === 'unclear') fail(row, '주문서와 이전 청구의 환자가 다릅니다. 한 명씩 생성해주세요.')
      else if (end === 'over' && !skipsReturned) fail(row, '회수 완료 - 청구 생성 불필요')
      else counts[end]++
      const newType = end === 'made' && describeNewType(result.before, result.claim)
      if (newType) newTypes.add(`${row.name}: ${newType}`)
    }
    // Each row is awaited before the next one starts, and a failed row does not stop the rest.
    for (const [index, row] of rows.entries()) {
      try {
        // Nobody is asked here, so an unclear patient becomes a failure that refers to single
        // creation.
        report(row, await makeNextClaim(row))
        // The counts are claims, while the progress counts rows: a patient with one other claim
        // can add two to `made`. Other ends of these claims are dropped silently.
        for (const other of othersOf(row)) {
          const result = await makeNextClaim(other)
          if (result.end === 'made') report(row, result)
        }
      } catch (error) {
        // The session has ended: the user knows, and nothing more can be stored.
        if (isReported(error)) return notice.close()
        fail(row, failureReason(error, '저장 실패'))
      }
      notice.update(title, progress(index + 1))
    }
    notice.close()
    // Runs even if every row failed, but not after the early return for a reported error.
    notifyPages()
    // `filter(Boolean)` drops the lines whose count is 0. Successes are always listed, and "실패:
    // 0건" appears only without `skipsReturned`.
    const lines = [
      `성공: ${counts.made}건`,
      counts.over && `회수완료 스킵: ${counts.over}건`,
      counts.exists && `이미 등록됨: ${counts.exists}건`,
      (failures.length || !skipsReturned) && `실패: ${failures.length}건`,
    ].filter(Boolean)
    // The boxes contain patient names and error reasons, which must be escaped as they become
    // HTML; the lines above consist of fixed text and numbers.
    const html =
      dialogParagraph(lines.join('<br>')) +
      [failures, [...newTypes]]
        .map((texts) => (texts.length ? dialogInfoBox(texts.map(escapeHtml)) : ''))
        .join('')
    await $dialog.alert(failures.length ? 'warning' : 'success', '일괄 생성 완료', undefined, { html })
  })

/**
 * Asks for some claims of a board, one for each patient and order. Creates the next ones, or passes the chosen rows to
 * `remove` if the user wants to delete the newest claims.
 */
export async function openBulkNextClaimModal(
  rows: readonly OxygenPatientRow[],
  month: MonthChoice,
  remove: (rows: OxygenPatientRow[]) => unknown,
): Promise<void> {
  // `offered` is kept besides `patients`: the user picks one claim for each patient and order, and
  // `othersOf` finds the remaining ones in the full list.
  const offered = offeredClaims(rows, todayInKorea())
  const patients = candidatesOf(offered, todayInKorea())
  if (!patients.length) {
    return $dialog.alert('info', '대상 환자 없음', '다음 청구 이력을 생성할 환자가 없습니다.')
  }
  const chosen = await openScreen('next-claims', { patients, month })
  // Lets separate claims of one order, such as one for the home and one for the portable device,
  // continue together although only one was shown.
  const othersOf = (row: OxygenPatientRow) =>
    offered.filter((other) => other.id !== row.id && patientOrderKey(other) === patientOrderKey(row))
  // If the screen closes without a choice, `chosen` is empty and neither branch runs.
  if (chosen?.action === 'create') await createNextClaims(chosen.rows, { othersOf })
  if (chosen?.action === 'delete') await remove(chosen.rows)
}

export const openRecentClaims = () => openScreen('recent-claims')
