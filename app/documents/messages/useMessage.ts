/*
 * Holds the state of one message to one receiver, sent as a text, picture message, notice or fax.
 * The method and the chosen files decide everything else: `outgoing` picks the files that go,
 * `kind` follows from them, and `snapshot` gathers both for `send`, which checks, confirms and
 * delivers in that order. Picture conversion and sending share `isBusy`. Attachments own object
 * URLs that are revoked on detaching and when the Vue scope ends, so `useMessage` has to be called
 * inside such a scope.
 */
import { computed, onScopeDispose, reactive } from 'vue'
import { $dialog, $format, $globalState, $toast, failureReason, isDemoAccount, isReported } from '@/core'
import { fetchDocument, formatFileSize } from '@/core/order/order-documents'
import { prepareFaxFile, type Paper } from './fax-files'
import { buildFaxTitle } from './fax-title'
import {
  confirmationHtml,
  fillTemplate,
  isPictureName,
  missingFor,
  missingHtml,
  type SendMethod,
} from './message-rules'
import { MESSAGE_PICTURE_BYTES } from './pictures/conversions'
import { compressForMessage, isPdf } from './pictures/convert'
import { isMaybeSent, MAYBE_SENT_TEXT } from './useBusyTask'
import {
  DEMO_SENDS_NOTHING,
  FAX_FILES_MAX,
  invalidNumberText,
  isSingleNumber,
  sendFax,
  sendNotice,
  sendPicture,
  sendText,
  TOO_MANY_FAX_FILES,
} from './relay'

/** A file from the caller. Files that were created for this message are selected at first. */
export interface OfferedPaper extends Paper {
  selected?: boolean
  registeredOn?: string
  thumbUrl?: string
}
interface Attached {
  file: File
  /** Object URL. */
  url: string
  /** Size in bytes before the compression. */
  originalSize?: number
}

const KINDS = {
  SMS: { label: '문자메시지', done: '문자메시지가' },
  MMS: { label: '포토문자(MMS)', done: '포토문자가' },
  ATS: { label: '카카오톡 알림톡', done: '알림톡이' },
  FAX: { label: '팩스', done: '팩스가' },
}
const PDF_ONLY_BY_FAX = 'PDF 파일은 팩스 발송에서만 첨부 가능합니다. 발송 방법을 팩스로 변경해주세요.'
const DEMO_RECEIVER = { name: '테스트', number: '01000000000' }

/** State of a message to one person. */
export function useMessage(
  to: { name: string; phone: string; files: readonly OfferedPaper[] },
  onSent: (files: readonly OfferedPaper[]) => void = () => {},
) {
  const state = reactive({
    method: 'sms' as SendMethod,
    text: '',
    /** The text that was sent last. */
    sentText: '',
    /** The fax title that the user has entered. If null, it is built from the files. */
    ownTitle: null as string | null,
    /** Entered, or chosen in the address book. */
    faxNumber: '',
    attached: [] as Attached[],
    ticked: new Set(to.files.filter(({ selected }) => selected)),
    isBusy: false,
  })
  // Chosen once at creation. A demo account works with the test receiver, so dialogs and filled
  // templates show no real name or number.
  const receiver = isDemoAccount() ? DEMO_RECEIVER : { name: to.name, number: to.phone }
  const tickedPapers = computed(() => to.files.filter((paper) => state.ticked.has(paper)))
  // A fax number of only spaces is trimmed to an empty text, and the receiver's own number is used
  // instead.
  const number = computed(() => (state.method === 'fax' && state.faxNumber.trim()) || receiver.number)

  const title = computed({
    get: () => {
      // File names contain names of patients.
      const names = isDemoAccount()
        ? []
        : [...state.attached.map(({ file }) => file.name), ...tickedPapers.value.map(nameOf)]
      // `??` falls back only on null. A title that the user has emptied therefore stays empty
      // while typing instead of jumping back to the built one.
      return state.ownTitle ?? buildFaxTitle($globalState.company, receiver.name, names)
    },
    set: (typed) => (state.ownTitle = typed),
  })
  // What `send` requires to be non-empty: the title for a fax, the entered text for the other
  // methods.
  const words = computed(() => (state.method === 'fax' ? title.value : state.text).trim())

  /** The attachments that will be sent: all files with a fax, one picture with a text, none with a notice. */
  const outgoing = computed((): { attached: Attached[]; papers: OfferedPaper[] } => {
    if (state.method === 'fax') return { attached: state.attached, papers: tickedPapers.value }
    if (state.method === 'kakao') return { attached: [], papers: [] }
    // An attached picture goes before the ticked ones. With one attached and two ticked pictures,
    // only the attached one is sent, and `snapshot` counts 1 + 2 - 1 = 2 files as omitted.
    const pictures = state.attached.length
      ? []
      : tickedPapers.value.filter((paper) => isPictureName(nameOf(paper)))
    return { attached: state.attached.slice(0, 1), papers: pictures.slice(0, 1) }
  })
  // The user never chooses a picture message: a text turns into one as soon as a picture would go
  // with it.
  const kind = computed((): keyof typeof KINDS => {
    if (state.method !== 'sms') return state.method === 'fax' ? 'FAX' : 'ATS'
    return outgoing.value.attached.length + outgoing.value.papers.length ? 'MMS' : 'SMS'
  })

  function changeMethod(method: SendMethod): void {
    // A blank title is dropped on entering fax, so that the built one appears again; a title with
    // content is kept.
    if (method === 'fax' && !state.ownTitle?.trim()) state.ownTitle = null
    // The number applies to this fax only. Coming back to fax starts with the receiver's number
    // again.
    if (method !== 'fax') state.faxNumber = ''
    state.method = method
  }

  const toAttachment = (file: File): Attached => ({ file, url: URL.createObjectURL(file) })
  // Entries are compared by their file, because the same entry can arrive as a reactive proxy or
  // as the plain object, and these two are not identical. The list is replaced and not spliced, so
  // a caller can detach while walking through the old list.
  function detach(one: Attached): void {
    URL.revokeObjectURL(one.url)
    state.attached = state.attached.filter((other) => other.file !== one.file)
  }
  const detachAll = () => [...state.attached].forEach(detach)
  onScopeDispose(detachAll)

  async function attach(files: readonly File[]): Promise<void> {
    if (!files.length) return
    // Outside fax there is room for one picture, so further files of the selection are ignored.
    if (state.method !== 'fax') return attachPicture(files[0])
    // Counts attachments only. Ticked papers are added to the count in `checkMessage`, just before
    // sending.
    const room = FAX_FILES_MAX - state.attached.length
    if (room <= 0) {
      return $dialog.alert('warning', '파일 개수 초과', `최대 ${FAX_FILES_MAX}개까지 첨부 가능합니다.`)
    }
    state.attached.push(...files.slice(0, room).map(toAttachment))
    if (files.length <= room) return
    const text = `최대 ${FAX_FILES_MAX}개 제한으로 ${files.length - room}개 파일이 제외되었습니다.`
    await $dialog.alert('info', '일부 파일 제외', text)
  }

  async function attachPicture(chosen: File): Promise<void> {
    // Tested before the general image check, so that the user of a PDF is pointed to fax and not
    // just refused.
    if (isPdf(chosen)) return $dialog.alert('info', 'PDF 파일 첨부', PDF_ONLY_BY_FAX)
    if (!chosen.type.startsWith('image/')) {
      return $dialog.alert('warning', '지원하지 않는 파일 형식', '이미지 파일만 등록 가능합니다.')
    }
    let file: File
    // Keeps `send` from starting with the previous picture while the new one is being converted.
    state.isBusy = true
    try {
      file = await compressForMessage(chosen)
    } catch (error) {
      console.error('이미지 변환 실패:', (error as Error).message)
      const text = '이미지를 JPEG 형식으로 변환할 수 없습니다. 다른 파일을 선택해주세요.'
      return $dialog.alert('warning', '이미지 변환 실패', text)
    } finally {
      state.isBusy = false
    }
    // Runs only after a successful conversion; if that fails, the earlier picture stays attached.
    detachAll()
    // The original size is kept only if the conversion returned another file object.
    state.attached = [{ ...toAttachment(file), originalSize: file === chosen ? undefined : chosen.size }]
    // The size of the chosen file decides the notice: an oversized file is reported as compressed,
    // even if its format changed too.
    if (chosen.size > MESSAGE_PICTURE_BYTES) {
      const sizes = `${formatFileSize(chosen.size)} → ${formatFileSize(file.size)}`
      const description = `파일 크기가 300KB를 초과하여 자동 압축되었습니다. (${sizes})`
      $toast.info('이미지 자동 압축', description)
    } else if (file !== chosen) {
      const description = `"${chosen.name}" 파일이 JPEG 형식으로 자동 변환되었습니다.`
      $toast.info('이미지 자동 변환', description)
    }
  }

  /** A copy of the message, so that the user confirms exactly what is sent. */
  const snapshot = () => ({
    method: state.method,
    kind: kind.value,
    typed: state.text,
    words: words.value,
    to: { name: receiver.name, number: number.value },
    ...outgoing.value,
    omitted:
      state.method === 'sms' ? state.attached.length + state.ticked.size - countFiles(outgoing.value) : 0,
  })
  type Snapshot = ReturnType<typeof snapshot>

  // Refusals show their dialog and resolve to false, so `send` just stops. The order matters: a
  // demo account is turned away first, and an empty number is reported as missing before its form
  // is checked.
  async function checkMessage({ method, to, attached, papers }: Snapshot): Promise<boolean> {
    const refuse = (kind: 'info' | 'warning', title: string, text?: string, html?: string) =>
      $dialog.alert(kind, title, text, { html }).then(() => false)
    if (isDemoAccount()) return refuse('info', '시연용 계정', DEMO_SENDS_NOTHING)
    const files = attached.length + papers.length
    const missing = missingFor(method, $globalState, { number: to.number, files })
    if (missing.length) return refuse('warning', '필수 정보 누락', undefined, missingHtml(missing))
    if (!isSingleNumber(to.number)) return refuse('warning', '받는 번호 오류', invalidNumberText(to.number))
    if (method === 'fax' && files > FAX_FILES_MAX) {
      return refuse('warning', '파일 개수 초과', TOO_MANY_FAX_FILES)
    }
    // Attached before the method changed from fax to text.
    if (method === 'sms' && attached.some(({ file }) => !file.type.startsWith('image/'))) {
      return refuse('info', 'PDF 파일 첨부', PDF_ONLY_BY_FAX)
    }
    return true
  }

  // The receiver's line always shows the person's phone number. A fax can go to another number,
  // which is therefore shown separately.
  const confirm = ({ method, kind, to, words, attached, papers, omitted }: Snapshot): Promise<unknown> =>
    $dialog.confirm({
      kind: 'question',
      title: `${KINDS[kind].label} 발송 확인`,
      html: confirmationHtml({
        receiver: `${to.name} ${$format.phone(receiver.number)}`,
        fax: method === 'fax' ? $format.phone(to.number) : undefined,
        text: words,
        files: [
          ...papers.map((paper) => `${nameOf(paper)} (주문서)`),
          ...attached.map(({ file }) => `${file.name} (${formatFileSize(file.size)})`),
        ],
        note: omitted
          ? `문자에는 사진 한 장만 함께 갑니다. 선택한 파일 ${omitted}개는 가지 않습니다. 모두 보내려면 팩스를 이용해주세요.`
          : undefined,
      }),
      ok: '발송',
      cancel: '취소',
    })

  async function deliver({ kind, to, words, attached, papers }: Snapshot): Promise<void> {
    const own = attached.map(({ file }) => file)
    // Papers of the order come first, then the attachments, in the same order as in the
    // confirmation.
    if (kind === 'FAX') {
      const files: File[] = []
      // One at a time, because the conversion of a page needs much memory.
      for (const paper of papers) files.push(await prepareFaxFile(paper))
      for (const file of own) files.push(await prepareFaxFile({ fileName: file.name, url: '', file }))
      await sendFax(to, words, files)
    } else if (kind === 'MMS') {
      // `kind` is MMS only if `outgoing` holds a picture, so without an attachment there is a
      // first paper to fetch. Papers are compressed only here, attachments already when they were
      // added.
      await sendPicture(to, words, await compressForMessage(own[0] ?? (await fetchDocument(papers[0]))))
    } else if (kind === 'ATS') await sendNotice(to, words)
    else await sendText(to, words)
  }

  async function send(): Promise<void> {
    if (state.isBusy || !words.value) return
    // Set before the first await, so a second click cannot start another sending while the checks
    // or the confirmation are open.
    state.isBusy = true
    try {
      const sent = snapshot()
      if (!(await checkMessage(sent)) || (await confirm(sent)) !== 'ok') return
      await deliver(sent)
      // Only papers are passed on; the caller does not know the attachments.
      onSent(sent.papers)
      // A fax carries the title and not the text, so it leaves the last sent text as it was.
      if (sent.method !== 'fax') state.sentText = sent.typed
      sent.attached.forEach(detach)
      // Not awaited, so `isBusy` is cleared while the dialog is still open.
      void $dialog.alert('success', '전송 완료', `${KINDS[sent.kind].done} 성공적으로 전송되었습니다.`)
    } catch (error) {
      if (isReported(error)) return
      console.error('메시지 전송 실패:', (error as Error).message)
      const reason = failureReason(error, '메시지 전송 중 오류가 발생했습니다.')
      void $dialog.alert('error', '전송 실패', isMaybeSent(error) ? `${reason}\n${MAYBE_SENT_TEXT}` : reason)
    } finally {
      state.isBusy = false
    }
  }

  const members = {
    receiver,
    title,
    words,
    kind,
    number,
    changeMethod,
    attach,
    detach,
    send,
    // `delete` returns true if the paper was ticked; only otherwise does `add` run.
    toggle: (paper: OfferedPaper) => void (state.ticked.delete(paper) || state.ticked.add(paper)),
    filled: (content: string) => fillTemplate(content, receiver.name, $globalState.company),
  }
  // Inside a reactive object, computed values are unwrapped: users read `message.title` without
  // `.value`, and assigning to it calls the setter above.
  return reactive(Object.assign(state, members))
}

const nameOf = ({ fileName }: Paper): string => fileName
const countFiles = ({ attached, papers }: { attached: readonly unknown[]; papers: readonly unknown[] }) =>
  attached.length + papers.length
