/*
 * Enters a customer's diabetes claim into the portal's screen and then checks that the screen kept
 * it. The caller sets `screen` and runs the public methods as steps; values that are not given are
 * skipped. Most fields are written only if they show something else, and are noted in `entered`,
 * which `verify` later reads back from the screen. The doctor and the disease also open a lookup
 * pop-up, and both leave the choice of the row to `pickResult`.
 */
import type { Frame, Page } from 'playwright-core'
import type { CrawlClientInfo } from '@bridge'
import { waitForOptional } from '../common/activity'
import { answerMessage } from '../common/answer-messages'
import type { ClaimSteps } from '../common/claim-steps'
import { UserFacingError } from '../common/classify-message'
import {
  assertExists,
  click,
  fill,
  fillAndLeave,
  fillIfChanged,
  press,
  selectByText,
  TIMEOUTS,
  waitForIdle,
  waitForPopup,
  type FlowLog,
} from '../common/nhis'
import { hidePopup } from '../common/popups'
import { firstGiven, matchesMasked, residentParts, toYmd } from '../common/task-fields'
import {
  isPregnancy,
  matchDiabetesType,
  matchInsulinType,
  paymentDays,
  purchaseDate,
  useStartDate,
} from './claim-fields'
import { SELECTORS } from './claim-screen'

const { FORM, FRAME, LOOKUP } = SELECTORS
/** The portal asks whether to load a claim that was saved earlier. */
const SAVED_CLAIM = /불러오/
/**
 * Drops punctuation and case before comparing, so "e11.9" and "E119" are equal.
 */
const normalize = (text: string) => text.replace(/[^\p{L}\p{N}]/gu, '').toUpperCase()

/** The fields of the claim screen, section by section. Each public method is one step of the claim. */
export class DiabetesClaimForm {
  /** Set before each step, because the portal may redraw its screen. */
  screen!: Frame
  /** Fields that were entered, by name. With `value`, the portal must show exactly this value. */
  private readonly entered = new Map<string, { selector: string; value?: string }>()

  constructor(
    private readonly page: Page,
    private readonly info: CrawlClientInfo,
    private readonly log: FlowLog,
    private readonly steps: ClaimSteps,
  ) {}

  /**
   * These fields are written without looking at what they show, and they are not noted in
   * `entered`; `verify` compares the patient separately.
   */
  async enterPatient() {
    const { front, back } = residentParts(this.info)
    await selectByText(this.screen, FORM.CLAIM_KIND, '당뇨병소모성재료')
    await fill(this.screen, FORM.RESIDENT_1, front)
    await fill(this.screen, FORM.RESIDENT_2, back)
    await fillAndLeave(this.screen, FORM.NAME, this.info.name)
    this.log('info', '수진자 정보 입력 완료')
  }

  /** `takeSaved`: whether to load a claim of this patient that was saved earlier. */
  async answerPatientQuestions(takeSaved: boolean) {
    const decline = takeSaved ? undefined : SAVED_CLAIM
    // One answer can bring up another message, so this repeats, waiting for the portal each time,
    // until there is none left.
    while (await answerMessage(this.page, this.log, { decline })) await waitForIdle(this.page)
  }

  /** Whether the portal has loaded another saved claim of this patient. */
  async showsOtherClaim(): Promise<boolean> {
    const { info } = this
    // Must be in the same order as the selectors read below, since the dates are compared by
    // index.
    const dates = [info.diabetesDate, purchaseDate(info), useStartDate(info)].map(toYmd)
    const shown = (
      await this.readValues([FORM.PRESCRIPTION_DATE, FORM.PURCHASE_DATE, FORM.USE_START_DATE])
    ).map(toYmd)
    // Without any date on the screen, no saved claim was loaded.
    if (!shown.some(Boolean)) return false
    // Sensors and other supplies are claimed separately, even for the same days.
    const isForSensors = await this.screen.evaluate(
      (css) => document.querySelector<HTMLInputElement>(css)?.checked,
      FORM.CGM,
    )
    // Only dates present on both sides can differ: 20260301 on the screen against 20260306 in the
    // record means another claim, an empty field does not. The second test is true when the sensor
    // box and the record disagree; if the box is not found, the value is undefined and never
    // equals a boolean.
    return (
      shown.some((date, index) => date && dates[index] && date !== dates[index]) ||
      isForSensors === !info.continuousGlucose
    )
  }

  /** Checks that the screen shows the right patient and all entered values. */
  async verify() {
    const { front, back } = residentParts(this.info)
    const patient = await this.readValues([FORM.NAME, FORM.RESIDENT_1, FORM.RESIDENT_2])
    // A different patient stops the claim with an error, whereas a lost value below is only noted
    // as a fault.
    if (
      ![firstGiven(this.info.name), front, back].every((value, index) => matchesMasked(patient[index], value))
    )
      throw new UserFacingError('화면의 수진자가 청구할 수진자와 다릅니다.')
    // A copy, because the loop deletes from the map and needs stable positions to match `shown`.
    const fields = [...this.entered]
    const shown = await this.readValues(fields.map(([, { selector }]) => selector))
    for (const [index, [name, { value }]] of fields.entries()) {
      // With a `value`, the normalized texts must be equal. Without one, any text is enough, so a
      // date typed as 20260306 may be displayed in another format.
      if (value ? normalize(shown[index]) === normalize(value) : shown[index]) continue
      this.steps.addFault(`${name}: 입력한 값이 화면에 없습니다`)
      // Forgotten so that a later check does not report the same field again; entering it anew
      // adds it back.
      this.entered.delete(name)
    }
  }

  /**
   * Reads all fields in one call into the page. A missing element gives an empty string, which
   * keeps the result aligned with `selectors`.
   */
  private readValues = (selectors: string[]): Promise<string[]> =>
    this.screen.evaluate(
      (all) => all.map((css) => document.querySelector<HTMLInputElement>(css)?.value.trim() ?? ''),
      selectors,
    )

  /**
   * The type of diabetes comes before the sensor checkbox, which can be disabled for the chosen
   * type.
   */
  async enterPrescription() {
    const { info, log } = this
    await this.enterDate('처방전 발행일', FORM.PRESCRIPTION_DATE, firstGiven(info.diabetesDate))
    const kind = matchDiabetesType(info.diabetesType)
    // A text that names no known type is noted as a fault, while an empty one is passed over. A
    // failing selection here ends the step, unlike the insulin field, which goes through
    // `attempt`.
    if (kind) {
      const chosen = await this.selectIfChanged(FORM.DIABETES_TYPE, kind)
      log('personal', chosen ? `당뇨구분 '${kind}' 선택 완료` : '당뇨구분 이미 선택됨')
    } else if (firstGiven(info.diabetesType)) this.steps.addFault('당뇨구분을 알 수 없습니다')
    await this.selectInsulin()
    if (info.continuousGlucose) await this.checkContinuousGlucose()
  }

  private async selectInsulin() {
    const use = matchInsulinType(this.info.insulinType)
    const visible = (selector: string) => this.screen.locator(selector).first().isVisible()
    // The field counts as present if either the element itself or its `_button` part is visible;
    // otherwise there is nothing to choose.
    if (!use || !((await visible(FORM.INSULIN)) || (await visible(`${FORM.INSULIN}_button`)))) return
    await this.steps.attempt('인슐린투여 선택 실패', () => this.selectIfChanged(FORM.INSULIN, use))
  }

  private async checkContinuousGlucose() {
    const box = this.screen.locator(FORM.CGM).first()
    await this.steps.attempt('연속혈당측정 체크 실패', async () => {
      if (await box.isChecked({ timeout: TIMEOUTS.ELEMENT })) return
      if (await box.isDisabled()) throw new Error('이 당뇨구분에서는 선택할 수 없습니다')
      // `slice(1)` removes the leading "#", because `for` holds the bare id.
      const label = this.screen.locator(`label[for="${FORM.CGM.slice(1)}"]`).first()
      if (await label.count()) await label.click({ timeout: TIMEOUTS.LONG })
      else await box.click({ force: true, timeout: TIMEOUTS.LONG })
      // The state is read again because a click that raises no error may still leave the box
      // unchecked.
      if (!(await box.isChecked())) throw new Error('화면에 반영되지 않았습니다')
      this.log('info', '연속혈당측정 체크 완료')
    })
  }

  async enterDoctor() {
    const number = firstGiven(this.info.doctorNumber)
    if (!number) return
    // Noted before filling, so `verify` demands this exact number even if the method returns
    // early.
    this.entered.set('의사면허번호', { selector: FORM.DOCTOR, value: number })
    // If the field already showed the number, the lookup is not repeated.
    if (!(await fillIfChanged(this.screen, FORM.DOCTOR, number))) return
    await click(this.screen, FORM.DOCTOR_SEARCH)
    const popup = await waitForPopup(this.page, FRAME.SPECIALIST)
    if (!popup) return
    // The specialist number, when given, is used for the search and for choosing the row;
    // otherwise the row is chosen by the licence number.
    const specialist = firstGiven(this.info.specialistLicense, this.info.specialistNumber)
    try {
      await popup.locator(LOOKUP.SPECIALIST_NO).waitFor({ state: 'visible', timeout: TIMEOUTS.LONG })
      if (specialist) await fill(popup, LOOKUP.SPECIALIST_NO, specialist)
      await click(popup, LOOKUP.SEARCH)
    } catch {
      // If the pop-up cannot be used, for example because it has closed, the step ends without a
      // fault. `verify` still checks the field on the screen.
      return
    }
    await this.pickResult(FRAME.SPECIALIST, '전문의 조회', specialist || number)
  }

  async enterDisease() {
    // Typed without punctuation: "E11.9" is entered and looked up as "E119".
    const code = normalize(firstGiven(this.info.diseaseCode))
    if (!code) return
    this.entered.set('상병코드', { selector: FORM.DISEASE, value: code })
    if (!(await fillIfChanged(this.screen, FORM.DISEASE, code))) return
    await click(this.screen, FORM.DISEASE_SEARCH)
    const popup = await waitForPopup(this.page, FRAME.DISEASE)
    if (!popup) return
    try {
      await click(popup, LOOKUP.SEARCH, TIMEOUTS.LONG)
    } catch {
      return
    }
    await this.pickResult(FRAME.DISEASE, '상병코드 조회', code)
  }

  /** Selects the row with the code, else the first one. The portal itself selects a single match. */
  private async pickResult(urlPart: string, name: string, code: string) {
    // Found anew on each call, because the pop-up can disappear at any moment while this method
    // runs.
    const popup = () => this.page.frames().find((frame) => frame.url().includes(urlPart))
    const rows = () =>
      popup()?.locator(`${LOOKUP.RESULTS} tr:not(.w2grid_hidedRow)`).filter({ visible: true })
    try {
      // The callback gives true when the pop-up is gone, the number of visible rows when there are
      // results, and 0 while there are none yet. The lines below tell these three cases apart.
      const count = await waitForOptional(this.page, async () => !popup() || ((await rows()?.count()) ?? 0))
      const found = rows()
      if (!found || count === true) return this.log('debug', `${name} 팝업 닫힘 (1건 자동 선택)`)
      if (!count) {
        this.log('warn', `${name}: '${code}'의 조회 결과가 없어 입력한 값 그대로 둡니다`)
        return void (await hidePopup(this.page, urlPart))
      }
      const texts = await found.evaluateAll((all) =>
        all.map((row) => [...row.querySelectorAll('td')].map((cell) => cell.innerText.trim())),
      )
      // For rows E110 and E119 and the code E119 the index is 1, logged as row 2. If no cell
      // matches, `findIndex` gives -1 and `Math.max` turns it into the first row.
      const index = Math.max(
        0,
        texts.findIndex((cells) => cells.map(normalize).includes(normalize(code))),
      )
      this.log('debug', `${name} 조회 결과 ${texts.length}건 → ${index + 1}번째 행 선택`)
      // A row is taken with a double click on its first cell.
      await press(found.nth(index).locator('td').first(), { timeout: TIMEOUTS.LONG, clickCount: 2 })
    } catch {
      // The portal closed the pop-up itself.
    }
  }

  async enterTestCounts() {
    if (this.info.continuousGlucose) return this.log('info', '연속혈당측정용 - 검사 횟수 입력 건너뜀')
    const { bloodCount, insulinCount } = this.info
    for (const [name, selector, value] of [
      ['혈당검사횟수', FORM.BLOOD_COUNT, firstGiven(bloodCount)],
      ['인슐린주사횟수', FORM.INSULIN_COUNT, firstGiven(insulinCount)],
    ])
      if (value) await this.enter(name, selector, value)
  }

  async enterDates() {
    const { info } = this
    await this.enterDate('구입일', FORM.PURCHASE_DATE, purchaseDate(info))
    // The sensor readings are entered only for claims that are not for a pregnancy.
    if (info.continuousGlucose && !isPregnancy(info)) await this.enterGlucoseValues()
    await this.enterDate('사용개시일', FORM.USE_START_DATE, useStartDate(info))
    const delivery = this.screen.locator(FORM.DELIVERY_DATE).first()
    if (isPregnancy(info) && info.expectedDeliveryDate && (await delivery.isVisible()))
      await this.enterDate('분만예정일', FORM.DELIVERY_DATE, info.expectedDeliveryDate)
    await this.enterPaymentDays()
  }

  async enterPaymentDays() {
    const days = paymentDays(this.info)
    if (!days) return
    // Only leaves the field with Tab; unlike `enterDate`, it does not look for a message
    // afterwards.
    await this.enter('지급일수', FORM.PAYMENT_DAYS, days, () => this.pressTab(FORM.PAYMENT_DAYS))
  }

  private async enterGlucoseValues() {
    const { info } = this
    // Entries marked 'date' go through `enterDate`, which converts and checks them; the others are
    // typed as given.
    const values: [string, string, unknown, 'date'?][] = [
      ['연속혈당측정기간 시작일', FORM.CGM_FROM, info.cgmMonitoringStartDate, 'date'],
      ['연속혈당측정기간 종료일', FORM.CGM_TO, info.cgmMonitoringEndDate, 'date'],
      ['착용일수', FORM.WEARING_DAYS, info.cgmWearingDays],
      ['착용비율', FORM.WEARING_RATIO, info.cgmWearingRatio],
      ['당 평균값', FORM.GLUCOSE_AVERAGE, info.cgmGlucoseAverage],
      ['변동계수', FORM.VARIATION, info.cgmCoefficientVariation],
      ['표준편차', FORM.DEVIATION, info.cgmStandardDeviation],
      ['당화혈색소 검사시행일', FORM.HBA1C_DATE, info.cgmHba1cTestDate, 'date'],
      ['당화혈색소 검사수치', FORM.HBA1C_VALUE, info.cgmHba1cTestValue],
    ]
    for (const [name, selector, value, isDate] of values) {
      const given = firstGiven(value)
      // The screen does not have to show all of these fields, so a hidden one is skipped without a
      // fault.
      if (!given || !(await this.screen.locator(selector).first().isVisible())) continue
      if (isDate) await this.enterDate(name, selector, given)
      else await this.enter(name, selector, given)
    }
    this.log('info', '연속혈당측정 정보 입력 완료')
  }

  private async enterDate(name: string, selector: string, value: string) {
    if (!value) return
    const date = toYmd(value)
    // Text that cannot be read as a date is reported and never typed. A valid one such as
    // 2026-03-06 is entered as 20260306.
    if (!date) return this.steps.addFault(`${name}이 날짜가 아닙니다: ${value}`)
    await this.enter(name, selector, date, () => this.leaveField(selector))
  }

  /** Fills a field unless it already shows the value. `leave` runs after a change. */
  private async enter(name: string, selector: string, value: string, leave?: () => Promise<unknown>) {
    await this.steps.attempt(`${name} 입력 실패`, async () => {
      await assertExists(this.screen, selector)
      if (await fillIfChanged(this.screen, selector, value)) await leave?.()
      else this.log('debug', `${name} 이미 입력됨 - 건너뜀`)
      // Reached also when the field already showed the value, but not after an error, so a failed
      // entry is not reported a second time by `verify`. No `value` is kept, so the later check
      // only asks for some text.
      this.entered.set(name, { selector })
    })
  }

  private pressTab = (selector: string) =>
    this.screen.locator(selector).first().press('Tab', { timeout: TIMEOUTS.ELEMENT })

  /** The portal checks a date when the field loses focus, and may show a message. */
  private async leaveField(selector: string) {
    await this.pressTab(selector)
    return answerMessage(this.page, this.log)
  }

  /**
   * Returns whether a selection was made. The current choice is read from the `_label` element; if
   * that is missing, the text never equals `wanted` and the selection is made.
   */
  private async selectIfChanged(selector: string, wanted: string) {
    const shown = await this.screen.evaluate(
      (css) => document.querySelector<HTMLElement>(css)?.innerText.trim(),
      `${selector}_label`,
    )
    if (shown === wanted) return false
    await selectByText(this.screen, selector, wanted)
    return true
  }
}
