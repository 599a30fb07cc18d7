/*
 * Fills the claim screen's grid of tax documents with the invoices and receipts that it does not
 * yet hold. Rows for all missing items are added first; then each item takes the first row whose
 * document type is still unselected. Items must run one after another, since choosing a type is
 * what marks a row as taken.
 */
import type { Page } from 'playwright-core'
import type { ClaimSteps } from '../common/claim-steps'
import { cellOf, columnTexts, rowsWith, typeIntoCell, visibleRows } from '../common/grids'
import { click, formatDate, mainFrame, messageOf, press, TIMEOUTS, type FlowLog } from '../common/nhis'
import { escapeRegExp } from '../common/task-fields'
import type { DiabetesTaxItem } from './claim-fields'
import { SELECTORS } from './claim-screen'

const OPTIONS = 'td[id^="G_grd_tbbibo64___selectbox_DOC_TYPE_CD_itemTable_"]'

/** Matches the whole text, apart from white space around it. */
const exactTextRegex = (text: string) => new RegExp(`^\\s*${escapeRegExp(text)}\\s*$`)

/** Enters tax invoices and cash receipts. */
export async function enterTaxDocuments(
  page: Page,
  log: FlowLog,
  steps: ClaimSteps,
  items: DiabetesTaxItem[],
) {
  if (!items.length) return log('info', '세금계산서·현금영수증 정보 없음 - 국세청자료 처리 건너뜀')
  const screen = await mainFrame(page)
  // The locator is evaluated anew at each use, so it also covers the rows added below.
  const rows = visibleRows(screen, SELECTORS.GRID.TAX)

  // An earlier attempt may have saved some of them already.
  const missing: DiabetesTaxItem[] = []
  // The document number alone decides whether an item is already there.
  for (const item of items)
    if (!(await rowsWith(screen, SELECTORS.GRID.TAX, [item.docNo]).count())) missing.push(item)
  // A failed click is only a warning here. An item that then finds no free row is reported in
  // enterItem.
  for (const index of missing.keys())
    await click(screen, SELECTORS.BUTTONS.ADD_ROW, TIMEOUTS.LONG).catch((error) =>
      log('warn', `국세청자료 행추가 실패 (${index + 1}/${missing.length}): ${messageOf(error)}`),
    )
  // Scrolls to the end of the list. This is a help only, so a failure is ignored.
  await screen
    .locator(SELECTORS.GRID.TAX_SCROLL)
    .first()
    .evaluate((box) => void (box.scrollTop = box.scrollHeight), undefined, { timeout: TIMEOUTS.SHORT })
    .catch(() => {})

  for (const item of missing) await steps.attempt(`[${item.label}] 처리 실패`, () => enterItem(item))

  async function enterItem({ label, docType, date, docNo, amount }: DiabetesTaxItem) {
    // Read again for each item, because the item before has changed the type of its row.
    const kinds = await columnTexts(rows, 'DOC_TYPE_CD')
    // With the types "전자세금계산서", "[선택]", "[선택]" this gives 1.
    const free = kinds.findIndex((text) => ['', '[선택]'].includes(text.trim()))
    if (free < 0) return steps.addFault(`[${label}] 빈 행([선택])을 찾을 수 없음`)
    // Goes by position and not by text, so it still means the same row once the type is chosen.
    const row = rows.nth(free)
    await press(cellOf(row, 'DOC_TYPE_CD'), { timeout: TIMEOUTS.LONG })
    // The options are searched on the whole screen. A plain string would also match any longer
    // option that contains it.
    const option = screen.locator(OPTIONS).filter({ hasText: exactTextRegex(docType) })
    await press(option.first(), { timeout: TIMEOUTS.LONG })

    const columns: [string, string, string][] = [
      ['작성일자', 'TRST_DT', date],
      ['승인번호', 'DECS_DOC_NO', docNo],
      ['합계금액', 'TRST_AMT', amount],
    ]
    // An empty value leaves its cell alone, and each cell has its own attempt, so one failure does
    // not hold back the others.
    for (const [name, column, value] of columns) {
      if (value)
        await steps.attempt(`[${label}] ${name} 입력 실패`, () =>
          typeIntoCell(screen, cellOf(row, column), value),
        )
    }
    // Strips everything but digits for the log, so "100,000" becomes 100000. An empty amount gives
    // 0 and is left out of the message.
    const won = Number(amount.replace(/\D/g, ''))
    const shown = [won ? `${won.toLocaleString('ko-KR')}원` : '', formatDate(date), docNo].filter(Boolean)
    log('info', `[${label}] 입력 완료: ${shown.join(' · ')}`)
  }
}
