/*
 * Deletes the newest claim of one patient or of many, provided that the order keeps at least one.
 * Both ways look the claim up on the server, ask the user, and then call `remove`, which either
 * deletes or returns the issued documents in the way. In that case a second question decides
 * whether `remove` runs again with `force`. Afterwards the patient list is told to refresh and the
 * result is shown.
 */
import {
  $dialog,
  ask,
  dialogParagraph,
  dialogSmallNote,
  emitPageEvent,
  escapeHtml,
  isReported,
  RefusedPayload,
  showFailure,
} from '@/core'
import { eachWithProgress, oneAtATime, reportCounts } from '../../board/bulk-work'
import { assertNotInProgress } from '../../run/assert-not-in-progress'
import {
  issuedDocumentsOf,
  showBulkIssuedDocumentBlockedAlert,
  showIssuedDocumentBlockedAlert,
  type IssuedDocument,
} from '../../issued-documents'
import { readOrderClaims } from '../order-claims'
import type { OxygenPatientRow } from './patients'

type Patient = Pick<OxygenPatientRow, 'orderId' | 'name'>
/** The newest claim of a patient. */
interface Latest extends Patient {
  id: number
}

/** Null if it is the only one: an order keeps its last claim. */
async function latestClaimOf({ orderId, name }: Patient): Promise<Latest | null> {
  // The first entry is taken as the newest, so this relies on the order of `history`.
  const { history } = await readOrderClaims(orderId)
  return history.length > 1 ? { id: history[0].id, orderId, name } : null
}

/** Returns the issued documents that prevent the deletion, or nothing if the claim is deleted. */
async function remove({ id, orderId }: Latest, force?: true): Promise<IssuedDocument[] | undefined> {
  // Checked again before a forced deletion, since sending may have begun while the user was
  // reading the question.
  await assertNotInProgress('oxygen', id)
  try {
    await ask('DELETE /oxygenClaimData/:num', { num: id, ...(force && { force }) }, { silent: true })
  } catch (error) {
    // Documents are returned just for the unforced attempt. If a forced one is refused, the error
    // is thrown, so callers need not look at its result.
    const issued = issuedDocumentsOf(error)
    if (issued && !force) return issued
    // A colleague has deleted it already.
    if ((error as { response?: { status: number } }).response?.status !== 404) throw error
  }
  // Also reached after a 404, so that listeners drop a claim that is already gone. A blocked claim
  // returns earlier and is not announced.
  emitPageEvent('claim-deleted', { orderId, claimId: id })
}

const askToDelete = (title: string, html: string) =>
  $dialog.confirm({ kind: 'warning', title, html, ok: '삭제', cancel: '취소', danger: true })

/**
 * Shared by the single and the bulk deletion, so neither can start while the other is running or
 * waiting for an answer.
 */
const once = oneAtATime()

/** Deletes the newest claim of a patient. */
export const deleteClaimRecord = (row: Patient): Promise<void> =>
  once(async () => {
    try {
      const latest = await latestClaimOf(row)
      if (!latest) {
        const text = '최소 2개 이상의 청구 이력이 있어야 삭제할 수 있습니다.'
        return await $dialog.alert('info', '삭제 불가', text)
      }
      const name = `<b>${escapeHtml(row.name)}</b>`
      const question = dialogParagraph(`${name} 환자의 최근 청구 이력을 삭제하시겠습니까?`)
      if ((await askToDelete('청구 이력 삭제', question)) !== 'ok') return
      const issued = await remove(latest)
      if (issued) {
        // Declining leaves the claim in place, and no refresh or success message follows.
        if (!(await showIssuedDocumentBlockedAlert(issued))) return
        await remove(latest, true)
      }
      emitPageEvent('refresh-oxygen-patients', {})
      await $dialog.alert('success', '삭제 완료', `${row.name} 환자의 청구 이력이 삭제되었습니다.`)
    } catch (error) {
      // The user has already been told about such an error, so a second alert is left out.
      if (isReported(error)) return
      console.error('청구 이력 삭제 실패:', (error as Error).message)
      const isRefused = error instanceof RefusedPayload
      const text = isRefused ? error.message : '청구 이력 삭제 중 오류가 발생했습니다.'
      await $dialog.alert('error', '삭제 실패', text)
    }
  })

/** Deletes the newest claim of each of these patients. */
export const deleteLatestClaims = (rows: readonly Patient[]): Promise<void> =>
  once(() => deleteMany(rows).catch((error) => showFailure(error, '청구 이력 삭제 중 오류가 발생했습니다.')))

async function deleteMany(rows: readonly Patient[]): Promise<void> {
  const latest: Latest[] = []
  const skipped: string[] = []
  await eachWithProgress(
    '청구 이력 확인 중...',
    rows,
    async (row) => {
      // A failed lookup is treated like a patient with a single claim: the row is skipped and the
      // others go on.
      const found = await latestClaimOf(row).catch((error) => {
        if (isReported(error)) throw error
        return null
      })
      // Two rows can belong to the same order.
      if (found && !latest.some(({ id }) => id === found.id)) latest.push(found)
      else if (!found) skipped.push(row.name)
    },
    '확인 완료',
  )
  const names = dialogSmallNote(`건너뛴 환자: ${escapeHtml(skipped.join(', '))}`)
  if (!latest.length) {
    const html =
      dialogParagraph(
        '선택한 환자 중 삭제 가능한 청구 이력이 없습니다.<br>(최소 2개 이상의 이력이 필요합니다)',
      ) + (skipped.length ? names : '')
    return $dialog.alert('info', '삭제 불가', undefined, { html })
  }
  const question =
    dialogParagraph(`<b>${latest.length}명</b>의 최근 청구 이력을 삭제하시겠습니까?`) +
    (skipped.length ? dialogSmallNote(`※ ${skipped.length}명은 삭제 불가능하여 건너뜁니다`) : '')
  if ((await askToDelete('청구 이력 일괄 삭제', question)) !== 'ok') return

  const title = '청구 이력 삭제 중...'
  const blocked: (Latest & { documents: IssuedDocument[] })[] = []
  // Blocked claims end normally here and are therefore not among `failures`; they are collected
  // separately for the second question.
  const failures = await eachWithProgress(title, latest, async (claim) => {
    const documents = await remove(claim)
    if (documents) blocked.push({ ...claim, documents })
  })
  let forced = 0
  if (blocked.length && (await showBulkIssuedDocumentBlockedAlert(blocked))) {
    const refused = await eachWithProgress(title, blocked, (claim) => remove(claim, true))
    forced = blocked.length - refused.length
  }
  emitPageEvent('refresh-oxygen-patients', {})
  // Blocked claims count as failed unless the forced attempt removed them. With two claims, one of
  // them blocked and then forced, this is 0 + 1 - 1 = 0, so both are reported as deleted.
  const failed = failures.length + blocked.length - forced
  await reportCounts('일괄 삭제 완료', latest.length - failed, failed, [
    forced && `<small style="color:#b45309">※ 발행 문서 보유 ${forced}건 강제 삭제</small>`,
    skipped.length && `건너뜀: ${skipped.length}명`,
  ])
}
