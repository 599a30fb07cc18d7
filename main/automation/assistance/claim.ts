/*
 * Fills in the portal's claim form for an assistive device, step by step, and leaves it open for
 * the user to check and save. `run` opens the screen, clears popups, lets an AssistiveClaimForm
 * enter each section and then uploads the files by name. ClaimSteps wraps each stage, so a failure
 * carries the name of its step, and it also gathers parts that could not be entered while the
 * claim goes on. The order matters: the form needs the opened screen's frame, and data read back
 * from the portal is kept for the result even if a later step fails.
 */
import type { Page } from 'playwright-core'
import type { CrawlResult, CrawlTask } from '@bridge'
import { ClaimSteps } from '../common/claim-steps'
import {
  attachFilesViaPopup,
  click,
  createLogger,
  dismissAlertPopups,
  mainFrame,
  messageOf,
} from '../common/nhis'
import { createNhisRunner } from '../common/nhis-runner'
import { firstGiven } from '../common/task-fields'
import {
  buildTaxItems,
  buildUploadSteps,
  fileNameOf,
  getCategoryCode,
  matchFiles,
  type AssistiveInfo,
} from './claim-fields'
import { AssistiveClaimForm, type ReadBack } from './claim-form'
import { SELECTORS, STEP_ERROR_MESSAGES, STEPS } from './claim-screen'

const log = createLogger('보장구청구')
/**
 * The notice carries this text whether the form is complete or not, since both cases leave an
 * unsaved form on screen. FINISH_BY_HAND is added only to the error for an incomplete form.
 */
const CHECK_AND_SAVE = '아직 저장되지 않았습니다. 공단 창에서 내용을 확인한 뒤 직접 저장해 주세요.'
const FINISH_BY_HAND = '공단 창에 남은 화면에서 직접 입력하고 저장하거나, 고친 뒤 다시 실행해 주세요.'

/**
 * Fills in a claim for an assistive device on the signed-in portal page and attaches its documents. The user checks and
 * saves it. Never throws.
 */
export async function run(page: Page, task: CrawlTask): Promise<CrawlResult> {
  const orderId = task.rental_info?.order_id
  const info = { ...task.client_info, ...(orderId ? { orderId } : {}) } as AssistiveInfo
  const files = task.files ?? []
  const steps = new ClaimSteps(page, log, STEP_ERROR_MESSAGES)
  // Declared outside the try block so that the catch branch can still return what was read before
  // the failure.
  let prescriptionData: ReadBack | null = null
  let purchaseData: ReadBack | null = null
  // A function and not an object, because the two read-back values change during the run and must
  // be taken at the moment of returning.
  const data = (status: string, details: string) => ({
    claimResults: { status, details, clientInfo: info },
    prescriptionData,
    purchaseData,
  })

  const code = getCategoryCode(info.assistanceDeviceName)
  log('personal', `${firstGiven(info.name) || '알 수 없음'}님 보장구 청구등록 시작 (카테고리 ${code})`)
  try {
    await steps.run(STEPS.NAVIGATION, async () => {
      await click(page, SELECTORS.MENU.FIRST)
      await click(page, SELECTORS.MENU.CLAIM)
      log('info', '보장구 청구등록 메뉴 이동 완료')
    })
    await steps.run(STEPS.ALERT, async () => {
      const count = await dismissAlertPopups(page)
      log('debug', count ? `알림 팝업 ${count}개 처리` : '알림 팝업 없음')
    })
    // Created after navigation and popups, because it keeps the main frame it is given here.
    const form = new AssistiveClaimForm(page, await mainFrame(page), info, log, steps)
    await steps.run(STEPS.BASIC_INFO, () => form.enterRecipient(), {
      detail: `품목명: ${info.assistanceDeviceName || '없음'} / 명칭: ${info.assistanceDeviceCategory || '없음'}`,
    })
    // From here on the form holds the recipient's data. Set only after that step has succeeded, so
    // an earlier failure is not reported as a partly filled form.
    steps.hasEntered = true
    await steps.run(STEPS.ACCOUNT, () => form.selectAccount())
    prescriptionData = await steps.run(STEPS.DELEGATE, () => form.enterDelegation())
    await steps.run(STEPS.PRESCRIPTION, () => form.enterPrescription())
    purchaseData = await steps.run(STEPS.PURCHASE, () => form.enterPurchase())
    if (code === '40') await steps.run(STEPS.INSPECTION, () => form.enterInspection())
    // The items are built inside the callback, so that an error in building them is also reported
    // under this step.
    await steps.run(STEPS.TAX_DATA, () => form.enterTaxDocuments(buildTaxItems(info)))
    const left = await steps.run(STEPS.FILE_ATTACH, () => attach(page, files, code))
    // Despite the step's name nothing is saved here: the form is only brought into view for the
    // user.
    await steps.run(STEPS.SAVE, () => form.showToUser())
    log('info', '입력 완료 - 화면 상단으로 이동 (최종 저장은 사용자가 확인 후 직접)')
    const missing = left?.length ? [`첨부되지 않은 파일이 있습니다: ${left.join(', ')}`] : []
    const notice = [CHECK_AND_SAVE, ...missing].join(' ')
    // Parts that were skipped without an exception turn up here. The claim then counts as failed,
    // but the notice is still returned because the user can finish the open form.
    const incomplete = steps.incompleteError([FINISH_BY_HAND, ...missing].join(' '))
    if (incomplete)
      return { ...steps.toResult(incomplete, ''), notice, data: data('실패', '보장구 청구등록 실패') }
    return {
      success: true,
      message: '보장구 청구등록에 성공했습니다.',
      notice,
      data: data('성공', '보장구 청구등록 완료'),
    }
  } catch (error) {
    const result = steps.toResult(error, '보장구 청구등록 중 오류가 발생했습니다.')
    return { ...result, data: data('실패', '보장구 청구등록 실패') }
  }
}

/** Uploads each file with the button for its name. Returns the names without a button. */
async function attach(page: Page, files: string[], code: string): Promise<string[]> {
  if (!files.length) {
    log('info', '업로드할 파일 없음 - 파일 첨부 전체 건너뜀')
    return []
  }
  log('info', `제출서류 첨부 시작 (총 ${files.length}개)`)
  // The buttons and their keywords depend on the category code.
  const steps = buildUploadSteps(code)
  for (const { button, keywords, label } of steps) {
    // A file may match several buttons and is then uploaded with each of them. For example, a
    // hearing aid's "검사 확인서.pdf" goes to two.
    const matching = matchFiles(files, keywords)
    if (!matching.length) {
      log('debug', `${label} 건너뜀`)
      continue
    }
    try {
      const open = [`#${button}`]
      await attachFilesViaPopup(page, await mainFrame(page), { open, files: matching, label, log })
    } catch (error) {
      // Adds the document's label, so the user learns which upload failed; the original error
      // stays available as the cause. Later uploads are not tried.
      throw new Error(`${label} 파일 업로드 처리에 실패했습니다: ${messageOf(error)}`, { cause: error })
    }
  }
  const keywords = steps.flatMap((step) => step.keywords)
  // Tests each file alone against the keywords of all buttons together, so only a file that no
  // button took is left over.
  const left = files.filter((file) => !matchFiles([file], keywords).length).map(fileNameOf)
  if (left.length)
    log('personal', `이름으로 분류할 수 없어 첨부하지 않은 파일 ${left.length}건: ${left.join(', ')}`)
  return left
}

/** Runs the task "assistance-claim". */
export const assistanceClaim = createNhisRunner({
  label: '보장구청구',
  loadRunner: async () => run,
})
