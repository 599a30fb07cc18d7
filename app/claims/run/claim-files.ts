/*
 * Gathers the documents of a claim: reads or downloads each one, checks the downloads, and has the
 * desktop host save what arrived. Failures are collected with a reason instead of thrown, so one
 * bad document does not hold up the others. The confirmation takes that result and asks the user
 * only if something is lacking.
 */
import type { CrawlFile } from '@bridge/index'
import {
  $dialog,
  desktop,
  dialogInfoBox,
  dialogParagraph,
  dialogSection,
  dialogSpacedParagraph,
  escapeHtml,
} from '@/core'

export interface ClaimFile {
  fileName: string
  url: string
  documentType: string
  /** Bytes in the file store; 0 if unknown. */
  size?: number
  /** A local file, sent instead of `url`. */
  file?: File
}
export interface PreparedFiles {
  /** Paths on the host. */
  saved: { name: string; path: string }[]
  failed: { name: string; reason: string }[]
}

/**
 * Checks the content itself, because a page may arrive under a content type that does not reveal
 * it. The first 64 bytes are enough for the opening tag.
 */
const looksLikePage = (bytes: Uint8Array) =>
  /^\s*<(!doctype|html|\?xml)/i.test(new TextDecoder().decode(bytes.slice(0, 64)))

const MIN_BYTES = 100

const isPdf = (name: string, type: string) => /\.pdf$/i.test(name) || type.includes('pdf')
const startsAsPdf = (bytes: Uint8Array) => new TextDecoder().decode(bytes.slice(0, 5)) === '%PDF-'

async function fetchFile({ fileName, url, documentType, size = 0, file }: ClaimFile): Promise<CrawlFile> {
  if (file) {
    // A local file returns here, so the checks below apply to downloads only.
    const data = new Uint8Array(await file.arrayBuffer())
    const type = file.type || 'application/octet-stream'
    return { name: fileName, data, size: data.length, type, documentType }
  }
  const reply = await fetch(url)
  // `fetch` rejects on network errors but not on an HTTP status such as 403.
  if (!reply.ok) throw new Error(`다운로드 실패 (HTTP ${reply.status})`)
  const type = reply.headers.get('content-type') || 'application/octet-stream'
  const data = new Uint8Array(await reply.arrayBuffer())
  // An expired URL returns an error page.
  if (/\b(html|xml)\b/.test(type) || looksLikePage(data)) throw new Error('파일 대신 안내 페이지가 왔습니다')
  if (data.length < MIN_BYTES) throw new Error(`내용이 비어 있음 (${data.length}B)`)
  // Allows a deviation of 10%: with a stored size of 200000, anything under 180000 bytes is
  // refused. An unknown size of 0 turns the check off.
  if (data.length < size * 0.9) throw new Error(`다운로드 불완전 (실제 ${data.length}B / 원본 ${size}B)`)
  if (isPdf(fileName, type) && !startsAsPdf(data)) throw new Error('유효한 PDF가 아님(헤더 누락)')
  return { name: fileName, data, size: data.length, type, documentType: documentType || 'unknown' }
}

/** Downloads the documents of a claim and passes them to the host, which keeps them until the run ends. */
export async function prepareCrawlingFiles(
  files: readonly ClaimFile[],
  claimId: string,
): Promise<PreparedFiles> {
  const failed: PreparedFiles['failed'] = []
  const fetched: CrawlFile[] = []
  // `allSettled` waits for every file and keeps their order, so `at` below finds the name that
  // belongs to a rejection.
  const results = await Promise.allSettled(files.map(fetchFile))
  results.forEach((result, at) => {
    if (result.status === 'fulfilled') fetched.push(result.value)
    else failed.push({ name: files[at].fileName, reason: result.reason.message || '알 수 없는 오류' })
  })
  if (!fetched.length) return { saved: [], failed }
  // From here on a failure concerns the whole batch, so each fetched file gets the same reason,
  // added to the download failures.
  const failAll = (reason: string) => fetched.map(({ name }) => ({ name, reason }))
  const host = desktop()
  if (!host)
    return { saved: [], failed: [...failed, ...failAll('데스크톱 프로그램에서만 첨부할 수 있습니다')] }
  // A rejected call is turned into the same shape as a refusal by the host, so one branch handles
  // both.
  const answer = await host.saveCrawlingFiles({ files: fetched, claimId }).catch((error: Error) => ({
    success: false as const,
    error: error.message,
  }))
  if (!answer.success) return { saved: [], failed: [...failed, ...failAll(answer.error || '임시 저장 실패')] }
  const { files: saved = [], failed: refused = [] } = answer
  return {
    saved: saved.map((file) => ({ name: file.originalName || file.name, path: file.path || file.name })),
    failed: [...failed, ...refused.map(({ name, error }) => ({ name, reason: error || '임시 저장 실패' }))],
  }
}

/** Asks before a claim is sent without some of its documents. */
export async function confirmCrawlingFiles(
  wanted: number,
  { saved, failed }: PreparedFiles,
): Promise<boolean> {
  // The count is compared too, which catches a file that is neither saved nor reported as failed.
  if (!failed.length && saved.length === wanted) return true
  // Names and reasons end up in HTML, so each line is escaped. An empty list adds no section.
  const listed = (title: string, lines: string[], tone: 'good' | 'bad') =>
    lines.length
      ? dialogSection(
          title,
          dialogInfoBox(
            lines.map((line) => `• ${escapeHtml(line)}`),
            tone,
          ),
        )
      : ''
  const reasons = failed.map(({ name, reason }) => `${name} (${reason})`)
  const names = saved.map(({ name }) => name)
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '일부 서류를 첨부할 수 없습니다',
    html:
      dialogParagraph(`체크 <b>${wanted}</b>건 중 <b>${saved.length}</b>건만 준비되었습니다.`) +
      listed('첨부 불가', reasons, 'bad') +
      listed('첨부 예정', names, 'good') +
      dialogSpacedParagraph('그대로 진행하면 위 서류 없이 청구가 등록됩니다.'),
    ok: '이대로 진행',
    cancel: '중단하고 확인',
    focus: 'cancel',
  })
  // Any answer but "ok" stops the claim.
  return answer === 'ok'
}
