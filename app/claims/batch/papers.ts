import { $dialog, createLimiter, dialogParagraph, dialogTable, isCanceled } from '@/core'
import { readOrderDocuments } from '@/core/order/order-documents'
import { uploadFilesForPatientSilent } from '../oxygen/board/attach-files'
import { prepareCrawlingFiles } from '../run/claim-files'
import type { BatchClaim } from './claim-batch'
import type { RunFile } from './run-file'

interface LostPaper {
  patient: string
  file: string
  reason: string
}
const AT_ONCE = 3

/** Stores the documents of all claims on the host before the first one is sent. `lost` lists those that failed. */
export async function preparePapers<
  Claim extends { orderId: number; name: string; files: readonly RunFile[]; isListUnread?: boolean },
>(claims: readonly Claim[]): Promise<{ ready: Map<Claim, BatchClaim['papers']>; lost: LostPaper[] }> {
  const inTurn = createLimiter(AT_ONCE)
  const ready = new Map<Claim, BatchClaim['papers']>()
  const lost: LostPaper[] = []
  const prepare = async (claim: Claim) => {
    const id = crypto.randomUUID()
    await storeWithOrder(claim)
    const { saved, failed } = await prepareCrawlingFiles(await withFreshUrls(claim), id)
    ready.set(claim, { id, paths: saved.map(({ path }) => path) })
    if (claim.isListUnread)
      lost.push({ patient: claim.name, file: '주문서의 서류 전체', reason: '서류 목록을 불러오지 못함' })
    for (const { name, reason } of failed) lost.push({ patient: claim.name, file: name, reason })
  }
  await Promise.all(claims.map((claim) => inTurn(() => prepare(claim))))
  return { ready, lost }
}

/** URLs of stored documents expire, so request them again. */
async function withFreshUrls({ orderId, files }: { orderId: number; files: readonly RunFile[] }) {
  if (!orderId || files.every(({ file }) => file)) return files
  const now = await readOrderDocuments(orderId, { silent: true }).catch((error) => {
    // The user has ended the wait, so nothing may be sent.
    if (isCanceled(error)) throw error
    return []
  })
  const addresses = new Map(now.map(({ key, url }) => [key, url]))
  return files.map((file) => ({ ...file, url: addresses.get(file.key) || file.url }))
}

/** Stores local files with the order. After a failure they are still sent to the insurer. */
async function storeWithOrder(patient: { orderId: number; name: string; files: readonly RunFile[] }) {
  const added = patient.files.flatMap(({ file }) => file ?? [])
  if (!added.length) return
  await uploadFilesForPatientSilent(patient, added).catch((error: Error) =>
    console.error('파일 저장 실패:', error.message),
  )
}

/** Asks before claims are sent without some of their documents. */
export async function confirmMissingPapers(lost: readonly LostPaper[]): Promise<boolean> {
  if (!lost.length) return true
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: `첨부 파일 ${lost.length}건을 가져오지 못했습니다`,
    html: [
      dialogParagraph('아래 파일은 다운로드/검증에 실패하여 <b>공단에 첨부되지 않습니다</b>.'),
      dialogParagraph('이대로 진행하면 해당 파일 없이 청구가 제출됩니다.'),
      dialogTable(
        lost.map(({ patient, file, reason }) => [patient, file, reason]),
        ['환자', '파일명', '사유'],
      ),
    ].join(''),
    ok: '무시하고 계속',
    cancel: '중단 (파일 확인)',
    danger: true,
    focus: 'cancel',
    width: '640px',
  })
  return answer === 'ok'
}
