/*
 * Takes the file of a card through check, preview, warning about repeats, upload and result. The
 * `uploads` table supplies the preview and request of each type, and `processUpload` is the common
 * path. For uploads that add records each time, a note in `pendingWrites` tells whether an earlier
 * try was stored or lost its reply. It is set to 'unknown' just before sending and settled by the
 * reply, so the order of these steps matters.
 */
import type { MigrationUploadResult } from '@bridge/server'
import {
  $dialog,
  ask,
  companyKey,
  emitPageEvent,
  fingerprintOf,
  isReported,
  isResponseLost,
  pendingWrites,
  withBusyDialog,
} from '@/core'
import { MIGRATION_TEMPLATES } from '../cards'
import { LONG_REQUEST } from '../long-request'
import type { MigrationCard } from '../useCards'
import { uploadFailureText } from './failure'
import { previewOxygenHistory } from './history'
import { outcomeOf } from './outcome'
import { previewOrderMigration, previewRecipientsUpload, type PreviewFile } from './previews'
import UploadOutcome from './UploadOutcome.vue'

type Reply = { data?: MigrationUploadResult | null }
interface Upload {
  preview?: PreviewFile
  send: (file: File) => Promise<Reply>
  /** For uploads that add records each time: the page that shows whether a file was stored. */
  addsTo?: string
  /**
   * Makes `processUpload` emit 'refresh-clients' once the request has ended, whether it succeeded
   * or not.
   */
  bringsClients?: boolean
}

const uploads: Partial<Record<MigrationCard['type'], Upload>> = {
  order: {
    preview: previewOrderMigration,
    send: (order) => ask('POST /uploadOrderExcel', { order }, LONG_REQUEST),
    addsTo: '주문 목록',
    bringsClients: true,
  },
  stock: {
    send: (stock) => ask('POST /uploadStockExcel', { stock }, LONG_REQUEST),
    addsTo: '재고 목록',
  },
  recipients: {
    preview: previewRecipientsUpload,
    send: (recipients) => ask('POST /uploadRecipientsExcel', { recipients }, LONG_REQUEST),
    bringsClients: true,
  },
  oxygenHistory: {
    preview: previewOxygenHistory,
    send: (oxygenHistory) => ask('POST /migrateOxygenHistory', { oxygenHistory }, LONG_REQUEST),
  },
}

/**
 * '주문.2026.XLSX' gives 'xlsx'. A name without a dot comes back whole and so fails the check unless
 * it equals an ending.
 */
const extensionOf = (name: string) => name.split('.').at(-1)!.toLowerCase()

const refusalOfFormat = (type: MigrationCard['type'], endings: string) =>
  ['order', 'stock', 'recipients'].includes(type)
    ? `지원하지 않는 파일 형식입니다. (${endings})`
    : `Excel 파일(${endings})만 업로드 가능합니다.`

/** Whether the card has a readable file. If not, shows an error. */
export async function hasReadableFile({ type, file }: MigrationCard): Promise<boolean> {
  const { reads } = MIGRATION_TEMPLATES[type]
  // An empty text means that the file is fine.
  const fault = !file
    ? '파일을 선택해주세요.'
    : reads.includes(extensionOf(file.name))
      ? ''
      : refusalOfFormat(type, reads.map((end) => `.${end}`).join(', '))
  if (fault) await $dialog.alert('error', '오류', fault)
  return !fault
}

/** The result of an earlier upload with this file name. */
type Earlier = 'stored' | 'unknown'

/** Asks before a repeated upload would store the same rows twice. */
async function mayRepeat(earlier: Earlier | undefined, addsTo: string): Promise<boolean> {
  if (!earlier) return true
  const about =
    earlier === 'stored'
      ? {
          title: '이미 이관한 파일입니다',
          text: '앞서 이관된 행이 파일에 남아 있으면 두 번 저장됩니다.\n실패한 행이나 새로운 행만 남기고 올려주세요.',
          ok: '확인했고, 다시 올립니다',
        }
      : {
          title: '이미 이관되었을 수 있습니다',
          text: `앞서 이 파일을 올렸을 때 결과를 받지 못했습니다.\n${addsTo}을 먼저 확인해주세요. 이미 들어와 있으면 다시 올릴 때 두 번 저장됩니다.`,
          ok: '없음을 확인했고, 다시 올립니다',
        }
  // The focus starts on cancel, because going on can store rows twice.
  const answer = await $dialog.confirm({ kind: 'warning', danger: true, focus: 'cancel', ...about })
  return answer === 'ok'
}

/** Imports a workbook: preview, upload and result. */
export async function processUpload(card: MigrationCard): Promise<void> {
  if (card.isProcessing || !(await hasReadableFile(card))) return
  const { type } = card
  const file = card.file!
  const { label } = MIGRATION_TEMPLATES[type]
  const upload = uploads[type]!
  // A workbook keeps its name after failed rows are corrected.
  const mark = fingerprintOf(companyKey(), type, file.name)
  // Read before the note is overwritten, since both the question and a later reset need the old
  // value.
  const earlier = pendingWrites.getNote<Earlier>(mark)
  // Without an outcome the note is removed, which is also what happens for uploads without
  // `addsTo`.
  const note = (outcome?: Earlier) =>
    upload.addsTo && outcome ? pendingWrites.add(mark, outcome) : pendingWrites.remove(mark)
  card.isProcessing = true
  let isSent = false
  try {
    // Cancelling here or at the next question leaves the earlier note untouched. The `finally`
    // below still frees the card.
    if (upload.preview && !(await upload.preview(file))) return
    if (upload.addsTo && !(await mayRepeat(earlier, upload.addsTo))) return
    // Must precede the request: if no reply arrives, this note stays and the next upload of the
    // same file name asks first.
    note('unknown')
    isSent = true
    const reply = await withBusyDialog(`${label} 이관 중...`, '잠시만 기다려주세요.', () =>
      upload.send(file),
    ).finally(() => upload.bringsClients && emitPageEvent('refresh-clients'))
    // The counts can come inside `data` or as the reply itself.
    const result = reply.data ?? (reply as MigrationUploadResult)
    // One processed row is enough for 'stored', even if others failed. If none was processed, the
    // file is as before and gets its earlier note back, or none.
    note(result.rowsProcessed ? 'stored' : earlier)
    const { kind, title, notice } = outcomeOf(label, result)
    card.result = { type: kind, message: notice }
    // Freed before the dialog, which waits for the user, so the card does not look busy behind its
    // result.
    card.isProcessing = false
    const width = result.processedRows?.length && result.columns?.length ? '1100px' : '600px'
    await $dialog.form(UploadOutcome, { result }, { kind, title, ok: '확인', cancel: '', width })
  } catch (error) {
    // `isSent` separates a response lost during the preview, when nothing was uploaded, from one
    // lost during the upload. In the latter case the rows may be stored, so this branch returns
    // before the note is reset and 'unknown' remains.
    if (isSent && isResponseLost(error)) {
      const where = upload.addsTo ? `\n${upload.addsTo}을 확인한 뒤 다시 실행해주세요.` : ''
      const text = `서버가 결과를 알려주지 않았습니다. 이미 이관되었을 수 있습니다.${where}`
      card.result = { type: 'warning', message: text }
      await $dialog.alert('warning', '이관 결과 확인 필요', text)
      return
    }
    // Other failures bring back the note from before this try, so a first upload that is refused
    // leaves none.
    note(earlier)
    const text = uploadFailureText(error)
    console.error(`${label} 이관 실패:`, (error as Error).message)
    card.result = { type: 'error', message: text }
    // An error that was already reported gets no second dialog, but the card still shows its text.
    if (!isReported(error)) await $dialog.alert('error', '이관 실패', text)
  } finally {
    card.isProcessing = false
  }
}
