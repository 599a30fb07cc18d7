/*
 * Asks the last question before a claim is registered. Attached files, missing data, mismatched
 * values and open rejections become sections of one dialog, and the same lists decide whether it
 * appears as a warning. Only "ok" resolves to true.
 */
import { $dialog, dialogInfoBox, dialogSection, dialogSmallNote, escapeHtml } from '@/core'
import type { OrderDocument } from '@/core/order/order-documents'
import type { Claim } from './useClaim'

export const KIND_LABELS = { oxygen: '산소치료', diabetes: '당뇨소모성재료', assistance: '보장구' } as const

/** Shows what goes out and what is wrong with it, before a claim is registered. */
export async function confirmClaimSubmission(
  claim: Pick<Claim, 'kind' | 'openRejects'>,
  checked: { missing: readonly string[]; issues: readonly string[] },
  files: readonly OrderDocument[],
): Promise<boolean> {
  const { missing, issues } = checked
  // A rejection with category null and an empty reason reads "[기타] 사유 미기록".
  const rejects = claim.openRejects.map(
    ({ category, reason }) => `[${category ?? '기타'}] ${reason || '사유 미기록'}`,
  )
  const section = (title: string, texts: readonly string[], tone: 'good' | 'warn' | 'bad') =>
    texts.length
      ? dialogSection(
          `${title} ${texts.length}건`,
          dialogInfoBox(
            texts.map((text) => `• ${escapeHtml(text)}`),
            tone,
          ),
        )
      : ''
  const names = files.map(({ fileName }) => fileName)
  // Files and claim data always get a section, through the fallback after `||`. Issues and
  // rejections show up only if there are any.
  const html = [
    section('첨부 파일', names, 'good') ||
      dialogSection(
        '첨부 파일',
        dialogInfoBox(['체크한 파일이 없습니다. 서류 없이 청구가 등록됩니다.'], 'warn'),
      ),
    section('누락된 청구 정보', missing, 'bad') ||
      dialogSection('청구 정보', dialogInfoBox(['필요한 항목이 모두 입력되어 있습니다.'], 'good')),
    section('값이 어긋난 항목', issues, 'warn'),
    section('미해결 반려', rejects, 'bad'),
    dialogSmallNote('이대로 청구를 진행하시겠습니까?'),
  ]
  // No file, or a single entry in one of the three lists, is enough to warn and to put the focus
  // on cancel.
  const isDoubtful = !files.length || missing.length + issues.length + rejects.length > 0
  const answer = await $dialog.confirm({
    kind: isDoubtful ? 'warning' : 'question',
    title: `${KIND_LABELS[claim.kind]} 청구등록`,
    html: html.join(''),
    width: '520px',
    ok: '청구 진행',
    cancel: '취소',
    ...(isDoubtful && { focus: 'cancel' as const }),
  })
  return answer === 'ok'
}
