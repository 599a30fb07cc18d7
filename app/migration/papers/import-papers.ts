/*
 * Holds the steps that the invoice and the receipt import share. importPapers reads the workbook
 * of a card, hands the sheet to the given work and turns the returned counts into the card's
 * notice and a result dialog. The work returns null if it has nothing to report, for example after
 * a cancel. It uses the helpers here to load claims, report an empty reading and store behind a
 * busy dialog.
 */
import { RefusedWorkbook, type SheetContent } from '@bridge/imports/read-sheet'
import type { MigrationMatchResult } from '@bridge/server'
import { $dialog, ask, isReported, isResponseLost, RefusedPayload, refusalOf, withBusyDialog } from '@/core'
import { readSheet } from '@/shell/imports'
import { MIGRATION_TEMPLATES } from '../cards'
import { LONG_REQUEST } from '../long-request'
import RowPreview from '../preview/RowPreview.vue'
import { hasReadableFile } from '../uploads/run'
import type { MigrationCard } from '../useCards'
import { outcomeOf } from './outcome'

export const readClaims = async () => (await ask('GET /getClaimOxygenDataList', {}, LONG_REQUEST)).data

/** Shared steps of both imports: reads the file, asks, stores, and shows the result. */
export async function importPapers(
  card: MigrationCard,
  work: (sheet: SheetContent) => Promise<MigrationMatchResult | null>,
): Promise<void> {
  if (card.isProcessing || !(await hasReadableFile(card))) return
  const { label } = MIGRATION_TEMPLATES[card.type]
  card.isProcessing = true
  try {
    const sheet = await readSheet(card.file!)
    if (!sheet.rows.length) return await $dialog.alert('error', '오류', '엑셀 파일에 데이터가 없습니다.')
    const result = await work(sheet)
    if (!result) return
    const { total, matched, skipped, notFound } = result
    // Success needs at least one match and no row without a claim. A run that only skipped rows is
    // a warning too.
    const kind = matched && !notFound ? 'success' : 'warning'
    const message = `총 ${total}건 중 ${matched}건 매칭 저장, ${skipped}건 스킵, ${notFound}건 미발견`
    card.result = { type: kind, message }
    // Released before the dialog, so the card is not busy until the user closes it. The finally
    // block covers the other ways out.
    card.isProcessing = false
    const title = `${label} 이관 완료`
    await $dialog.form(RowPreview, outcomeOf(card.type, result), {
      kind,
      title,
      ok: '확인',
      cancel: '',
      width: '750px',
    })
  } catch (error) {
    const { message } = refusalOf(error)
    const known = typeof message === 'string' && message
    const isRefused = error instanceof RefusedPayload || error instanceof RefusedWorkbook
    // Errors that are neither a refusal nor carry a known message show the general text; their own
    // message goes to the console.
    const text = known || (isRefused && error.message) || `${label} 이관 중 오류가 발생했습니다.`
    console.error(`${label} 이관 실패:`, (error as Error).message)
    // The import can be repeated: stored numbers are skipped.
    const isUnknown = isResponseLost(error)
    card.result = { type: isUnknown ? 'warning' : 'error', message: text }
    // The card is marked in any case, but an error that was already reported gets no second
    // dialog.
    if (isReported(error)) return
    if (isUnknown) await $dialog.alert('warning', '이관 결과 확인 필요', text)
    else await $dialog.alert('error', '이관 실패', text)
  } finally {
    card.isProcessing = false
  }
}

export const nothingRead = async () => {
  await $dialog.alert('info', '알림', '엑셀 파일에서 추출된 데이터가 없습니다.')
  return null
}

export const store = (label: string, work: () => Promise<{ data: MigrationMatchResult }>) =>
  withBusyDialog(
    `${label} 매칭 중...`,
    '청구 이력과 매칭하여 저장 중입니다.',
    async () => (await work()).data,
  )
