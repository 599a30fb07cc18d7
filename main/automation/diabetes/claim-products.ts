/*
 * Enters the products of a diabetes claim into the portal's usage pop-up and applies them. The
 * pop-up's grid is first compared with the requested lines, so that only lines without a matching
 * row are typed in. Each of these gets its own empty row, and its product is picked in a second
 * pop-up, by scrolling for sensors and by search otherwise, before the amounts are filled in. Each
 * line runs in its own attempt, so the loop goes on to the next line and finally to the apply
 * button. The grid's own row numbers link the steps, as the cell ids are built from them.
 */
import type { Frame, Page } from 'playwright-core'
import { waitForOptional, waitUntilSettled } from '../common/activity'
import { answerMessage, MESSAGES } from '../common/answer-messages'
import type { ClaimSteps } from '../common/claim-steps'
import { rowsWith, typeIntoCell, visibleRows } from '../common/grids'
import {
  click,
  clickAnyOf,
  dumpFrameState,
  fill,
  findOpenPopup,
  findVisible,
  hidePopup,
  isShown,
  mainFrame,
  messageOf,
  press,
  readAlertText,
  TIMEOUTS,
  waitForPopup,
  type FlowLog,
} from '../common/nhis'
import type { UsageLine } from './claim-fields'
import { SELECTORS } from './claim-screen'

const { BUTTONS, CHOICE, FRAME, GRID } = SELECTORS

/** Enters the used products in their pop-up. */
export class ProductUsage {
  constructor(
    private readonly page: Page,
    private readonly log: FlowLog,
    private readonly steps: ClaimSteps,
    /** Sensors are selected from a long list and registered by serial number, without a quantity. */
    private readonly isSensorClaim: boolean,
  ) {}

  async enter(lines: UsageLine[]) {
    if (!lines.length) return this.log('info', '등록할 제품 없음 - 건너뜀')
    const popup = await this.open()
    // The checks below count rows without waiting for them, so the grid has to be visible first.
    await popup.locator(GRID.USAGE).waitFor({ state: 'visible', timeout: TIMEOUTS.ELEMENT })

    const missing = await this.findMissingLines(popup, lines)
    // All rows are added before the first one is filled, because the empty rows are numbered only
    // once, right after this loop.
    for (const index of missing.keys())
      await clickAnyOf(popup, BUTTONS.ADD_PRODUCT_ROW, `행추가 ${index + 1}/${missing.length}`, this.log)
    // Pairs the missing lines with the empty rows by position. A line that fails keeps its row, so
    // a half-filled row is not reused for the next product. Row number 0 survives the flatMap,
    // which drops only the empty arrays.
    const rows = (await this.rows(popup)).flatMap(({ number, isEmpty }) => (isEmpty ? number : []))
    for (const [index, line] of missing.entries()) {
      const name = `제품 ${index + 1}/${missing.length}`
      await this.steps.attempt(`${name} 처리 실패`, async () => {
        // Compared with undefined because 0 is a valid row number. This happens when fewer empty
        // rows turned up than lines are missing.
        if (rows[index] === undefined) throw new Error('빈 행이 없습니다')
        await this.enterLine(popup, rows[index], line)
      })
      // After a failure, the selection pop-up still covers the list.
      if (findOpenPopup(this.page, FRAME.PRODUCT_CHOICE)) await hidePopup(this.page, FRAME.PRODUCT_CHOICE)
    }
    // Runs after failed lines too, so that the lines that did go in are still applied.
    await this.steps.attempt('적용 버튼 클릭 실패', () => this.apply(popup))
  }

  private async open(): Promise<Frame> {
    const screen = await mainFrame(this.page)
    try {
      await click(screen, BUTTONS.PRODUCT_SUB)
    } catch (error) {
      // The portal's own notice, if there is one, goes into the error ahead of the technical
      // message.
      const text = await readAlertText(this.page)
      const alert = text && ` — 공단 알림: ${text}`
      throw new Error(`제품사용내역 버튼을 누를 수 없습니다${alert}.\n${messageOf(error)}`)
    }
    let popup = await waitForPopup(this.page, FRAME.PRODUCT_USAGE)
    // The other selectors are tried one by one, with a wait for the pop-up after each successful
    // click. A click that fails just moves on to the next selector.
    for (const selector of BUTTONS.PRODUCT_OPEN) {
      if (popup) break
      const opened = await clickAnyOf(screen, [selector], '제품사용내역').catch(() => null)
      if (opened) popup = await waitForPopup(this.page, FRAME.PRODUCT_USAGE)
    }
    if (popup) return popup
    throw new Error(`제품사용내역등록 팝업이 열리지 않았습니다.\n${await dumpFrameState(this.page)}`)
  }

  /** An earlier attempt may have saved some lines, which must not be claimed twice. */
  private async findMissingLines(popup: Frame, lines: UsageLine[]) {
    const missing: UsageLine[] = []
    // Holds, for each distinct line, how many matching grid rows are still unclaimed. With two
    // identical lines and one such row, the first line takes the row and leaves 0, so the second
    // is missing.
    const found = new Map<string, number>()
    for (const line of lines) {
      // Sensor rows carry no quantity, so they can only be compared by code and amount.
      const values = this.isSensorClaim ? [line.code, line.total] : [line.code, line.quantity, line.total]
      const key = values.join()
      // A line without a code counts as missing, so that enterLine reports it. The ?? keeps a
      // stored 0 and counts the grid only the first time.
      const rows = found.get(key) ?? (line.code ? await rowsWith(popup, GRID.USAGE, values).count() : 0)
      // Must not drop below 0: a stored -1 would be truthy and make the next identical line look
      // entered.
      found.set(key, Math.max(0, rows - 1))
      if (!rows) missing.push(line)
    }
    const entered = lines.length - missing.length
    if (entered) this.log('info', `이미 입력된 제품 ${entered}건은 그대로 둡니다`)
    // Filled rows that no line accounts for: 3 filled rows with 2 matched lines leave 1.
    const others = (await this.rows(popup)).filter(({ isEmpty }) => !isEmpty).length - entered
    if (others > 0) this.steps.addFault(`제품사용내역에 이 청구와 맞지 않는 행이 ${others}건 있습니다`)
    return missing
  }

  /** A row is empty if it has neither product nor quantity nor amount. */
  private rows(popup: Frame): Promise<{ number: number; isEmpty: boolean }[]> {
    // The callback runs inside the browser page, so it can use only its own arguments and the DOM,
    // nothing from this class.
    return visibleRows(popup, GRID.USAGE).evaluateAll((rows) =>
      rows.flatMap((row) => {
        // The underscore before the column number keeps column 4 from also matching an id that
        // ends in _14.
        const cell = (column: number) => row.querySelector<HTMLElement>(`[id$="_${column}"][id*="_cell_"]`)
        const product = cell(4)
        // Blank text, zeros and an absent cell all count as empty, while "100" does not.
        const isEmpty = [4, 10, 13].every((column) => /^[\s0]*$/.test(cell(column)?.innerText ?? ''))
        // The number comes from the cell's id and not from the position in the list, since
        // enterLine builds its cell ids from it. An id with _cell_2_4 gives row 2. Rows without a
        // product cell are left out.
        return product ? { number: Number(/_cell_(\d+)_/.exec(product.id)?.[1]), isEmpty } : []
      }),
    )
  }

  /**
   * Chooses the product first, then registers the serial number or types the quantity, and types
   * the amount last. Any failure is thrown to the attempt in enter, which ends this line only.
   */
  private async enterLine(popup: Frame, row: number, line: UsageLine) {
    if (!line.code) throw new Error('바코드가 없는 제품입니다')
    const cell = (column: number) => popup.locator(`#grd_tbbibo07_cell_${row}_${column}`)
    await press(cell(4))
    const choice = await waitForPopup(this.page, FRAME.PRODUCT_CHOICE)
    if (!choice) throw new Error('제품선택 팝업이 뜨지 않았습니다')
    if (this.isSensorClaim) await this.chooseByScrolling(choice, line.code)
    else await this.chooseBySearch(choice, line.code)

    if (this.isSensorClaim) {
      await press(cell(11).locator('button').first()).catch((error) => {
        throw new Error('식별번호 등록 버튼을 누르지 못했습니다', { cause: error })
      })
      this.log('info', '연속혈당측정용 - 구입수량 스킵')
    } else await this.editCell(popup, row, 10, 'CASH_PRDCT_USE_QTY', '구입수량', line.quantity)
    await this.editCell(popup, row, 13, 'CASH_PRDCT_PRDCT_AMT', '구입금액', line.total)
    this.log('info', `구입금액 입력 완료: ${line.total.toLocaleString('ko-KR')}원`)
  }

  private async editCell(
    popup: Frame,
    row: number,
    column: number,
    field: string,
    name: string,
    value: number,
  ) {
    const cell = popup.locator(`#grd_tbbibo07_cell_${row}_${column}`)
    // The count does not wait, so an absent cell fails here at once and under its readable name.
    if (!(await cell.count())) throw new Error(`셀을 찾을 수 없음: ${name}`)
    try {
      await typeIntoCell(popup, cell, String(value), { editorId: `G_grd_tbbibo07__${field}` })
    } catch (error) {
      throw new Error(`${name} 입력 실패: ${messageOf(error)}`)
    }
  }

  /** The list of sensors has no search and only contains visible rows. */
  private async chooseByScrolling(choice: Frame, code: string) {
    await choice.locator(GRID.CHOICE).waitFor({ state: 'visible', timeout: TIMEOUTS.ELEMENT })
    const rows = visibleRows(choice, GRID.CHOICE)
    // The grid can be visible before it has rows. The result is not checked: a list that stays
    // empty ends in the error below.
    await waitForOptional(this.page, async () => (await rows.count()) > 0)
    // Moves the list by some pixels, or to the top for null, and tells whether the position
    // changed.
    const scroll = (by: number | null) =>
      choice.locator(GRID.CHOICE_SCROLL).evaluate(async (box, distance) => {
        const before = box.scrollTop
        box.scrollTop = distance === null ? 0 : before + distance
        // The second frame callback runs after the first frame was painted, which gives the list
        // time to draw the rows for the new position.
        await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))
        // The browser limits scrollTop to the end of the list, so an unchanged position means
        // there is nothing further down.
        return box.scrollTop !== before
      }, by)
    await scroll(null)
    // Looks at the offsets 0, 100, 200 and so on, up to 2900 pixels at most, and stops sooner at
    // the end of the list.
    for (let round = 0; round < 30; round++) {
      if (await this.selectRow(choice, code)) return
      if (!(await scroll(100))) break
    }
    throw new Error(`제품 표에서 장비코드 '${code}' 매칭 실패`)
  }

  private async chooseBySearch(choice: Frame, code: string) {
    // A failed step is only logged, because the search for the row below decides whether the
    // product was found.
    const attempt = (failure: string, work: () => Promise<unknown>) =>
      work().catch((error) => this.log('warn', `${failure}: ${messageOf(error)}`))
    await attempt('제품상세구분 선택 실패', async () => {
      await click(choice, CHOICE.DETAIL_KIND)
      await click(choice, CHOICE.FIRST_DETAIL_KIND, TIMEOUTS.LONG)
    })
    await attempt('장비코드 라디오 선택 실패', () => click(choice, CHOICE.BY_CODE, TIMEOUTS.LONG))
    await attempt('장비코드 검색 실패', async () => {
      await fill(choice, CHOICE.CODE, code)
      await click(choice, CHOICE.SEARCH)
    })
    // Repeats the look-up because the search results arrive later. A frame that has gone is not
    // queried.
    const found = await waitForOptional(
      this.page,
      async () => !choice.isDetached() && (await this.selectRow(choice, code)),
    )
    if (!found) throw new Error(`제품 선택 실패: 장비코드 '${code}'를 찾을 수 없습니다`)
  }

  /** Selects the row with exactly this code and waits until the portal has accepted it. */
  private async selectRow(choice: Frame, code: string): Promise<boolean> {
    await waitUntilSettled(this.page)
    const row = rowsWith(choice, GRID.CHOICE, [code]).first()
    // False means that the row is not there now, which lets the callers scroll on or look again.
    if (!(await row.count())) return false
    await press(row.locator('td').first(), { timeout: TIMEOUTS.LONG, clickCount: 2 })
    this.log('info', `장비코드 '${code}' 행 선택 완료`)
    // Either the pop-up's frame is gone or its grid is hidden; both count as accepted.
    const isTaken = async () => choice.isDetached() || !(await isShown(choice, GRID.CHOICE))
    // Throws instead of returning false, which would tell the callers that the code was not found.
    if (!(await waitForOptional(this.page, isTaken, { quiet: 1500 })))
      throw new Error('제품선택 창이 닫히지 않았습니다')
    return true
  }

  private async apply(popup: Frame) {
    await clickAnyOf(popup, BUTTONS.PRODUCT_APPLY, '적용', this.log)
    // The portal either closes the pop-up or shows a message, which may be in any frame of the
    // page. Only with the pop-up still open is a message answered.
    const isDone = async () => popup.isDetached() || (await findVisible(this.page.frames(), MESSAGES))
    if ((await waitForOptional(this.page, isDone)) && !popup.isDetached())
      await answerMessage(this.page, this.log)
    this.log('info', '제품사용내역 등록 완료')
  }
}
