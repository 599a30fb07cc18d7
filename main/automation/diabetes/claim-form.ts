import type { Frame, Page } from 'playwright-core'
import type { CrawlClientInfo } from '@bridge'
import { ifItComes } from '../common/activity'
import type { ClaimSteps } from '../common/claim-steps'
import {
  assertThere,
  click,
  fill,
  fillIfChanged,
  popupFrame,
  press,
  selectByText,
  TIMEOUTS,
  typeTab,
  waitForIdle,
  type FlowLog,
} from '../common/nhis'
import { TellUser } from '../common/portal-answers'
import { answerMessage } from '../common/portal-messages'
import { putAside } from '../common/popups'
import { agrees, firstGiven, residentParts, toYmd } from '../common/task-fields'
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
/** The portal offers to go on with a claim that was saved earlier. */
const SAVED_CLAIM = /불러오/
const bare = (text: string) => text.replace(/[^\p{L}\p{N}]/gu, '').toUpperCase()

/** The fields of the claim screen, section by section. Each public method is one step of the claim. */
export class DiabetesClaimForm {
  /** The portal may draw its screen anew between two steps. */
  screen!: Frame
  /** What was entered, by the names of the fields: `value` where the portal must show the very same. */
  private readonly entered = new Map<string, { selector: string; value?: string }>()

  constructor(
    private readonly page: Page,
    private readonly info: CrawlClientInfo,
    private readonly log: FlowLog,
    private readonly steps: ClaimSteps,
  ) {}

  async patient() {
    const { front, back } = residentParts(this.info)
    await selectByText(this.screen, FORM.CLAIM_KIND, '당뇨병소모성재료')
    await fill(this.screen, FORM.RESIDENT_1, front)
    await fill(this.screen, FORM.RESIDENT_2, back)
    await typeTab(this.screen, FORM.NAME, this.info.name)
    this.log('info', '수진자 정보 입력 완료')
  }

  /** The portal may ask about the patient, and whether to go on with what was saved for him. */
  async patientQuestion(takeSaved: boolean) {
    const decline = takeSaved ? undefined : SAVED_CLAIM
    while (await answerMessage(this.page, this.log, { decline })) await waitForIdle(this.page)
  }

  /** Whether the screen shows another claim of this patient, which was saved and never sent. */
  async holdsAnother(): Promise<boolean> {
    const { info } = this
    const dates = [info.diabetesDate, purchaseDate(info), useStartDate(info)].map(toYmd)
    const shown = (await this.shown([FORM.PRESCRIPTION_DATE, FORM.PURCHASE_DATE, FORM.USE_START_DATE])).map(
      toYmd,
    )
    if (!shown.some(Boolean)) return false
    // Sensors are claimed apart from strips and needles, for the same days.
    const isForSensors = await this.screen.evaluate(
      (css) => document.querySelector<HTMLInputElement>(css)?.checked,
      FORM.CGM,
    )
    return (
      shown.some((date, index) => date && dates[index] && date !== dates[index]) ||
      isForSensors === !info.continuousGlucose
    )
  }

  /** The screen must show the patient of this claim, and still hold what was entered. */
  async check() {
    const { front, back } = residentParts(this.info)
    const patient = await this.shown([FORM.NAME, FORM.RESIDENT_1, FORM.RESIDENT_2])
    if (![firstGiven(this.info.name), front, back].every((value, index) => agrees(patient[index], value)))
      throw new TellUser('화면의 수진자가 청구할 수진자와 다릅니다.')
    const fields = [...this.entered]
    const shown = await this.shown(fields.map(([, { selector }]) => selector))
    for (const [index, [name, { value }]] of fields.entries()) {
      if (value ? bare(shown[index]) === bare(value) : shown[index]) continue
      this.steps.fault(`${name}: 입력한 값이 화면에 없습니다`)
      this.entered.delete(name)
    }
  }

  private shown = (selectors: string[]): Promise<string[]> =>
    this.screen.evaluate(
      (all) => all.map((css) => document.querySelector<HTMLInputElement>(css)?.value.trim() ?? ''),
      selectors,
    )

  async prescription() {
    const { info, log } = this
    await this.dateField('처방전 발행일', FORM.PRESCRIPTION_DATE, firstGiven(info.diabetesDate))
    const kind = matchDiabetesType(info.diabetesType)
    if (kind) {
      const chosen = await this.selectIfChanged(FORM.DIABETES_TYPE, kind)
      log('personal', chosen ? `당뇨구분 '${kind}' 선택 완료` : '당뇨구분 이미 선택됨')
    } else if (firstGiven(info.diabetesType)) this.steps.fault('당뇨구분을 알 수 없습니다')
    await this.insulin()
    if (info.continuousGlucose) await this.continuousGlucose()
  }

  private async insulin() {
    const use = matchInsulinType(this.info.insulinType)
    const visible = (selector: string) => this.screen.locator(selector).first().isVisible()
    if (!use || !((await visible(FORM.INSULIN)) || (await visible(`${FORM.INSULIN}_button`)))) return
    await this.steps.attempt('인슐린투여 선택 실패', () => this.selectIfChanged(FORM.INSULIN, use))
  }

  private async continuousGlucose() {
    const box = this.screen.locator(FORM.CGM).first()
    await this.steps.attempt('연속혈당측정 체크 실패', async () => {
      if (await box.isChecked({ timeout: TIMEOUTS.ELEMENT })) return
      if (await box.isDisabled()) throw new Error('이 당뇨구분에서는 선택할 수 없습니다')
      const label = this.screen.locator(`label[for="${FORM.CGM.slice(1)}"]`).first()
      if (await label.count()) await label.click({ timeout: TIMEOUTS.LONG })
      else await box.click({ force: true, timeout: TIMEOUTS.LONG })
      if (!(await box.isChecked())) throw new Error('화면에 반영되지 않았습니다')
      this.log('info', '연속혈당측정 체크 완료')
    })
  }

  async doctor() {
    const number = firstGiven(this.info.doctorNumber)
    if (!number) return
    this.entered.set('의사면허번호', { selector: FORM.DOCTOR, value: number })
    if (!(await fillIfChanged(this.screen, FORM.DOCTOR, number))) return
    await click(this.screen, FORM.DOCTOR_SEARCH)
    const popup = await popupFrame(this.page, FRAME.SPECIALIST)
    if (!popup) return
    const specialist = firstGiven(this.info.specialistLicense, this.info.specialistNumber)
    try {
      await popup.locator(LOOKUP.SPECIALIST_NO).waitFor({ state: 'visible', timeout: TIMEOUTS.LONG })
      if (specialist) await fill(popup, LOOKUP.SPECIALIST_NO, specialist)
      await click(popup, LOOKUP.SEARCH)
    } catch {
      return
    }
    await this.pickResult(FRAME.SPECIALIST, '전문의 조회', specialist || number)
  }

  async disease() {
    const code = bare(firstGiven(this.info.diseaseCode))
    if (!code) return
    this.entered.set('상병코드', { selector: FORM.DISEASE, value: code })
    if (!(await fillIfChanged(this.screen, FORM.DISEASE, code))) return
    await click(this.screen, FORM.DISEASE_SEARCH)
    const popup = await popupFrame(this.page, FRAME.DISEASE)
    if (!popup) return
    try {
      await click(popup, LOOKUP.SEARCH, TIMEOUTS.LONG)
    } catch {
      return
    }
    await this.pickResult(FRAME.DISEASE, '상병코드 조회', code)
  }

  /** Takes the row of a lookup that shows the code, else the first; a single match is taken by the portal itself. */
  private async pickResult(urlPart: string, name: string, code: string) {
    const popup = () => this.page.frames().find((frame) => frame.url().includes(urlPart))
    const rows = () =>
      popup()?.locator(`${LOOKUP.RESULTS} tr:not(.w2grid_hidedRow)`).filter({ visible: true })
    try {
      const count = await ifItComes(this.page, async () => !popup() || ((await rows()?.count()) ?? 0))
      const found = rows()
      if (!found || count === true) return this.log('debug', `${name} 팝업 닫힘 (1건 자동 선택)`)
      if (!count) {
        this.log('warn', `${name}: '${code}'의 조회 결과가 없어 입력한 값 그대로 둡니다`)
        return void (await putAside(this.page, urlPart))
      }
      const texts = await found.evaluateAll((all) =>
        all.map((row) => [...row.querySelectorAll('td')].map((cell) => cell.innerText.trim())),
      )
      const index = Math.max(
        0,
        texts.findIndex((cells) => cells.map(bare).includes(bare(code))),
      )
      this.log('debug', `${name} 조회 결과 ${texts.length}건 → ${index + 1}번째 행 선택`)
      await press(found.nth(index).locator('td').first(), { timeout: TIMEOUTS.LONG, clickCount: 2 })
    } catch {
      // The portal closed the pop-up itself.
    }
  }

  async testCounts() {
    if (this.info.continuousGlucose) return this.log('info', '연속혈당측정용 - 검사 횟수 입력 건너뜀')
    const { bloodCount, insulinCount } = this.info
    for (const [name, selector, value] of [
      ['혈당검사횟수', FORM.BLOOD_COUNT, firstGiven(bloodCount)],
      ['인슐린주사횟수', FORM.INSULIN_COUNT, firstGiven(insulinCount)],
    ])
      if (value) await this.enter(name, selector, value)
  }

  async datesAndDays() {
    const { info } = this
    await this.dateField('구입일', FORM.PURCHASE_DATE, purchaseDate(info))
    if (info.continuousGlucose && !isPregnancy(info)) await this.glucoseValues()
    await this.dateField('사용개시일', FORM.USE_START_DATE, useStartDate(info))
    const delivery = this.screen.locator(FORM.DELIVERY_DATE).first()
    if (isPregnancy(info) && info.expectedDeliveryDate && (await delivery.isVisible()))
      await this.dateField('분만예정일', FORM.DELIVERY_DATE, info.expectedDeliveryDate)
    await this.paymentDays()
  }

  async paymentDays() {
    const days = paymentDays(this.info)
    if (!days) return
    await this.enter('지급일수', FORM.PAYMENT_DAYS, days, () => this.pressTab(FORM.PAYMENT_DAYS))
  }

  private async glucoseValues() {
    const { info } = this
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
      if (!given || !(await this.screen.locator(selector).first().isVisible())) continue
      if (isDate) await this.dateField(name, selector, given)
      else await this.enter(name, selector, given)
    }
    this.log('info', '연속혈당측정 정보 입력 완료')
  }

  private async dateField(name: string, selector: string, value: string) {
    if (!value) return
    const date = toYmd(value)
    if (!date) return this.steps.fault(`${name}이 날짜가 아닙니다: ${value}`)
    await this.enter(name, selector, date, () => this.leaveField(selector))
  }

  /** Fills a field unless it shows the value already, and leaves it, which makes the portal check it. */
  private async enter(name: string, selector: string, value: string, leave?: () => Promise<unknown>) {
    await this.steps.attempt(`${name} 입력 실패`, async () => {
      await assertThere(this.screen, selector)
      if (await fillIfChanged(this.screen, selector, value)) await leave?.()
      else this.log('debug', `${name} 이미 입력됨 - 건너뜀`)
      this.entered.set(name, { selector })
    })
  }

  private pressTab = (selector: string) =>
    this.screen.locator(selector).first().press('Tab', { timeout: TIMEOUTS.ELEMENT })

  /** Leaving a date makes the portal check it; what it has to say is answered. */
  private async leaveField(selector: string) {
    await this.pressTab(selector)
    return answerMessage(this.page, this.log)
  }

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
