/*
 * Fills in the portal's claim screen from the client data, one section per public method. The
 * category code, fixed in the constructor, chooses the selectors and the branches: 30 takes its
 * prescription from a document number, 40 has extra hearing values, and the others are typed in
 * directly. Many single entries go through `steps.attempt` with their own failure text, while the
 * remaining calls pass their errors on to the caller. If the doctor's name is missing,
 * `enterPrescription` hides the search pop-up and `showToUser` brings it back, so that method
 * belongs at the end.
 */
import type { Frame, Page } from 'playwright-core'
import { answerMessage } from '../common/answer-messages'
import type { ClaimSteps } from '../common/claim-steps'
import { typeIntoCell } from '../common/grids'
import {
  assertExists,
  checkRadio,
  click,
  ensureChecked,
  fill,
  fillAndLeave,
  hidePopup,
  messageOf,
  selectByText,
  TIMEOUTS,
  waitForPopup,
  type FlowLog,
} from '../common/nhis'
import { firstGiven, isTicked, residentParts, toYmd } from '../common/task-fields'
import {
  doctorLicense,
  doctorName,
  getCategoryCode,
  prescriptionDate,
  purchaseDate,
  splitPhone,
  withoutCommas,
  type AssistiveInfo,
  type AssistiveTaxItem,
} from './claim-fields'
import { byCategory, INSPECTION_40, PRESCRIPTION_FIELDS, PURCHASE_COLUMNS, SELECTORS } from './claim-screen'

/** Values that the portal filled in. Empty fields are left out. */
export type ReadBack = Record<string, string>

/** The fields of the claim screen, section by section. Each public method is one step of the claim. */
export class AssistiveClaimForm {
  readonly code: string
  private readonly ids
  /** Shows the hidden doctor pop-up, in which the user must choose. */
  private showDoctors = async () => {}

  constructor(
    private readonly page: Page,
    private readonly screen: Frame,
    private readonly info: AssistiveInfo,
    private readonly log: FlowLog,
    private readonly steps: ClaimSteps,
  ) {
    // A device name without a leading number gives 60. The selectors and all later branches depend
    // on this one value, so they can't disagree.
    this.code = getCategoryCode(info.assistanceDeviceName)
    this.ids = byCategory(this.code)
  }

  async enterRecipient() {
    const { info, screen, log } = this
    // A missing value is only logged as a warning, and the selection on the screen stays as it
    // was.
    const choose = async (selector: string, name: string, value: string) => {
      if (!value) return log('warn', `${name}이 없습니다`)
      await selectByText(screen, selector, value)
      log('info', `${name} 선택: ${value}`)
    }
    // The field names cross over here: `assistanceDeviceName` holds the type with its code, such
    // as '40 보청기', and `assistanceDeviceCategory` holds the name.
    await choose(SELECTORS.DEVICE_TYPE, '보조기기 품목명', firstGiven(info.assistanceDeviceName))
    await choose(SELECTORS.DEVICE_NAME, '보조기기 명칭', firstGiven(info.assistanceDeviceCategory))
    const { front, back } = residentParts(info)
    const { p1, p2, p3 } = splitPhone(info)
    await fill(screen, SELECTORS.RESIDENT_1, front)
    await fill(screen, SELECTORS.RESIDENT_2, back)
    await fill(screen, SELECTORS.NAME, info.name)
    // Relies on `SELECTORS.PHONE` listing the three fields in the order of the parts.
    for (const [index, part] of [p1, p2, p3].entries()) await fill(screen, SELECTORS.PHONE[index], part)
    log('info', '수진자 정보 입력 완료')
  }

  async selectAccount() {
    await selectByText(this.screen, SELECTORS.ACCOUNT, '판매업자')
    this.log('info', '수령계좌 구분 선택: 판매업자')
  }

  /** Returns the prescription that the portal fills in for a document number. */
  async enterDelegation(): Promise<ReadBack | null> {
    const { screen, log } = this
    await ensureChecked(screen, SELECTORS.SAME_PERSON)
    await checkRadio(screen, SELECTORS.NO_MESSAGES)
    log('info', '위임자 동일 체크 · SMS 비동의 선택 완료')
    // For other codes there is nothing to read back, as `enterPrescription` types the values in
    // later.
    if (this.code !== '30') return null
    const number = firstGiven(this.info.documentNumber)
    if (!number) {
      log('warn', '문서번호가 없습니다')
      return null
    }
    await fillAndLeave(screen, SELECTORS.DOCUMENT_NUMBER, number)
    await click(screen, SELECTORS.DOCUMENT_BUTTON)
    // The portal's message has to be answered before the prescription is read below.
    await answerMessage(this.page, this.log)
    log('info', `문서번호 선택 완료: ${number}`)
    const data = await this.readBack('처방', PRESCRIPTION_FIELDS)
    if (data) log('info', `처방 데이터 추출 완료 (처방일자 ${data.prescriptionDate ?? '없음'})`)
    return data
  }

  async enterPrescription() {
    const { info, ids, screen, log } = this
    // The counterpart of the branch in `enterDelegation`, where the portal has already filled in
    // these fields for code 30.
    if (this.code === '30') return log('debug', '보조기기 처방 입력 건너뜀 (문서번호 선택으로 처리)')
    await this.enterDate('처방일자', ids.PRESCRIPTION_DATE, prescriptionDate(info))
    const license = doctorLicense(info)
    // Without a licence number no search starts, so no pop-up has to be handled either.
    if (license) {
      await fill(screen, ids.DOCTOR_LICENSE, license)
      await click(screen, ids.DOCTOR_SEARCH)
      await this.chooseDoctor()
    }
    const status = firstGiven(info.patientStatus)
    if (status) {
      await fill(screen, ids.PATIENT_STATUS, status)
      log('info', '환자상태/진료소견 입력 완료')
    }
    if (this.code !== '40') return
    await this.enterValues([
      ['처방 순음청력(좌)', ids.PURE_TONE_LEFT, info.prescPureToneLeft],
      ['처방 순음청력(우)', ids.PURE_TONE_RIGHT, info.prescPureToneRight],
      ['처방 어음명료도(좌)', ids.SPEECH_LEFT, info.prescSpeechDiscLeft],
      ['처방 어음명료도(우)', ids.SPEECH_RIGHT, info.prescSpeechDiscRight],
    ])
  }

  /**
   * Chooses the doctor by name in the search pop-up. A pop-up that doesn't open or has no search
   * field is logged and skipped, so the claim goes on.
   */
  private async chooseDoctor() {
    const { log } = this
    const popup = await waitForPopup(this.page, SELECTORS.DOCTOR_POPUP)
    if (!popup) return log('info', '의사 조회 팝업 없음 - 건너뜀')
    const field = popup.locator(SELECTORS.DOCTOR_NAME).first()
    // The second callback turns a timeout into `false`, so it doesn't end the step with an error.
    const ready = await field.waitFor({ state: 'visible', timeout: TIMEOUTS.POPUP }).then(
      () => true,
      () => false,
    )
    if (!ready) return log('info', '의사 조회 팝업이 떴으나 검색칸이 없습니다 - 건너뜀')
    const name = doctorName(this.info)
    if (!name) {
      log('warn', '의사 성명이 없어 조회 팝업을 그대로 둡니다')
      // Keeps the function that shows the pop-up again until `showToUser` calls it; if this line
      // isn't reached, that call does nothing.
      this.showDoctors = await hidePopup(this.page, SELECTORS.DOCTOR_POPUP)
      return
    }
    await field.fill(name)
    await field.press('Enter')
    await click(popup, SELECTORS.DOCTOR_SELECT)
    log('info', `의사 선택 완료: ${name}`)
  }

  /** Returns the device data that the portal fills in. Not for hearing aids, whose row has other columns. */
  async enterPurchase(): Promise<ReadBack | null> {
    const { info, ids, screen, log } = this
    await this.enterDate('구입일자', ids.PURCHASE_DATE, purchaseDate(info))
    // The row is selected before its cells are filled in.
    await this.steps.attempt('구입 행 선택 실패', () => click(screen, ids.ROW_CHECK))
    const standardCode = firstGiven(info.standardCode)
    if (standardCode) {
      await this.enterCell(ids.STANDARD_CODE, standardCode)
      log('info', `표준코드 입력 완료: ${standardCode}`)
    }
    const ear = firstGiven(info.deviceLR)
    if (this.code === '40' && ear)
      await this.steps.attempt('좌/우 선택 실패', async () => {
        await click(screen, ids.EAR)
        // '우', 'R' and 'r' choose the right ear; every other text, such as '좌' or 'L', chooses the
        // left one.
        const isRight = ear.includes('우') || ear.toUpperCase() === 'R'
        await click(screen, isRight ? SELECTORS.RIGHT_EAR : SELECTORS.LEFT_EAR, TIMEOUTS.LONG)
        log('info', `좌/우 선택 완료: ${ear}`)
      })
    const amount = withoutCommas(info.actualPurchaseAmount)
    if (amount) {
      await this.enterCell(ids.AMOUNT, amount)
      log('info', `구입금액 입력 완료: ${amount}`)
    }
    // The columns read below don't fit the row of hearing aids.
    if (this.code === '40') return null
    // Builds one selector per column of the first row: for code 60, column 10 becomes
    // `#grd_list60_cell_0_10`.
    const cells = Object.entries(PURCHASE_COLUMNS).map(([name, column]) => [
      name,
      `#grd_list${this.code}_cell_0_${column}`,
    ])
    const data = await this.readBack('구입', Object.fromEntries(cells))
    if (data) log('info', `구입 데이터 추출 완료 (카테고리 ${this.code}, 모델 ${data.modelName ?? '없음'})`)
    return data
  }

  /** Only hearing aids are inspected. */
  async enterInspection() {
    // The code is not tested here, so the caller must leave this step out for other devices.
    const { info, screen, log } = this
    const isSame = isTicked(info.prescInstSame)
    if (isSame) {
      // Ticking this box makes the portal copy the doctor and the institution, which is why their
      // fields are filled in below only if it isn't ticked.
      await ensureChecked(screen, INSPECTION_40.SAME_INSTITUTION)
      log('info', '처방기관 동일 체크 완료 (의사·기관 자동 복사)')
    }
    await this.enterDate('검수일자', INSPECTION_40.DATE, firstGiven(info.inspectionDate))
    if (!isSame)
      await this.enterValues([
        ['검수 의사면허번호', INSPECTION_40.DOCTOR_LICENSE, info.inspDoctorLicenseNo],
        ['검수 의사성명', INSPECTION_40.DOCTOR_NAME, info.inspDoctorName],
        ['검수 요양기관번호', INSPECTION_40.INSTITUTION_NO, info.inspCareInstitutionNo],
        ['검수 요양기관명', INSPECTION_40.INSTITUTION_NAME, info.inspCareInstitutionName],
      ])
    await this.enterValues([
      ['검수 순음청력(좌)', INSPECTION_40.PURE_TONE_LEFT, info.inspPureToneLeft],
      ['검수 순음청력(우)', INSPECTION_40.PURE_TONE_RIGHT, info.inspPureToneRight],
      ['검수 어음명료도(좌)', INSPECTION_40.SPEECH_LEFT, info.inspSpeechDiscLeft],
      ['검수 어음명료도(우)', INSPECTION_40.SPEECH_RIGHT, info.inspSpeechDiscRight],
    ])
  }

  async enterTaxDocuments(items: AssistiveTaxItem[]) {
    const { screen, log } = this
    if (!items.length) return log('info', '세금계산서·현금영수증 정보 없음 - 국세청자료 처리 건너뜀')
    log('debug', `====== 국세청자료 ${items.length}건 ======`)
    // All rows are added before the first one is filled in, because the loop below addresses them
    // by index: the second document goes into row 1.
    for (const index of items.keys())
      await this.steps.attempt(`행추가 실패 (${index + 1}/${items.length})`, () =>
        click(screen, SELECTORS.ADD_ROW),
      )
    for (const [row, { label, option, date, docNo, amount }] of items.entries())
      await this.steps.attempt(`[${label}] 처리 실패`, async () => {
        const cell = (column: number) => `#${SELECTORS.TAX_GRID}_cell_${row}_${column}`
        // The cell is clicked first, since its options are chosen in a second click, which gets a
        // longer timeout.
        await click(screen, cell(2))
        await click(screen, `${SELECTORS.TAX_OPTION}${option}`, TIMEOUTS.LONG)
        log('debug', `[${label}] 문서종류 선택 완료`)
        const columns: [string, number, string][] = [
          ['작성일자', 3, date],
          ['승인번호', 4, docNo],
          ['합계금액', 5, amount],
        ]
        // Every column has an attempt of its own, so a failure is reported with the document and
        // the field. Empty values leave their cell untouched.
        for (const [name, column, value] of columns)
          if (value)
            await this.steps.attempt(`[${label}] ${name} 입력 실패`, () =>
              this.enterCell(cell(column), value),
            )
        log('info', `[${label}] 입력 완료`)
      })
  }

  /** Scrolls to the top and opens the doctor pop-up if the user must still choose. */
  async showToUser() {
    // Scrolling is only a convenience: if it fails, the error is dropped and the doctor pop-up is
    // still shown.
    await this.screen
      .evaluate(() => {
        window.scrollTo(0, 0)
        document.documentElement.scrollTop = document.body.scrollTop = 0
      })
      .catch(() => {})
    await this.showDoctors()
  }

  /**
   * A missing date is skipped silently. A text that `toYmd` can't read is recorded as a fault and
   * the field stays untouched, so the user learns about it.
   */
  private async enterDate(name: string, selector: string, given: string) {
    if (!given) return
    const date = toYmd(given)
    if (!date) return this.steps.addFault(`${name}가 날짜가 아닙니다: ${given}`)
    await fillAndLeave(this.screen, selector, date)
    this.log('info', `${name} 입력 완료: ${date}`)
  }

  /**
   * Grid cells are typed into and left with Tab, unlike the plain fields, which use `fill`.
   */
  private enterCell = (selector: string, value: string) =>
    typeIntoCell(this.screen, this.screen.locator(selector).first(), value, { leaveWith: 'Tab' })

  /** Skips empty values, but enters 0. */
  private async enterValues(rows: [string, string, unknown][]) {
    for (const [name, selector, value] of rows) {
      // The test is made on the text, not on the value: 0 arrives as '0', which is truthy, and
      // just the empty string is skipped.
      const text = firstGiven(value)
      if (!text) continue
      await this.steps.attempt(`${name} 입력 실패`, async () => {
        // Comes first, so a screen without this field ends the attempt before success is logged.
        await assertExists(this.screen, selector)
        await fill(this.screen, selector, text)
        this.log('debug', `${name} 입력 완료: ${text}`)
      })
    }
  }

  /**
   * Returns null both if all fields are empty and if reading fails; only the failure is logged. A
   * caller therefore can't treat null as an error.
   */
  private async readBack(what: string, selectors: Record<string, string>): Promise<ReadBack | null> {
    try {
      // This function runs inside the page and can't see variables from here, so the selectors are
      // handed over as an argument.
      const read = await this.screen.evaluate(
        (all) =>
          Object.entries(all).map(([name, selector]) => {
            const element = document.querySelector<HTMLElement>(selector)
            // Inputs keep their content in `value`, grid cells in their text. A selector without
            // an element gives an empty string and is left out below.
            const value = element instanceof HTMLInputElement ? element.value : element?.innerText
            return [name, (value ?? '').trim()]
          }),
        selectors,
      )
      // `what` is more than a label for the log: '구입' also removes the commas, so '1,250,000' is
      // returned as '1250000'. Changing that word at the call would switch this off.
      const filled = read.map(([name, value]) => [name, what === '구입' ? value.replaceAll(',', '') : value])
      const known = filled.filter(([, value]) => value)
      return known.length ? Object.fromEntries(known) : null
    } catch (error) {
      this.log('warn', `${what} 데이터 추출 실패: ${messageOf(error)}`)
      return null
    }
  }
}
