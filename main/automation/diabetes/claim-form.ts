import type { Frame, Page } from 'playwright-core'
import type { CrawlClientInfo } from '@bridge'
import { ifItComes } from '../common/activity'
import {
  ALERT_BUTTONS,
  clickPopupButton,
  CALM,
  click,
  fill,
  fillIfChanged,
  messageOf,
  popupFrame,
  press,
  selectByText,
  TIMEOUTS,
  typeTab,
  waitForIdle,
  type FlowLog,
} from '../common/nhis'
import { TellUser } from '../common/portal-answers'
import { firstGiven, residentParts, toYmd } from '../common/task-fields'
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

/** The fields of the claim screen, section by section. Each public method is one step of the claim. */
export class DiabetesClaimForm {
  constructor(
    private readonly page: Page,
    private readonly screen: Frame,
    private readonly info: CrawlClientInfo,
    private readonly log: FlowLog,
  ) {}

  async patient() {
    const { front, back } = residentParts(this.info)
    await selectByText(this.screen, FORM.CLAIM_KIND, '당뇨병소모성재료')
    await fill(this.screen, FORM.RESIDENT_1, front)
    await fill(this.screen, FORM.RESIDENT_2, back)
    await typeTab(this.screen, FORM.NAME, this.info.name)
    this.log('info', '수진자 정보 입력 완료')
  }

  /** The portal may ask something about the patient; the claim goes on. */
  async patientQuestion() {
    const asked = await clickPopupButton(this.page, ['#btn_Yes', '#btn_Confirm'], { quiet: CALM })
    if (!asked) return
    this.log('info', `확인 팝업 "예" 클릭 완료 (${asked.text})`)
    await waitForIdle(this.page)
  }

  /** The screen must show the patient of this claim; what the portal masks cannot be compared. */
  async checkPatient() {
    const { front, back } = residentParts(this.info)
    const wanted = {
      [FORM.NAME]: firstGiven(this.info.name),
      [FORM.RESIDENT_1]: front,
      [FORM.RESIDENT_2]: back,
    }
    for (const [selector, value] of Object.entries(wanted)) {
      const shown = await this.screen.locator(selector).first().inputValue({ timeout: TIMEOUTS.ELEMENT })
      if (!/[*●]/.test(shown) && shown.trim() !== value)
        throw new TellUser('화면의 수진자가 청구할 수진자와 다릅니다.')
    }
  }

  async prescription() {
    const { info, screen, log } = this
    const issued = toYmd(info.diabetesDate)
    if (issued && (await fillIfChanged(screen, FORM.PRESCRIPTION_DATE, issued))) {
      const start = performance.now()
      const alert = await this.leaveField(FORM.PRESCRIPTION_DATE)
      const took = `(${Math.round(performance.now() - start)}ms)`
      log('info', `처방전 발행일 입력 — ${alert ? '알림 처리' : '알림 없음'} ${took}`)
    }
    const kind = matchDiabetesType(info.diabetesType)
    if (kind) {
      const chosen = await this.selectIfChanged(FORM.DIABETES_TYPE, kind)
      log('personal', chosen ? `당뇨구분 '${kind}' 선택 완료` : '당뇨구분 이미 선택됨')
    }
    await this.insulin()
    if (info.continuousGlucose) await this.continuousGlucose()
  }

  private async insulin() {
    const use = matchInsulinType(this.info.insulinType)
    const visible = (selector: string) => this.screen.locator(selector).first().isVisible()
    if (!use || !((await visible(FORM.INSULIN)) || (await visible(`${FORM.INSULIN}_button`)))) return
    await this.optional('인슐린투여 선택 실패 (건너뜀)', () => this.selectIfChanged(FORM.INSULIN, use))
  }

  private async continuousGlucose() {
    const box = this.screen.locator(FORM.CGM).first()
    await this.optional('연속혈당측정 체크 실패', async () => {
      if (await box.isChecked({ timeout: TIMEOUTS.ELEMENT })) return
      if (await box.isDisabled())
        return this.log('warn', '연속혈당측정 비활성 - 해당 당뇨구분에서 비대상으로 보임, 건너뜀')
      const label = this.screen.locator(`label[for="${FORM.CGM.slice(1)}"]`).first()
      if (await label.count()) await label.click({ timeout: TIMEOUTS.LONG })
      else await box.click({ force: true, timeout: TIMEOUTS.LONG })
      const ticked = await box.isChecked()
      this.log(ticked ? 'info' : 'warn', `연속혈당측정 체크 ${ticked ? '완료' : '미반영'}`)
    })
  }

  async doctor() {
    const number = firstGiven(this.info.doctorNumber)
    if (!number || !(await fillIfChanged(this.screen, FORM.DOCTOR, number))) return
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
    const code = firstGiven(this.info.diseaseCode)
    if (!code || !(await fillIfChanged(this.screen, FORM.DISEASE, code))) return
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
      if (!found || !count || count === true) return this.log('debug', `${name} 팝업 닫힘 (1건 자동 선택)`)
      const texts = await found.evaluateAll((all) =>
        all.map((row) => [...row.querySelectorAll('td')].map((cell) => cell.innerText.trim())),
      )
      const index = Math.max(
        0,
        texts.findIndex((cells) => cells.includes(code)),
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
      if (value) await this.optional(`${name} 입력 실패`, () => fillIfChanged(this.screen, selector, value))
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
    await this.optional('지급일수 입력 실패', async () => {
      if (await fillIfChanged(this.screen, FORM.PAYMENT_DAYS, days)) await this.pressTab(FORM.PAYMENT_DAYS)
    })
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
      const text = isDate ? toYmd(given) : given
      if (given && !text) this.log('warn', `${name} 날짜가 유효하지 않음 - 건너뜀: ${given}`)
      if (!text) continue
      await this.optional(`${name} 입력 실패`, async () => {
        if (await this.screen.locator(selector).first().isVisible())
          await fillIfChanged(this.screen, selector, text)
      })
    }
    this.log('info', '연속혈당측정 정보 입력 완료')
  }

  private async dateField(name: string, selector: string, value: string) {
    if (!value) return
    const date = toYmd(value)
    if (!date) return this.log('warn', `${name}이 유효하지 않음 - 건너뜀: ${value}`)
    await this.optional(`${name} 입력 실패`, async () => {
      if (await fillIfChanged(this.screen, selector, date)) await this.leaveField(selector)
      else this.log('debug', `${name} 이미 입력됨 - 건너뜀`)
    })
  }

  private pressTab = (selector: string) =>
    this.screen.locator(selector).first().press('Tab', { timeout: TIMEOUTS.ELEMENT })

  /** Leaving a date makes the portal check it; what it has to say is answered. */
  private async leaveField(selector: string) {
    await this.pressTab(selector)
    const alert = await clickPopupButton(this.page, ALERT_BUTTONS, { quiet: CALM })
    if (alert) this.log('info', `공단 알림: ${alert.text}`)
    return alert !== null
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

  /** A value that the claim can do without. */
  private async optional(failure: string, work: () => Promise<unknown>) {
    try {
      await work()
    } catch (error) {
      if (this.page.isClosed()) throw error
      this.log('warn', `${failure}: ${messageOf(error)}`)
    }
  }
}
