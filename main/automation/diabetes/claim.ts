/*
 * Drives the portal's claim form from the menu to the send button and turns the outcome, good or
 * bad, into a result object. `run` passes its steps through one ClaimSteps, which also knows
 * whether a part is wrong or missing, so the last step can refuse to send. The form, the product
 * entry and the tax step work on the same page in a fixed order. The claim is saved once before
 * the tax and file steps and again right before it is sent. `diabetesClaim` wraps `run` for the
 * dispatcher and turns away tasks without a usable patient or order.
 */
import type { Page } from 'playwright-core'
import type { CrawlClientInfo, CrawlResult, CrawlTask } from '@bridge'
import { activityOf } from '../common/activity'
import { answerUntilConfirmed } from '../common/answer-messages'
import { ClaimSteps, type StepOptions } from '../common/claim-steps'
import { portalMessageError, UserFacingError } from '../common/classify-message'
import {
  attachFilesViaPopup,
  click,
  createLogger,
  dumpFrameState,
  mainFrame,
  press,
  tryClick,
} from '../common/nhis'
import { createNhisRunner } from '../common/nhis-runner'
import type { FlowRun } from '../flows'
import { firstGiven, patientProblem } from '../common/task-fields'
import { claimKeyOf } from '../sent-claims'
import { buildTaxItems, describeClaim, usageLines } from './claim-fields'
import { DiabetesClaimForm } from './claim-form'
import { ProductUsage } from './claim-products'
import { SELECTORS, STEP_ERROR_MESSAGES, STEPS } from './claim-screen'
import { enterTaxDocuments } from './claim-tax'

const log = createLogger('당뇨청구')
/**
 * It also holds for the error built after a failure: an incomplete claim makes the last step throw
 * before `send` is reached.
 */
const NOT_SENT = '청구를 전송하지 않았습니다.'

/** Registers one claim for diabetes consumables on the signed-in portal page and sends it. Never throws. */
export async function run(page: Page, task: CrawlTask, { beforeSend }: FlowRun): Promise<CrawlResult> {
  // Without the empty object, reading `info.name` below would throw outside the `try`, and `run`
  // would reject instead of returning a result.
  const info = task.client_info ?? ({} as CrawlClientInfo)
  const files = task.files ?? []
  const steps = new ClaimSteps(page, log, STEP_ERROR_MESSAGES)
  const form = new DiabetesClaimForm(page, info, log, steps)
  const onForm = (label: string, work: () => Promise<unknown>, options?: StepOptions) =>
    steps.run(
      label,
      async () => {
        // Fetches the main frame again for each form step, because an earlier step may have loaded
        // another document into the page.
        form.screen = await mainFrame(page)
        await work()
      },
      options,
    )

  log('personal', `${firstGiven(info.name) || '알 수 없음'}님 당뇨소모성재료 청구등록 시작`)
  log('personal', describeClaim(info, task))
  try {
    await begin(true)
    // The first attempt may pick up a claim that was saved before. If the form then shows a
    // different claim, the whole opening is repeated without taking the saved one.
    if (await form.showsOtherClaim()) await begin(false)
    await onForm(STEPS.PRESCRIPTION, () => form.enterPrescription())
    await onForm(STEPS.DOCTOR, () => form.enterDoctor(), {
      detail: `의사면허번호: ${firstGiven(info.doctorNumber) || '없음'}`,
    })
    await onForm(STEPS.DISEASE, () => form.enterDisease(), {
      detail: `상병코드: ${firstGiven(info.diseaseCode) || '없음'}`,
    })
    await onForm(STEPS.TEST_COUNT, () => form.enterTestCounts())
    await onForm(STEPS.DATE_PAYMENT, () => form.enterDates())
    // Runs without `onForm`, so `form.screen` is not renewed here. The next form step renews it
    // before it reads the days.
    await steps.run(STEPS.PRODUCT, () =>
      new ProductUsage(page, log, steps, info.continuousGlucose === true).enter(usageLines(task.products)),
    )
    // The portal may have changed the number of days with the products.
    await onForm(STEPS.DATE_PAYMENT, () => form.enterPaymentDays())
    await steps.run(STEPS.SAVE, save)
    await steps.run(STEPS.TAX_DATA, () => enterTaxDocuments(page, log, steps, buildTaxItems(info)))
    await steps.run(
      STEPS.FILE_ATTACH,
      async () =>
        attachFilesViaPopup(page, await mainFrame(page), {
          open: SELECTORS.BUTTONS.FILE_ATTACH,
          files,
          label: '제출서류',
          log,
        }),
      { detail: `첨부 파일 수: ${files.length}` },
    )
    // The order matters: the save covers what the tax and file steps added, and the check comes
    // between saving and sending. A claim with a wrong or missing part therefore stays saved but
    // is not sent.
    await steps.run(STEPS.FINAL_SUBMIT, async () => {
      await save()
      const incomplete = steps.incompleteError(NOT_SENT)
      if (incomplete) throw incomplete
      await send()
    })
    const message = '당뇨소모성재료 청구등록이 완료되었습니다.'
    return { success: true, claimSuccess: true, message, claimId: task.claimId ?? task.claim_id ?? 'unknown' }
  } catch (thrown) {
    // A failure after a wrong or missing part is usually its consequence.
    const error = (!page.isClosed() && steps.incompleteError(NOT_SENT)) || thrown
    const result = steps.toResult(error, '당뇨소모성재료 청구등록 중 오류가 발생했습니다.')
    return { ...result, claimSuccess: false }
  }

  /** Opens the screen for the patient. `takeSaved` continues a claim that an earlier attempt saved. */
  async function begin(takeSaved: boolean) {
    // `begin` can run twice, so the flag must fall back to false until the patient has been
    // entered again.
    steps.hasEntered = false
    await steps.run(STEPS.NAVIGATION, async () => {
      await click(page, SELECTORS.MENU.FIRST)
      await click(page, SELECTORS.MENU.CLAIM)
      log('info', '요양비청구등록 메뉴 이동 완료')
    })
    await onForm(STEPS.BASIC_INFO, () => form.enterPatient(), { detail: `수진자: ${firstGiven(info.name)}` })
    steps.hasEntered = true
    await onForm(STEPS.CONFIRM_POPUP, () => form.answerPatientQuestions(takeSaved), { soft: true })
  }

  /** Throws unless the portal confirms the save. */
  async function save() {
    // `save` runs outside `onForm`, so it sets `form.screen` itself before the form verifies its
    // values.
    const screen = (form.screen = await mainFrame(page))
    await form.verify()
    // A closed pop-up may leave its backdrop, which covers the buttons.
    await screen.evaluate(
      (css) => document.querySelector<HTMLElement>(css)?.style.setProperty('display', 'none'),
      SELECTORS.MODAL,
    )
    const tried: string[] = []
    // Counted once, before the first button. If the count is 40 here and still 40 after a click
    // without a pop-up, the click did nothing and the next button is tried. At 41 a request has
    // gone out, so the loop must end.
    const before = activityOf(page).requestCount
    for (const selector of SELECTORS.BUTTONS.SAVE) {
      if (!(await tryClick(screen, selector))) {
        tried.push(`${selector}(못 누름)`)
        continue
      }
      const { confirmed, text } = await answerUntilConfirmed(page, log, 'save')
      if (confirmed) return log('info', '저장 완료')
      // The claim may be saved already, so another button could save it twice.
      if (text || activityOf(page).requestCount > before)
        throw new UserFacingError(`저장되었다는 확인을 받지 못했습니다.${text && ` (공단 알림: ${text})`}`)
      tried.push(`${selector}(팝업 없음)`)
    }
    // Reached only if no button led to a message or a request. The text lists each button with the
    // reason why it did not count.
    throw new Error(
      `저장 후 확인 팝업이 뜨지 않았습니다 — 시도: ${tried.join(', ')}\n${await dumpFrameState(page)}`,
    )
  }

  /** Presses "전송" only once. */
  async function send() {
    const screen = await mainFrame(page)
    // `beforeSend` must run before the click, and if it rejects, the claim must stay unsent.
    await press(screen.locator(SELECTORS.BUTTONS.FINAL_SUBMIT).first(), { before: beforeSend })
    const { confirmed, text } = await answerUntilConfirmed(page, log, 'send')
    // Unlike in `save`, no other button is tried, since the claim may have gone out even without a
    // confirmation.
    if (!confirmed) throw portalMessageError(text)
    log('info', '최종 제출 완료')
  }
}

/** Runs the task "diabetes-claim". */
export const diabetesClaim = createNhisRunner({
  label: '당뇨청구',
  loadRunner: async () => run,
  // A claim without an order can't be recognised later, so it might be sent twice.
  problem: (task) =>
    patientProblem(task.client_info) ||
    (claimKeyOf(task) ? '' : '어느 주문의 청구인지 알 수 없어 청구할 수 없습니다.'),
})
