/*
 * Uploads local files through the portal's pop-up and adds them to the claim.
 * `attachFilesViaPopup` checks that the files are readable, then arms its handlers for file
 * choosers and native dialogs before the click that opens the pop-up, since either may appear from
 * then on. It waits in turn for the upload frame, the listed rows, the saved marks and the closing
 * of the pop-up. The chooser handler and `chooseFiles` share a count of delivered files, so that
 * the same files are not added twice.
 */
import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import type { FileChooser, Frame, Page } from 'playwright-core'
import { whileHeld } from '../../platform/move-file'
import { armDialogHandler } from './browser'
import { throwIfRefused, UserFacingError } from './classify-message'
import { clickAnyOf } from './fields'
import type { FlowLog } from './flow-log'
import { assertOpen, findVisible, frameByName, type Scope } from './frames'
import { readAlertText } from './popups'
import { messageOf } from './redact'
import { TIMEOUTS, until, within } from './until'

/** The portal's upload pop-up. */
const UPLOAD = {
  POPUP: '#popup_fileUpload',
  FRAME: 'btrsFrame',
  ROWS: '#uploadTableTbody tr[id^="fileUpl_"]',
  SEND: 'button.button.small.red',
  APPLY: '#btnApplyNormal',
  SAVED_CELL: 'td:has-text("저장완료")',
}

/**
 * An error code without an entry here is shown as it is.
 */
const WHY_UNREADABLE: Record<string, string> = {
  ENOENT: '파일이 없습니다',
  EACCES: '읽을 권한이 없습니다',
  EPERM: '읽을 권한이 없습니다',
}

/** Error text that lists unreadable attachments with their reasons, or an empty text. */
export async function unreadableFiles(files: string[] = []): Promise<string> {
  const faults = await Promise.all(
    files.map(async (path) => {
      // Pages have written the files just before.
      const why = await whileHeld(() => readFile(path), ['EBUSY']).then(
        ({ length }) => (length ? '' : '빈 파일입니다'),
        ({ code }) => WHY_UNREADABLE[code] ?? `읽을 수 없습니다 (${code})`,
      )
      // Readable files give an empty list, which `flat` drops, so the text names just the faulty
      // ones in their original order.
      return why ? [`${basename(path)} (${why})`] : []
    }),
  )
  return faults.flat().length ? `첨부 파일을 읽을 수 없습니다: ${faults.flat().join(', ')}` : ''
}

/** Passes all files to the first file chooser that opens, and none to later ones. */
function createFileChooserHandler(files: string[], callback?: (count: number, error?: unknown) => void) {
  const state = { delivered: 0 }
  let handed = false
  const handler = async (chooser: FileChooser) => {
    const batch = handed ? [] : files
    // Set before the wait below, so that a second chooser opening meanwhile gets no files. It
    // stays set after a failure; `delivered` is then still 0, and `chooseFiles` fills the input
    // itself.
    handed = true
    try {
      await chooser.setFiles(batch)
      state.delivered += batch.length
      callback?.(batch.length)
    } catch (error) {
      callback?.(0, error)
    }
  }
  return { handler, state }
}

/** The frame inside the upload pop-up. */
async function uploadFrame(page: Page, scope: Scope): Promise<Frame> {
  const named = await frameByName(page, UPLOAD.FRAME)
  if (named) return named
  // Without a frame of that name, the same text is tried as the id of an element that contains the
  // iframe.
  const holder = scope.locator(`${UPLOAD.POPUP} [id="${UPLOAD.FRAME}"]`).first()
  const element = await holder.elementHandle({ timeout: TIMEOUTS.LONG })
  const frame = await (await element?.$('iframe'))?.contentFrame()
  if (!frame) throw new Error('업로드 화면을 찾을 수 없습니다')
  return frame
}

async function waitForUploadReady(frame: Frame): Promise<boolean> {
  // The `addFile` function is enough without an input, because `chooseFiles` calls it to create
  // one.
  const ready = () =>
    within(
      frame.evaluate(
        () =>
          document.readyState === 'complete' &&
          document.body.children.length > 0 &&
          (document.querySelector('input[type="file"], #dropStr') !== null || 'addFile' in window),
      ),
      TIMEOUTS.SHORT,
      false,
    )
  return (await until(ready, TIMEOUTS.PAGE)) === true
}

/** Maximum time to save this number of files, in milliseconds. */
export const uploadLimit = (count: number) => Math.min(300_000, 60_000 + count * 30_000)

/** True when the portal shows "저장완료" for every file. Throws if the portal refuses a file. */
async function waitForUploadSaved(frame: Frame, count: number, throwIfFilesRefused: () => Promise<void>) {
  const saved = async () => {
    // Checked before counting, so that a refusal surfaces with the portal's own text and not as a
    // timeout.
    await throwIfFilesRefused()
    return (await within(frame.locator(UPLOAD.SAVED_CELL).count(), TIMEOUTS.SHORT, 0)) >= count
  }
  // The limit grows with the number of files: 3 files get 150 seconds, and from 8 files on it
  // stays at 300.
  return (await until(saved, uploadLimit(count))) === true
}

/** Opens the portal's upload pop-up, uploads the files and adds them to the claim. */
export async function attachFilesViaPopup(
  page: Page,
  scope: Scope,
  {
    open,
    files = [],
    label = '파일',
    log,
  }: { open: readonly string[]; files?: string[]; label?: string; log: FlowLog },
) {
  if (!files.length) return log('debug', `${label} 올릴 파일 없음 - 건너뜀`)
  const unreadable = await unreadableFiles(files)
  // Thrown before the pop-up opens, so an unreadable file leaves the portal's form as it was.
  if (unreadable) throw new UserFacingError(unreadable)
  const chooser = createFileChooserHandler(files, (count, error) =>
    error
      ? log('warn', `${label} 파일 선택창 처리 실패: ${messageOf(error)}`)
      : log('debug', `${label} 파일 선택창 가로챔 (${count}건)`),
  )
  const dialogs = armDialogHandler(page)
  /** The portal refuses files with a message, such as "too large". */
  const throwIfFilesRefused = async () => {
    assertOpen(page)
    // A native dialog has been answered by now, but its text is kept and is seen again by each
    // later check. A text that is no refusal lets the upload go on.
    const text = dialogs.lastText() || (await readAlertText(page))
    if (text) throwIfRefused(text, 'enter')
  }
  page.on('filechooser', chooser.handler)
  try {
    await clickAnyOf(scope, open, `${label} 첨부`, log)
    const popup = await until(() => findVisible(page.frames(), [UPLOAD.POPUP]), TIMEOUTS.POPUP)
    if (!popup) throw new Error(`${label} 업로드 창이 열리지 않았습니다`)
    const frame = await uploadFrame(page, popup.frame)
    if (!(await waitForUploadReady(frame)))
      throw new Error(`${label} 업로드 화면이 30초 안에 준비되지 않았습니다`)

    await chooseFiles(frame, files, label, chooser.state, log)
    const listed = async () => {
      await throwIfFilesRefused()
      // One row is enough here. The saved marks are compared with the full number of files later.
      return (await frame.locator(UPLOAD.ROWS).count()) > 0
    }
    if (!(await until(listed, TIMEOUTS.POPUP)))
      throw new Error(`${label} 파일이 업로드 목록에 나타나지 않았습니다`)
    await clickAnyOf(frame, [UPLOAD.SEND], `${label} 파일전송`, log)
    if (!(await waitForUploadSaved(frame, files.length, throwIfFilesRefused)))
      throw new Error(`${label} 저장완료 표시가 ${files.length}건에 못 미칩니다 (전송이 끝나지 않았습니다)`)

    await clickAnyOf(frame, [UPLOAD.APPLY], `${label} 적용`, log)
    // The files are saved and applied at this point, so a pop-up that stays open is logged and not
    // treated as a failure.
    await popup.locator
      .waitFor({ state: 'hidden', timeout: TIMEOUTS.PAGE })
      .catch(() => log('debug', `${label} 업로드 팝업이 닫히지 않았습니다 - 계속 진행`))
    log('info', `${label} ${files.length}건 첨부 완료`)
  } finally {
    // Also runs after a failure. A handler left on the page would answer the choosers of the next
    // upload with this upload's files.
    page.off('filechooser', chooser.handler)
    dialogs.dispose()
  }
}

async function chooseFiles(
  frame: Frame,
  files: string[],
  label: string,
  chooser: { delivered: number },
  log: FlowLog,
) {
  const inputs = frame.locator('input[type="file"]')
  if (!(await inputs.count())) {
    await frame.evaluate(() => (window as { addFile?: () => void }).addFile?.())
    await inputs.first().waitFor({ state: 'attached', timeout: TIMEOUTS.POPUP })
  }
  // A chooser opened by the earlier click or by `addFile` may have taken the files already.
  if (chooser.delivered) return
  try {
    // An input that doesn't accept multiple files throws here when it gets more than one.
    await inputs.first().setInputFiles(files, { timeout: TIMEOUTS.POPUP })
  } catch (error) {
    log('debug', `${label} 여러 건 동시 첨부 실패 - 한 건씩 재시도: ${messageOf(error)}`)
    // `last` is looked up anew for each file, so if the page appends an input after each one, the
    // next file goes into the new input.
    for (const file of files) await inputs.last().setInputFiles(file, { timeout: TIMEOUTS.POPUP })
  }
}
