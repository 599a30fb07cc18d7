/*
 * Recognises the server's refusal to delete a claim with issued documents and asks the user
 * whether to delete it anyway. A caller passes the caught error to issuedDocumentsOf, then hands
 * the documents to the dialog for one claim or for several. Both dialogs share confirmDeletion and
 * resolve to true only if the user insists.
 */
import {
  $dialog,
  dialogInfoBox,
  dialogSmallNote,
  dialogSpacedParagraph,
  escapeHtml,
  refusalOf,
  type HttpError,
} from '@/core'

export interface IssuedDocument {
  label?: string
  mgtKey?: string | null
}

/** The issued documents that block the deletion of a claim (409); null for any other error. */
export function issuedDocumentsOf(error: unknown): IssuedDocument[] | null {
  if ((error as HttpError).response?.status !== 409) return null
  const { issuedDocuments } = refusalOf(error)
  // An empty list still means blocked, so callers must compare with null and not test the length.
  return Array.isArray(issuedDocuments) ? issuedDocuments : []
}

/** Deleting a claim also deletes the record of its issued documents, so they could be issued twice. */
async function confirmDeletion(documents: string[], whose = '', lead = '', ok = '삭제'): Promise<boolean> {
  // The documents, whose and lead go in as HTML, so callers must escape any data in them. The
  // focus starts on the cancel button, so a hasty Enter doesn't delete.
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '발행된 문서가 있습니다',
    html:
      lead +
      (documents.length
        ? `<div style="max-height:200px;overflow-y:auto">${dialogInfoBox(documents)}</div>`
        : '') +
      dialogSpacedParagraph(
        `${whose}청구를 삭제하면 발행 기록이 사라져<br><b style="color:var(--danger)">같은 문서를 다시 발행(이중발행)할 위험</b>이 있습니다.`,
      ) +
      dialogSpacedParagraph('발행 화면에서 <b>[발행 취소]</b>를 먼저 진행하는 것을 권장합니다.') +
      dialogSmallNote('팝빌에서 이미 취소·미발행 상태임을 확인했다면 그대로 삭제할 수 있습니다.'),
    ok,
    cancel: '닫기',
    danger: true,
    focus: 'cancel',
  })
  return answer === 'ok'
}

/**
 * Escapes its text itself; pass it plain text, or entities show up literally.
 */
const grey = (text: string) => `<span style="color:var(--text-sub)">${escapeHtml(text)}</span>`

export const showIssuedDocumentBlockedAlert = (
  documents: readonly IssuedDocument[],
  lead?: string,
  ok?: string,
): Promise<boolean> =>
  confirmDeletion(
    documents.map(
      ({ label, mgtKey }) => `• ${escapeHtml(label)}${mgtKey ? ` ${grey(`(문서번호 ${mgtKey})`)}` : ''}`,
    ),
    '',
    lead,
    ok,
  )

export const showBulkIssuedDocumentBlockedAlert = (
  blocked: readonly { name: string; documents: readonly IssuedDocument[] }[],
): Promise<boolean> =>
  confirmDeletion(
    blocked.map(({ name, documents }) => {
      // Documents without a label are left out; if none has one, a general word stands in.
      const labels = documents.map(({ label }) => label ?? '').filter(Boolean)
      return `<b>${escapeHtml(name)}</b> ${grey(labels.join(', ') || '발행 문서')}`
    }),
    `위 <b>${blocked.length}건</b>은 `,
  )
